import { join } from 'node:path'
import { albums, menu } from './endpoints/home'
import type { Content } from './send'
import { HOT_SERIES } from './shop/cars'

// They bring an image library and worker threads along, so they are loaded with the first picture.
const loadCar = () => import('./car')
const loadOthers = () => Promise.all([import('./pictures/menuTiles'), import('./pictures/posters')])

/** How many cars the catalogue opens with. */
const CARS_PER_PAGE = 9

const options = (dataFolder: string) => ({ cacheDir: join(dataFolder, 'pictures') })

/** The picture that belongs to an address under the CDN base, drawn unless it was drawn before. */
export async function drawnPicture(path: string, dataFolder: string): Promise<Content | null> {
  const [{ drawMenuTile }, { drawPoster }] = await loadOthers()
  return (
    (await drawMenuTile(path, (photo) => drawnPicture(photo, dataFolder))) ??
    (await drawPoster(path)) ??
    (await loadCar()).drawPicture(path, options(dataFolder))
  )
}

/** Draws what the first visitor will see, in that order, before somebody waits for it. */
export async function preparePictures(dataFolder: string) {
  const home = [...menu.map((tile) => tile.image_path), ...albums.map((album) => album.cover_url)]
  const covers = HOT_SERIES[0]!.list.slice(0, CARS_PER_PAGE).map((car) => car.recommend_cover_path)
  for (const path of ['appimg/indexBanner.jpg', ...home, ...covers]) await drawnPicture(path, dataFolder)
  await (await loadCar()).prepare(options(dataFolder))
}
