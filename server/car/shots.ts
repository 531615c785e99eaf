import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { TILES_PER_SIDE } from '../../src/engine/panorama/faces'
import { UnderWay } from '../wish'
import type { Camera } from './camera'
import { type Place, pool } from './pool'
import type { Area, Shot } from './scan'
import { joined, pack, type ShotPart, unpack } from './shotFile'

export interface ShotOrder extends Place {
  eye: readonly [x: number, y: number, z: number]
  camera: Camera
  width: number
  height: number
  /** Only this part of the picture. */
  area?: Area
}

const KEPT_BYTES = 100e6
const STRIP_PIXELS = 1 << 16

/** Shots on disk and in memory. Whoever asks for one that is under way waits for the same. */
export class ShotStore {
  private readonly shots = new Map<string, Shot>()
  private readonly underWay = new UnderWay<Shot>()
  private readonly lights = new Map<string, SharedArrayBuffer>()
  private readonly lightsUnderWay = new UnderWay<SharedArrayBuffer>()
  /** How many shots had to be traced; the rest came from disk or memory. */
  traced = 0

  constructor(
    private readonly folder: string,
    /** Of a face whose tiles are shots of their own. */
    private readonly tiledSide: number,
  ) {}

  async get(order: ShotOrder): Promise<Shot> {
    const { body, maker, scenery, eye, camera, width, height, area } = order
    const numbers: number[] = [...eye, ...Object.values(camera), width, height, ...Object.values(area ?? {})]
    const name = [
      maker ? `${body}-${maker}` : body,
      scenery,
      ...numbers.map((value) => Math.round(value * 1000) / 1000),
    ].join('_')
    const known = this.shots.get(name)
    const shot =
      known ?? (await this.underWay.do(name, () => this.load(join(this.folder, `${name}.shot`), order)))
    this.keep(name, shot)
    return shot
  }

  /** Cabins of one body are so much alike that they share their light. */
  private async light({ body, scenery }: Place): Promise<SharedArrayBuffer> {
    const name = `${body} ${scenery}`
    const known = this.lights.get(name)
    if (known) return known
    const light = await this.lightsUnderWay.do(name, () => this.keptLight(name, { body, scenery }))
    this.lights.set(name, light)
    return light
  }

  /** A scene's light takes longer than a picture of it. */
  private async keptLight(name: string, place: Place) {
    const file = join(this.folder, `${name}.light`)
    const stored = await readFile(file).catch(() => undefined)
    if (stored) {
      const light = new SharedArrayBuffer(stored.length)
      new Uint8Array(light).set(stored)
      return light
    }
    const light = await lightOf(place)
    await this.write(file, Buffer.from(new Uint8Array(light)))
    return light
  }

  /** Written aside first: a server that is stopped meanwhile leaves no half file. */
  private async write(file: string, content: Buffer) {
    await mkdir(dirname(file), { recursive: true })
    await writeFile(`${file}.${process.pid}`, content)
    await rename(`${file}.${process.pid}`, file)
  }

  /** Last used, last dropped. */
  private keep(name: string, shot: Shot) {
    this.shots.delete(name)
    this.shots.set(name, shot)
    let sum = 0
    for (const { samples, fine } of this.shots.values()) sum += samples.byteLength + fine.byteLength
    for (const [old, { samples, fine }] of this.shots) {
      if (sum <= KEPT_BYTES || old === name) break
      this.shots.delete(old)
      sum -= samples.byteLength + fine.byteLength
    }
  }

  private async load(file: string, order: ShotOrder): Promise<Shot> {
    if (this.isTiled(order)) return this.ofTiles(order)
    const { width, height } = areaOf(order)
    const stored = await readFile(file).catch(() => undefined)
    if (stored) {
      const shot = await unpack(stored, width, height).catch(() => undefined)
      if (shot) return shot
    }
    const shot = await take(order, await this.light(order))
    this.traced++
    await this.write(file, await pack(shot))
    return shot
  }

  /** A sharp face is looked at in tiles and composed as a whole: both are the same shots. */
  private isTiled({ camera, area, width }: ShotOrder) {
    return 'face' in camera && !area && width === this.tiledSide
  }
  private async ofTiles(order: ShotOrder): Promise<Shot> {
    const side = order.width / TILES_PER_SIDE
    const tiles = Array.from({ length: TILES_PER_SIDE ** 2 }, async (_, i) => {
      const [x, y] = [(i % TILES_PER_SIDE) * side, Math.floor(i / TILES_PER_SIDE) * side]
      const area = { x, y, width: side, height: side }
      return { area, shot: await this.get({ ...order, area }) }
    })
    return joined(await Promise.all(tiles), areaOf(order))
  }
}

const areaOf = ({ width, height, area }: ShotOrder): Area => area ?? { x: 0, y: 0, width, height }

/** All workers survey a part each, and have the body ready for the pictures that follow. */
async function lightOf(place: Place): Promise<SharedArrayBuffer> {
  const parts = pool.size
  const surveys = Array.from({ length: parts }, (_, part) => pool.run({ ...place, part, parts }))
  const rays = await Promise.all(surveys)
  const whole = new Float32Array(rays.reduce((sum, part) => sum + part.length, 0))
  let at = 0
  for (const part of rays) {
    whole.set(part, at)
    at += part.length
  }
  return pool.run({ ...place, rays: whole })
}

/** Traces a picture in strips that several workers share. */
async function take(order: ShotOrder, light: SharedArrayBuffer): Promise<Shot> {
  const area = areaOf(order)
  const rows = Math.max(8, 2 * Math.ceil(STRIP_PIXELS / area.width / 2))
  const strips: Promise<ShotPart>[] = []
  for (let y = 0; y < area.height; y += rows) {
    const strip = { ...area, y: area.y + y, height: Math.min(rows, area.height - y) }
    strips.push(pool.run({ ...order, area: strip, light }).then((shot) => ({ area: strip, shot })))
  }
  return joined(await Promise.all(strips), area)
}
