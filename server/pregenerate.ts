import { drawPicture, pregenerateViews, type DrawOptions } from './car'
import { albums, banner } from './endpoints/home'
import { HOT_SERIES } from './shop/cars'
import { CARS_PER_PAGE, interiorPaths, exteriorPaths } from './shop/pregeneratedPaths'
import { menu } from './tiles'

/** The picture beside the sign-in form. */
const SIGN_IN = 'appimg/indexBanner.jpg'

/** Draws the pictures of home page and catalogue, in the order in which users see them. */
export async function pregenerateFirstPages(options: DrawOptions) {
  const home = [...menu().map((tile) => tile.image_path), ...albums.map((album) => album.cover_url)]
  const covers = HOT_SERIES[0]!.list.slice(0, CARS_PER_PAGE).map((car) => car.recommend_cover_path)
  const banners = banner.map((picture) => picture.image_url)
  await drawAll([SIGN_IN, ...home, ...banners, ...covers], options)
}

/** Number of pictures that are drawn in parallel. A single one can't keep all processors busy. */
const PARALLEL_JOBS = 6

export async function drawAll(paths: Iterable<string>, options: DrawOptions) {
  const remaining = new Set(paths).values()
  const draw = async () => {
    for (const path of remaining) await drawPicture(path, options)
  }
  await Promise.all(Array.from({ length: PARALLEL_JOBS }, draw))
}

/** Draws the pictures that the first user will see. */
export async function pregeneratePictures(options: DrawOptions) {
  await drawPicture(SIGN_IN, options)
  await Promise.all([
    pregenerateFirstPages(options).then(() => drawAll(interiorPaths(), options)),
    // Exteriors are drawn by other worker threads.
    drawAll(exteriorPaths(), options),
  ])
  await pregenerateViews(options)
}
