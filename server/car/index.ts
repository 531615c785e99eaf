/** The sample car: every picture of the sample CDN, drawn from its address on request. */
import { type Car, CARS, carOf } from '../shop/cars'
import type { Look } from '../shop/parts'
import { findDrawing, MISSING } from './addresses'
import { findCover } from './covers'
import { type Picture, Studio } from './studio'

export { MISSING }

export interface DrawOptions {
  /** Folder for traced views and finished pictures. */
  cacheDir: string
  /** Share of the usual size, for quick tests. */
  scale?: number
}

const studios = new Map<string, Studio>()
export function studioOf({ cacheDir, scale = 1 }: DrawOptions): Studio {
  const name = `${scale} ${cacheDir}`
  let studio = studios.get(name)
  if (!studio) {
    studio = new Studio(cacheDir, scale)
    studios.set(name, studio)
  }
  return studio
}

/** How to draw what an address names, if it names anything. */
export const findPicture = (path: string) => findDrawing(path) ?? findCover(path)

/**
 * Draws what an address below the CDN base names (decoded, without "/" at its start); null: nothing is drawn there.
 * Never throws for a foreign path.
 */
export async function drawPicture(path: string, options: DrawOptions): Promise<Picture | null> {
  if (path.length > 400 || path.split(/[/\\]/).includes('..')) return null
  const draw = findPicture(path)
  if (!draw) return null
  const studio = studioOf(options)
  // Tiles are painted faster than they are read from disk.
  return /(vague_\d|cube_\d_\d_\d)\.jpg$/.test(path) ? draw(studio) : studio.kept(path, () => draw(studio))
}

/** Traces each body's first view before somebody looks at it, then the faces on which it is dressed. */
export async function prepare(options: DrawOptions): Promise<void> {
  const studio = studioOf(options)
  const bodies = CARS.filter((car, i) => CARS.findIndex(({ body }) => body === car.body) === i)
  for (const car of bodies) await studio.prepare(car, 0)
  for (const car of bodies) await studio.prepareFaces(car, 'screen')
}

/** What a direction from a viewpoint shows in a look: the colour that the pictures have there. */
export async function colourAt(
  carId: Car['record']['id'],
  look: Look,
  viewpoint: number,
  direction: readonly [x: number, y: number, z: number],
  options: DrawOptions,
) {
  const car = carOf(carId)
  if (!car) throw new Error(`No car ${carId}`)
  return studioOf(options).colourAt(car, look, viewpoint, direction)
}
