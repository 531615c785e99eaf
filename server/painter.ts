import { join } from 'node:path'
import type { Content } from './send'

// Both bring an image library along, the car worker threads too: they are loaded with the first picture.
const loadCar = () => import('./car')
const loadPosters = () => import('./pictures/posters')

const options = (dataFolder: string) => ({ cacheDir: join(dataFolder, 'pictures') })

/** The picture that belongs to an address under the CDN base, drawn unless it was drawn before. */
export const drawnPicture = async (path: string, dataFolder: string): Promise<Content | null> =>
  (await (await loadPosters()).drawPoster(path)) ?? (await loadCar()).drawPicture(path, options(dataFolder))

/** Draws what the first visitor will see, before somebody waits for it. */
export const preparePictures = async (dataFolder: string) => (await loadCar()).prepare(options(dataFolder))
