import { drawPicture, prepare, type DrawOptions } from './car'
import { albums, banner } from './endpoints/home'
import { HOT_SERIES } from './shop/cars'
import { CARS_PER_PAGE, interiorPaths, exteriorPaths } from './shop/pregeneratedPaths'
import { menu } from './tiles'

/** What stands beside the sign-in. */
const SIGN_IN = 'appimg/indexBanner.jpg'

/** Home and catalogue, in the order in which a visitor sees them. */
export async function prepareFirstPages(options: DrawOptions) {
  const home = [...menu().map((tile) => tile.image_path), ...albums.map((album) => album.cover_url)]
  const covers = HOT_SERIES[0]!.list.slice(0, CARS_PER_PAGE).map((car) => car.recommend_cover_path)
  const front = banner.map((picture) => picture.image_url)
  await drawInTurn([SIGN_IN, ...home, ...front, ...covers], options)
}

/** Some at a time: a single one can't keep all processors at work. */
const TOGETHER = 6

export async function drawInTurn(paths: Iterable<string>, options: DrawOptions) {
  const left = new Set(paths).values()
  const draw = async () => {
    for (const path of left) await drawPicture(path, options)
  }
  await Promise.all(Array.from({ length: TOGETHER }, draw))
}

/** Draws what the first visitor will see before somebody waits for it. */
export async function preparePictures(options: DrawOptions) {
  await drawPicture(SIGN_IN, options)
  await Promise.all([
    prepareFirstPages(options).then(() => drawInTurn(interiorPaths(), options)),
    // Cars from outside are made by other threads.
    drawInTurn(exteriorPaths(), options),
  ])
  await prepare(options)
}
