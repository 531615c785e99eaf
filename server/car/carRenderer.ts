import { createHash } from 'node:crypto'
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Face, faceDirection, FACES, TILES_PER_SIDE } from '../../src/engine/panorama/faces'
import type { Car } from '../shop/cars'
import type { Look, SubPartKey } from '../shop/parts'
import { currentPriority, inBackground, InFlight } from '../priority'
import { cabinMakerOf } from './cabinLayouts'
import { type CabinCar, cabinViewpoint } from './cabinViewpoint'
import { renderOpaque } from './render'
import { lookKey, palette } from './materials'
import { directionToFace } from './directionToFace'
import { pool } from './pool'
import type { Picture } from './renderJobs'
import type { Area, GBuffer } from './traceArea'
import { type TraceJob, GBufferCache } from './gBuffers'
import { VALUES_PER_SAMPLE } from './trace'
import { PICTURES_FOLDER, TRACES_FOLDER } from './versions'
import { subPartOf, type SurfaceName, SURFACE_NAMES } from './surfaceIds'

/** Sides of cube faces in pixels: for tiles, for whole faces, and for the two high-definition composites. */
export const SIDES = { tiles: 2048, screen: 1024, '6k': 1536, '8k': 2048 }
export type Size = keyof typeof SIDES

const CACHE_DAYS = 2

/** Deletes pictures of other code versions, but not recent ones, because a server may still be running with them. */
async function deleteOldCaches(folder: string) {
  for (const name of await readdir(folder)) {
    const old = join(folder, name)
    const { mtimeMs } = await stat(old)
    if (name !== TRACES_FOLDER && name !== PICTURES_FOLDER && Date.now() - mtimeMs > CACHE_DAYS * 86_400_000)
      await rm(old, { recursive: true })
  }
}

type Tile = [face: Face, row: number, column: number]
/** Tiles that are visible when the view is straight ahead, the middle ones first. */
const TILES_AHEAD = FACES.flatMap((face) =>
  Array.from({ length: TILES_PER_SIDE ** 2 }, (_, i) => {
    const tile: Tile = [face, Math.floor(i / TILES_PER_SIDE), i % TILES_PER_SIDE]
    const middle = (place: number) => (2 * place + 1) / TILES_PER_SIDE - 1
    const [x, y, z] = faceDirection(face, middle(tile[2]), middle(tile[1]))
    return { tile, angle: Math.acos(-z / Math.hypot(x, y, z)) }
  }),
)
  .filter(({ angle }) => angle < 1.15)
  .sort((a, b) => a.angle - b.angle)
  .map(({ tile }) => tile)

/** The original colors of a car. A look replaces some of them. */
type OriginalColors = Pick<Car, 'originalColors'>
/** Draws the sample cars from all viewpoints in any look, and caches the pictures. */
export class CarRenderer {
  readonly gBuffers: GBufferCache
  private readonly folder: string
  private readonly inFlight = new InFlight<Picture>()
  private readonly pregenerated = new Set<string>()

  constructor(
    cacheDir: string,
    private readonly scale = 1,
    private readonly isOnDemandOnly = false,
  ) {
    const all = join(cacheDir, 'car')
    this.folder = join(all, PICTURES_FOLDER)
    this.gBuffers = new GBufferCache(join(all, TRACES_FOLDER), this.facePx('tiles'))
    deleteOldCaches(all).catch(() => {})
  }

  facePx(size: Size): number {
    return Math.max(TILES_PER_SIDE * 4, Math.round((SIDES[size] * this.scale) / 32) * 32)
  }

  /** A length in pixels, at the scale of this renderer. */
  scaled = (pixels: number) => Math.round(pixels * this.scale)

  faceJob(car: CabinCar, view: number, face: Face, side = this.facePx('screen')): TraceJob {
    return { ...cabinViewpoint(car, view), camera: { face }, width: side, height: side }
  }
  traceFace(car: Car, view: number, face: Face, side?: number): Promise<GBuffer> {
    return this.gBuffers.get(this.faceJob(car, view, face, side))
  }

