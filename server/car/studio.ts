import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'
import { type Face, FACES, TILES_PER_SIDE } from '../../src/engine/panorama/faces'
import { type Car } from '../shop/cars'
import type { Look, PieceKey } from '../shop/parts'
import { develop, developLayer, whole } from './develop'
import { type Palette, palette } from './paint'
import { onFace } from './panorama'
import { type Shot, ShotStore } from './shots'
import { SAMPLE } from './trace'
import { zone, ZONES } from './zones'

/** Sides of the cube's faces, in pixels: on screen, and for the two high-definition composites. */
export const SIDES = { screen: 1024, '6k': 1536, '8k': 2048 }
export type Size = keyof typeof SIDES

export interface Picture {
  body: Buffer
  type: string
}

/** The pictures change with the code that draws them; an older code's files are dropped. */
const version = (() => {
  const hash = createHash('sha1')
  const here = dirname(fileURLToPath(import.meta.url))
  for (const folder of [here, join(here, '../shop')])
    for (const file of readdirSync(folder).sort())
      if (!file.includes('.test.')) hash.update(readFileSync(join(folder, file)))
  return hash.digest('hex').slice(0, 12)
})()

const empty = new Map<number, Promise<Buffer>>()
const JPEG = { quality: 88, chromaSubsampling: '4:4:4' }

/** Draws the sample cars from every viewpoint, in any look. */
export class Studio {
  readonly shots: ShotStore
  private readonly folder: string
  private readonly drawing = new Map<string, Promise<Picture | null>>()

  constructor(
    cacheDir: string,
    private readonly scale = 1,
  ) {
    const all = join(cacheDir, 'car')
    this.folder = join(all, version)
    this.shots = new ShotStore(this.folder)
    readdir(all)
      .then((names) =>
        Promise.all(
          names.filter((name) => name !== version).map((name) => rm(join(all, name), { recursive: true })),
        ),
      )
      .catch(() => {})
  }

  side(size: Size): number {
    return Math.max(TILES_PER_SIDE * 4, Math.round((SIDES[size] * this.scale) / 32) * 32)
  }

  face(car: Car, view: number, face: Face, side = this.side('screen'), isUrgent = true): Promise<Shot> {
    return this.shots.get({ body: car.body, view, camera: { face }, width: side, height: side }, isUrgent)
  }

  /** Traces a viewpoint before somebody looks: first all around blurred, then sharp. */
  async prepare(car: Car, view: number): Promise<void> {
    const sides = [this.side('screen') / 4, this.side('screen')]
    await Promise.all(sides.flatMap((side) => FACES.map((face) => this.face(car, view, face, side, false))))
  }

  /** Small faces are traced for themselves: they are there within a moment, long before the sharp ones. */
  async blurredFace(car: Car, look: Look, view: number, face: Face): Promise<Picture> {
    const shot = await this.face(car, view, face, this.side('screen') / 4)
    // Whoever sees the blurred face will soon ask for its tiles.
    this.face(car, view, face, undefined, false).catch(() => {})
    return this.jpeg(shot, palette(car.stock, look))
  }

  async wholeFace(car: Car, look: Look, view: number, face: Face): Promise<Picture> {
    return this.jpeg(await this.face(car, view, face), palette(car.stock, look))
  }

  async tile(car: Car, look: Look, view: number, face: Face, row: number, column: number): Promise<Picture> {
    const side = this.side('screen') / TILES_PER_SIDE
    const area = { x: column * side, y: row * side, width: side, height: side }
    return this.jpeg(await this.face(car, view, face), palette(car.stock, look), area)
  }

  async jpeg(shot: Shot, colours: Palette, area = whole(shot)): Promise<Picture> {
    const { width, height } = area
    const rgb = develop(shot, colours, area)
    return {
      body: await sharp(rgb, { raw: { width, height, channels: 3 } })
        .jpeg(JPEG)
        .toBuffer(),
      type: 'image/jpeg',
    }
  }

