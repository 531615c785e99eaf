import { join } from 'node:path'
import type { Content } from './send'

// They bring an image library and worker threads along, so they are loaded with the first picture.
const loadCar = () => import('./car')
const loadOthers = () => Promise.all([import('./pictures/menuTiles'), import('./pictures/posters')])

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
  await drawnPicture('appimg/indexBanner.jpg', dataFolder)
  await (await loadCar()).prepare(options(dataFolder))
}