  /** Traces a viewpoint in advance: first the blurred faces, then the sharp tiles straight ahead. */
  async pregenerateView(car: Car, view: number): Promise<void> {
    await Promise.all(FACES.map((face) => this.traceFace(car, view, face, this.facePx('tiles') / 4)))
    await Promise.all(TILES_AHEAD.map((tile) => this.gBuffers.get(this.tileJob(car, view, ...tile))))
  }

  /** Traces all tiles of a viewpoint in advance. */
  async pregenerateAllTiles(car: Car, view: number): Promise<void> {
    await this.pregenerateView(car, view)
    const places = Array.from({ length: TILES_PER_SIDE }, (_, i) => i)
    for (const face of FACES)
      await Promise.all(
        places.flatMap((row) =>
          places.map((column) => this.gBuffers.get(this.tileJob(car, view, face, row, column))),
        ),
      )
  }

  /** Traces the faces for customizing a car part by part in advance: "screen" for the editor, "6k" for its preview. */
  async pregenerateFaces(car: Car, size: 'screen' | '6k'): Promise<void> {
    for (const face of FACES) await this.traceFace(car, 0, face, this.facePx(size))
  }

  /**
   * Draws a low-resolution face. It is traced separately, because this is much faster than waiting for the sharp face.
   */
  async renderBlurredFace(car: Car, look: Look, view: number, face: Face): Promise<Picture> {
    const picture = await this.render(this.faceJob(car, view, face, this.facePx('tiles') / 4), car, look)
    if (!this.isOnDemandOnly && currentPriority().isUrgent)
      inBackground(() => this.pregenerateNext(car, view)).catch(() => {})
    return picture
  }

  /**
   * Traces in advance what is probably needed next: the view's tiles, the faces for customizing the car, and the
   * remaining tiles.
   */
  private async pregenerateNext(car: Car, view: number) {
    const name = [car.body, cabinMakerOf(car.body, car.record.brand_named), view].join()
    if (this.pregenerated.has(name)) return
    this.pregenerated.add(name)
    await this.pregenerateView(car, view)
    for (const size of ['screen', '6k'] as const) await this.pregenerateFaces(car, size)
    await this.pregenerateAllTiles(car, view)
  }

  renderFace = (car: CabinCar, look: Look, view: number, face: Face) =>
    this.render(this.faceJob(car, view, face), car, look)

  /** Draws a car in a look. */
  render(job: TraceJob, car: OriginalColors, look: Look): Promise<Picture> {
    return this.cached(['opaque', job, car.originalColors, lookKey(look)], async () =>
      pool.render({
        kind: 'opaque',
        gBuffer: await this.gBuffers.get(job),
        originalColors: car.originalColors,
        look,
      }),
    )
  }

  /** Draws only some sub-parts of the same picture, on a transparent background. The layer fits the picture exactly. */
  renderLayer(
    job: TraceJob,
    car: OriginalColors,
    look: Look,
    subParts: SubPartKey[],
    frame?: Area,
  ): Promise<Picture> {
    return this.cached(['layer', job, car.originalColors, lookKey(look), subParts, frame], async () => {
      const gBuffer = await this.gBuffers.get(job)
      return pool.render({
        kind: 'layer',
        gBuffer,
        originalColors: car.originalColors,
        look,
        subParts,
        frame,
      })
    })
  }

  /**
   * Draws some sub-parts, or everything that is missing in `without`, with its shadow. The layer lies over the picture
   * of `without`.
   */
  renderWithShadow(
    job: TraceJob,
    without: TraceJob,
    car: OriginalColors,
    look: Look,
    subParts?: SurfaceName[],
  ): Promise<Picture> {
    return this.cached(
      ['withShadow', job, without, car.originalColors, lookKey(look), subParts],
      async () => {
        const [gBuffer, emptyGBuffer] = await Promise.all([
          this.gBuffers.get(job),
          this.gBuffers.get(without),
        ])
        return pool.render({
          kind: 'withShadow',
          gBuffer,
          without: emptyGBuffer,
          originalColors: car.originalColors,
          look,
          subParts,
        })
      },
    )
  }

