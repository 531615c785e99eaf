import type { DrawOptions } from './car'
import { albums, banner } from './endpoints/home'
import type { Content } from './send'
import { HOT_SERIES } from './shop/cars'
import { CARS_PER_PAGE, firstLooks, firstOutsides } from './shop/firstLooks'
import { menu } from './tiles'
import { drawAhead } from './wish'

// It brings an image library and worker threads along, so it is loaded with the first picture.
const loadCar = () => import('./car')

/** The picture that belongs to an address under the CDN base, drawn unless it was drawn before. */
export async function drawnPicture(path: string, options: DrawOptions): Promise<Content | null> {
  return (await loadCar()).drawPicture(path, options)
}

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
    for (const path of left) await drawnPicture(path, options)
  }
  await Promise.all(Array.from({ length: TOGETHER }, draw))
}

/** Draws what the first visitor will see before somebody waits for it. */
export const preparePictures = (options: DrawOptions) =>
  drawAhead(async () => {
    await drawnPicture(SIGN_IN, options)
    await Promise.all([
      prepareFirstPages(options).then(() => drawInTurn(firstLooks(), options)),
      // Cars from outside are made by other threads.
      drawInTurn(firstOutsides(), options),
    ])
    await (await loadCar()).prepare(options)
  })
