import { createHash } from 'node:crypto'
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Face, faceDirection, FACES, TILES_PER_SIDE } from '../../src/engine/panorama/faces'
import type { Car } from '../shop/cars'
import type { Look, SubPartKey } from '../shop/parts'
import { currentWish, drawAhead, UnderWay } from '../wish'
import { furnisherOf } from './bodies'
import { type Cabin, cabinFrom } from './cabins'
import { develop } from './develop'
import { dressed, palette } from './paint'
import { onFace } from './onFace'
import { pool } from './pool'
import type { Picture } from './prints'
import type { Area, Shot } from './scan'
import { type ShotOrder, ShotStore } from './shots'
import { SAMPLE } from './trace'
import { PICTURES, TRACES } from './versions'
import { pieceOf, type ZoneName, ZONES } from './zones'

/** Sides of the cube's faces, in pixels: in tiles, as whole pictures, and for the two high-definition composites. */
export const SIDES = { tiles: 2048, screen: 1024, '6k': 1536, '8k': 2048 }
export type Size = keyof typeof SIDES

const KEPT_DAYS = 2

/** What older code drew goes, unless a server may still be running with it. */
async function dropOld(folder: string) {
  for (const name of await readdir(folder)) {
    const old = join(folder, name)
    const { mtimeMs } = await stat(old)
    if (name !== TRACES && name !== PICTURES && Date.now() - mtimeMs > KEPT_DAYS * 86_400_000)
      await rm(old, { recursive: true })
  }
}

