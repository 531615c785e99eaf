import type { DrawOptions } from './car'
import { albums } from './endpoints/home'
import type { Content } from './send'
import { fromOutside, HOT_SERIES } from './shop/cars'
import { firstLooks } from './shop/firstLooks'
import { menu } from './tiles'

// It brings an image library and worker threads along, so it is loaded with the first picture.
const loadCar = () => import('./car')

/** How many cars the catalogue opens with. */
const CARS_PER_PAGE = 9

/** The picture that belongs to an address under the CDN base, drawn unless it was drawn before. */
export async function drawnPicture(path: string, options: DrawOptions): Promise<Content | null> {
  return (await loadCar()).drawPicture(path, options)
}

/** Home and catalogue, in the order in which a visitor sees them. */
export async function prepareFirstPages(options: DrawOptions) {
  const home = [...menu().map((tile) => tile.image_path), ...albums.map((album) => album.cover_url)]
  const covers = HOT_SERIES[0]!.list.slice(0, CARS_PER_PAGE).map((car) => car.recommend_cover_path)
  // Each is too small to keep all processors at work.
  for (const paths of [['appimg/indexBanner.jpg', ...home], covers])
    await Promise.all(paths.map((path) => drawnPicture(path, options)))
}

/** The cars from outside, and the scenes in which they stand: some take ten seconds to make. */
const outsides = () => [
  ...['sedan', 'suv', 'van'].map((body) => `uploads/models/cars/${body}.glb`),
  ...['outside/bg', 'inside/bg', 'outside/bg3'].flatMap((scene) =>
    ['glb', 'hdr', 'jpg'].map((ending) => `modelMtls/scenes/${scene}.${ending}`),
  ),
  ...new Set(HOT_SERIES[0]!.list.map((car) => fromOutside(car).cover_path)),
]

/** Draws what the first visitor will see before somebody waits for it. */
export async function preparePictures(options: DrawOptions) {
  await prepareFirstPages(options)
  for (const path of firstLooks()) await drawnPicture(path, options)
  for (const path of outsides()) await drawnPicture(path, options)
  await (await loadCar()).prepare(options)
}