  /**
   * Draws a layer for one face of a cabin whose second row can be hidden: the row itself, or some sub-parts as they
   * look without it. The lowest layer also shows everything else behind the row, because the original interior below it
   * contains the row.
   */
  renderZoneLayer(
    car: CabinCar,
    look: Look,
    layer: 'secondRow' | 'lowest' | 'other',
    face: Face,
  ): Promise<Picture> {
    const cabinJob = this.faceJob(car, 0, face)
    const openJob = { ...cabinJob, scenery: 'openCabin' as const }
    if (layer === 'secondRow') return this.renderWithShadow(cabinJob, openJob, car, look)
    const subParts = Object.keys(look) as SubPartKey[]
    if (layer === 'other') return this.renderLayer(openJob, car, look, subParts)
    return this.cached(['uncovered', openJob, car.originalColors, lookKey(look)], async () => {
      const [gBuffer, covered] = await Promise.all([this.gBuffers.get(openJob), this.gBuffers.get(cabinJob)])
      return pool.render({
        kind: 'uncovered',
        gBuffer,
        covered,
        originalColors: car.originalColors,
        look,
        subParts,
      })
    })
  }

  private tileJob(car: Car, view: number, face: Face, row: number, column: number): TraceJob {
    const width = this.facePx('tiles')
    const side = width / TILES_PER_SIDE
    const area = { x: column * side, y: row * side, width: side, height: side }
    return { ...this.faceJob(car, view, face, width), area }
  }

  /** Draws one of the 8 x 8 tiles of a face. Each tile is traced when it is first requested. */
  renderTile = (car: Car, look: Look, view: number, face: Face, row: number, column: number) =>
    this.render(this.tileJob(car, view, face, row, column), car, look)

  /** Draws only some sub-parts of a face, on a transparent background. */
  renderFaceLayer = (
    car: CabinCar,
    look: Look,
    subParts: SubPartKey[],
    view: number,
    face: Face,
    size: Size,
  ) => this.renderLayer(this.faceJob(car, view, face, this.facePx(size)), car, look, subParts)

  /** The sub-part and color in a direction from a viewpoint, read from the same G-buffer as the pictures. */
  async colorAt(car: Car, look: Look, view: number, [x, y, z]: readonly [number, number, number]) {
    const [face, a, b] = directionToFace(x, y, z)
    const gBuffer = await this.traceFace(car, view, face)
    const pixel = (value: number) =>
      Math.min(gBuffer.width - 1, Math.floor(((value + 1) / 2) * gBuffer.width))
    const [column, row] = [pixel(a), pixel(b)]
    const [r, g, blue] = renderOpaque(gBuffer, palette(car.originalColors, look), {
      x: column,
      y: row,
      width: 1,
      height: 1,
    })
    const part = subPartOf(
      SURFACE_NAMES[gBuffer.samples[(row * gBuffer.width + column) * VALUES_PER_SAMPLE]! & 255]!,
    )
    return { part, rgb: [r!, g!, blue!] as [number, number, number], face, row, column }
  }

  /**
   * Caches a picture on disk. The key holds everything that the picture depends on, as plain data. A picture with
   * several paths is drawn only once.
   */
  cached(key: unknown[], draw: () => Promise<Picture>): Promise<Picture> {
    const name = createHash('sha1').update(JSON.stringify(key)).digest('hex')
    const file = join(this.folder, name)
    return this.inFlight.do(name, async () => {
      const stored = await readFile(file).catch(() => undefined)
      if (stored) {
        const end = stored.indexOf(10)
        return { type: stored.toString('latin1', 0, end), body: stored.subarray(end + 1) }
      }
      const picture = await draw()
      await mkdir(this.folder, { recursive: true })
      await writeFile(
        `${file}.${process.pid}`,
        Buffer.concat([Buffer.from(`${picture.type}\n`), picture.body]),
      )
      await rename(`${file}.${process.pid}`, file)
      return picture
    })
  }
}