type Tile = [face: Face, row: number, column: number]
/** Tiles that a tablet shows while somebody looks straight ahead, the middle ones first. */
const AHEAD = FACES.flatMap((face) =>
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

/** The maker's own colours, on which a look is laid. */
type Dressed = Pick<Car, 'originalColors'>
/** Draws the sample cars from every viewpoint, in any look. */
export class Studio {
  readonly shots: ShotStore
  private readonly folder: string
  private readonly drawing = new UnderWay<Picture>()
  private readonly prepared = new Set<string>()

  constructor(
    cacheDir: string,
    private readonly scale = 1,
    private readonly isCalm = false,
  ) {
    const all = join(cacheDir, 'car')
    this.folder = join(all, PICTURES)
    this.shots = new ShotStore(join(all, TRACES), this.side('tiles'))
    dropOld(all).catch(() => {})
  }

  side(size: Size): number {
    return Math.max(TILES_PER_SIDE * 4, Math.round((SIDES[size] * this.scale) / 32) * 32)
  }

  /** A photograph's side in pixels. */
  scaled = (pixels: number) => Math.round(pixels * this.scale)

  faceOrder(car: Cabin, view: number, face: Face, side = this.side('screen')): ShotOrder {
    return { ...cabinFrom(car, view), camera: { face }, width: side, height: side }
  }
  face(car: Car, view: number, face: Face, side?: number): Promise<Shot> {
    return this.shots.get(this.faceOrder(car, view, face, side))
  }

  /** Traces a viewpoint before somebody looks: first all around blurred, then sharp what lies ahead. */
  async prepare(car: Car, view: number): Promise<void> {
    await Promise.all(FACES.map((face) => this.face(car, view, face, this.side('tiles') / 4)))
    await Promise.all(AHEAD.map((tile) => this.shots.get(this.tileOrder(car, view, ...tile))))
  }

  /** Traces a viewpoint all around, as somebody sees it who turns once. */
  async prepareAround(car: Car, view: number): Promise<void> {
    await this.prepare(car, view)
    const places = Array.from({ length: TILES_PER_SIDE }, (_, i) => i)
    for (const face of FACES)
      await Promise.all(
        places.flatMap((row) =>
          places.map((column) => this.shots.get(this.tileOrder(car, view, face, row, column))),
        ),
      )
  }

  /** Traces the faces on which a car is dressed part by part: "screen" for that, "6k" for the preview. */
  async prepareFaces(car: Car, size: 'screen' | '6k'): Promise<void> {
    for (const face of FACES) await this.face(car, 0, face, this.side(size))
  }

  /** Small faces are traced for themselves: they are there within a moment, long before the sharp ones. */
  async blurredFace(car: Car, look: Look, view: number, face: Face): Promise<Picture> {
    const picture = await this.photograph(this.faceOrder(car, view, face, this.side('tiles') / 4), car, look)
    if (!this.isCalm && currentWish().isUrgent) drawAhead(() => this.prepareNext(car, view)).catch(() => {})
    return picture
  }

  /** Whoever sees a view will soon ask for its tiles, may want to dress the car, and will look around. */
  private async prepareNext(car: Car, view: number) {
    const name = [car.body, furnisherOf(car.body, car.record.brand_named), view].join()
    if (this.prepared.has(name)) return
    this.prepared.add(name)
    await this.prepare(car, view)
    for (const size of ['screen', '6k'] as const) await this.prepareFaces(car, size)
    await this.prepareAround(car, view)
  }

  wholeFace = (car: Cabin, look: Look, view: number, face: Face) =>
    this.photograph(this.faceOrder(car, view, face), car, look)

  /** A car in a look. */
  photograph(order: ShotOrder, car: Dressed, look: Look): Promise<Picture> {
    return this.kept(['photograph', order, car.originalColors, dressed(look)], async () =>
      pool.print({
        print: 'whole',
        shot: await this.shots.get(order),
        originalColors: car.originalColors,
        look,
      }),
    )
  }

  /** The same photograph with nothing but the given pieces, on transparent ground: it fits to the pixel. */
  layer(order: ShotOrder, car: Dressed, look: Look, pieces: SubPartKey[], frame?: Area): Promise<Picture> {
    return this.kept(['layer', order, car.originalColors, dressed(look), pieces, frame], async () => {
      const shot = await this.shots.get(order)
      return pool.print({ print: 'layer', shot, originalColors: car.originalColors, look, pieces, frame })
    })
  }

  /** Some pieces, or all that stands in the way, with their shadow, to be laid over the same photograph taken without them. */
  standing(
    order: ShotOrder,
    without: ShotOrder,
    car: Dressed,
    look: Look,
    pieces?: ZoneName[],
  ): Promise<Picture> {
    return this.kept(['standing', order, without, car.originalColors, dressed(look), pieces], async () => {
      const [shot, free] = await Promise.all([this.shots.get(order), this.shots.get(without)])
      return pool.print({
        print: 'standing',
        shot,
        without: free,
        originalColors: car.originalColors,
        look,
        pieces,
      })
    })
  }

  /**
   * One face of a cabin in layers, of which the second row can be taken away: the row itself, or some pieces as they lie
   * without it. The lowest of these also shows what else is behind the row, which the bare interior below has, too.
   */
  zoneLayer(car: Cabin, look: Look, shows: 'secondRow' | 'lowest' | 'other', face: Face): Promise<Picture> {
    const seated = this.faceOrder(car, 0, face)
    const open = { ...seated, scenery: 'openCabin' as const }
    if (shows === 'secondRow') return this.standing(seated, open, car, look)
    const pieces = Object.keys(look) as SubPartKey[]
    if (shows === 'other') return this.layer(open, car, look, pieces)
    return this.kept(['uncovered', open, car.originalColors, dressed(look)], async () => {
      const [shot, covered] = await Promise.all([this.shots.get(open), this.shots.get(seated)])
      return pool.print({
        print: 'uncovered',
        shot,
        covered,
        originalColors: car.originalColors,
        look,
        pieces,
      })
    })
  }

  private tileOrder(car: Car, view: number, face: Face, row: number, column: number): ShotOrder {
    const width = this.side('tiles')
    const side = width / TILES_PER_SIDE
    const area = { x: column * side, y: row * side, width: side, height: side }
    return { ...this.faceOrder(car, view, face, width), area }
  }

  /** One of the 8 x 8 parts of a face, traced alone: only those that somebody looks at are. */
  tile = (car: Car, look: Look, view: number, face: Face, row: number, column: number) =>
    this.photograph(this.tileOrder(car, view, face, row, column), car, look)

  /** Transparent face that holds only the given pieces. */
  faceLayer = (car: Cabin, look: Look, pieces: SubPartKey[], view: number, face: Face, size: Size) =>
    this.layer(this.faceOrder(car, view, face, this.side(size)), car, look, pieces)

  /** What a direction from a viewpoint shows: the same pixel that tiles, faces and layers are made of. */
  async colourAt(car: Car, look: Look, view: number, [x, y, z]: readonly [number, number, number]) {
    const [face, a, b] = onFace(x, y, z)
    const shot = await this.face(car, view, face)
    const pixel = (value: number) => Math.min(shot.width - 1, Math.floor(((value + 1) / 2) * shot.width))
    const [column, row] = [pixel(a), pixel(b)]
    const [r, g, blue] = develop(shot, palette(car.originalColors, look), {
      x: column,
      y: row,
      width: 1,
      height: 1,
    })
    const part = pieceOf(ZONES[shot.samples[(row * shot.width + column) * SAMPLE]! & 255]!)
    return { part, rgb: [r!, g!, blue!] as [number, number, number], face, row, column }
  }

  /**
   * Keeps what takes long to draw under all that it shows, as plain data: another colour is another picture, and one that
   * several addresses name is drawn once.
   */
  kept(shows: unknown[], draw: () => Promise<Picture>): Promise<Picture> {
    const name = createHash('sha1').update(JSON.stringify(shows)).digest('hex')
    const file = join(this.folder, name)
    return this.drawing.do(name, async () => {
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
