/** The sample car: every picture of the sample CDN, drawn from its address on request. */
import { join } from 'node:path'
import type { Draw, DrawingRow } from '../drawing'
import { moduleDefaults } from '../modules'
import { type Car, CARS, carOf } from '../shop/cars'
import type { Look } from '../shop/parts'
import type { Picture } from './prints'
import { Studio } from './studio'

export interface DrawOptions {
  /** Folder for traced views and finished pictures. */
  cacheDir: string
  /** Share of the usual size, for quick tests. */
  scale?: number
  /** Traces nothing but what is asked for, so that nobody's processors are taken. */
  isCalm?: boolean
}

const studios = new Map<string, Studio>()
export function studioOf({ cacheDir, scale = 1, isCalm }: DrawOptions): Studio {
  const name = `${scale} ${cacheDir}`
  let studio = studios.get(name)
  if (!studio) {
    studio = new Studio(cacheDir, scale, isCalm)
    studios.set(name, studio)
  }
  return studio
}

const files = await moduleDefaults<DrawingRow[]>(join(import.meta.dirname, '../drawings'))
const rows = files.flatMap(({ table }) => table)

/** How to draw what an address names, if it names anything. */
export function findPicture(path: string): Draw | undefined {
  for (const { pattern, draw } of rows) {
    const match = path.match(pattern)
    const found = match && draw(match)
    if (found) return found
  }
  return undefined
}

/**
 * Draws what an address below the CDN base names (decoded, without "/" at its start); null: nothing is drawn there.
 * Never throws for a foreign path.
 */
export async function drawPicture(path: string, options: DrawOptions): Promise<Picture | null> {
  if (path.length > 400 || path.split(/[/\\]/).includes('..')) return null
  const draw = findPicture(path)
  return draw ? draw(studioOf(options), (other) => drawPicture(other, options)) : null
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