  /** Transparent face that holds only the given pieces. */
  async layer(
    car: Car,
    look: Look,
    pieces: PieceKey[],
    view: number,
    face: Face,
    size: Size,
  ): Promise<Picture> {
    const side = this.side(size)
    const shot = await this.face(car, view, face, side)
    const zones = new Set(pieces.map(zone))
    if (!shows(shot, zones)) return { body: await emptyFace(side), type: 'image/png' }
    const rgba = developLayer(shot, palette(car.stock, look), palette(car.stock, {}), zones)
    return { body: await png(rgba, side, side), type: 'image/png' }
  }

  /** What lies over every view of a car: a soft shade where the camera's foot stood. */
  async mask(face: Face): Promise<Picture> {
    const side = this.side('screen')
    if (face !== 5) return { body: await emptyFace(side), type: 'image/png' }
    const shade = `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}"><defs><radialGradient id="s">
      <stop offset=".5" stop-color="#0d0d0d" stop-opacity=".9"/><stop offset="1" stop-color="#0d0d0d" stop-opacity="0"/>
      </radialGradient></defs><circle cx="50%" cy="50%" r="7%" fill="url(#s)"/></svg>`
    return { body: await sharp(Buffer.from(shade)).png().toBuffer(), type: 'image/png' }
  }

  /** What a direction from a viewpoint shows: the same pixel that tiles, faces and layers are made of. */
  async colourAt(car: Car, look: Look, view: number, [x, y, z]: readonly [number, number, number]) {
    const [face, a, b] = onFace(x, y, z)
    const shot = await this.face(car, view, face)
    const pixel = (value: number) => Math.min(shot.width - 1, Math.floor(((value + 1) / 2) * shot.width))
    const [column, row] = [pixel(a), pixel(b)]
    const [r, g, blue] = develop(shot, palette(car.stock, look), { x: column, y: row, width: 1, height: 1 })
    const part = ZONES[shot.samples[(row * shot.width + column) * SAMPLE]! & 255]!
    return { part, rgb: [r!, g!, blue!] as [number, number, number], face, row, column }
  }

  /** Keeps what takes long to draw. The name is free text; requests for one picture share its drawing. */
  kept(name: string, draw: () => Promise<Picture | null>): Promise<Picture | null> {
    const running = this.drawing.get(name)
    if (running) return running
    const file = join(
      this.folder,
      'pictures',
      createHash('sha1').update(`${this.scale} ${name}`).digest('hex'),
    )
    const work = (async () => {
      const stored = await readFile(file).catch(() => undefined)
      if (stored) {
        const end = stored.indexOf(10)
        return { type: stored.toString('latin1', 0, end), body: stored.subarray(end + 1) }
      }
      const picture = await draw()
      if (picture) {
        await mkdir(dirname(file), { recursive: true })
        await writeFile(`${file}.part`, Buffer.concat([Buffer.from(`${picture.type}\n`), picture.body]))
        await rename(`${file}.part`, file)
      }
      return picture
    })()
    this.drawing.set(name, work)
    return work.finally(() => this.drawing.delete(name))
  }
}

const seen = new WeakMap<Shot, Set<number>>()
function shows(shot: Shot, zones: ReadonlySet<number>): boolean {
  let all = seen.get(shot)
  if (!all) {
    all = new Set()
    for (let at = 0; at < shot.samples.length; at += SAMPLE) all.add(shot.samples[at]! & 255)
    for (let at = 0; at < shot.fine.length; at += SAMPLE) all.add(shot.fine[at]! & 255)
    seen.set(shot, all)
  }
  return [...zones].some((number) => all.has(number))
}

export const png = (rgba: Buffer, width: number, height: number) =>
  sharp(rgba, { raw: { width, height, channels: 4 } })
    .png({ compressionLevel: 4 })
    .toBuffer()

function emptyFace(side: number): Promise<Buffer> {
  let face = empty.get(side)
  if (!face) {
    face = png(Buffer.alloc(side * side * 4), side, side)
    empty.set(side, face)
  }
  return face
}
