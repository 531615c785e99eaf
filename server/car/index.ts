/** Draws the pictures of the sample CDN on request, by their path. */
import { join } from 'node:path'
import type { Draw, DrawingRow } from '../drawing'
import { moduleDefaults } from '../modules'
import { type Car, CARS, carOf } from '../shop/cars'
import type { Look } from '../shop/parts'
import type { Picture } from './renderJobs'
import { CarRenderer } from './carRenderer'

export interface DrawOptions {
  /** Cache folder for traced views and finished pictures. */
  cacheDir: string
  /** Factor on the usual picture size, for fast tests. */
  scale?: number
  /**
   * Draws only what is requested. By default, views that may be needed next are traced in the background, which keeps
   * many processors busy.
   */
  isOnDemandOnly?: boolean
}

const renderers = new Map<string, CarRenderer>()
export function carRendererFor({ cacheDir, scale = 1, isOnDemandOnly }: DrawOptions): CarRenderer {
  const name = `${scale} ${cacheDir}`
  let renderer = renderers.get(name)
  if (!renderer) {
    renderer = new CarRenderer(cacheDir, scale, isOnDemandOnly)
    renderers.set(name, renderer)
  }
  return renderer
}

const files = await moduleDefaults<DrawingRow[]>(join(import.meta.dirname, '../drawings'))
const rows = files.flatMap(({ table }) => table)

/** Returns the function that draws the picture at a path, or undefined if there is no such picture. */
export function findPicture(path: string): Draw | undefined {
  for (const { pattern, draw } of rows) {
    const match = path.match(pattern)
    const found = match && draw(match)
    if (found) return found
  }
  return undefined
}

/**
 * Draws the picture at a path below the CDN's base URL (decoded, without a leading "/"). Returns null if there is no
 * such picture. Doesn't throw for invalid paths.
 */
export async function drawPicture(path: string, options: DrawOptions): Promise<Picture | null> {
  if (path.length > 400 || path.split(/[/\\]/).includes('..')) return null
  const draw = findPicture(path)
  return draw ? draw(carRendererFor(options), (other) => drawPicture(other, options)) : null
}

/** Traces the first viewpoint of each body in advance, then the faces for customizing it part by part. */
export async function pregenerateViews(options: DrawOptions): Promise<void> {
  const renderer = carRendererFor(options)
  const bodies = CARS.filter((car, i) => CARS.findIndex(({ body }) => body === car.body) === i)
  for (const car of bodies) await renderer.pregenerateView(car, 0)
  for (const car of bodies) await renderer.pregenerateFaces(car, 'screen')
}

/**
 * The sub-part and the color that a look shows in a direction from a viewpoint. The color is the one in the pictures.
 */
export async function colorAt(
  carId: Car['record']['id'],
  look: Look,
  viewpoint: number,
  direction: readonly [x: number, y: number, z: number],
  options: DrawOptions,
) {
  const car = carOf(carId)
  if (!car) throw new Error(`Unknown car ${carId}`)
  return carRendererFor(options).colorAt(car, look, viewpoint, direction)
}
