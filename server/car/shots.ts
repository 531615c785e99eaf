import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { deflate, inflate } from 'node:zlib'
import type { Camera } from './camera'
import { UnderWay } from '../wish'
import { type Place, pool } from './pool'
import type { Area, Shot } from './scan'
import { SAMPLE } from './trace'

export interface ShotOrder extends Place {
  eye: readonly [x: number, y: number, z: number]
  camera: Camera
  width: number
  height: number
  /** Only this part of the picture. */
  area?: Area
}

const squeeze = promisify(deflate)
const unsqueeze = promisify(inflate)
const KEPT_BYTES = 500e6
const STRIP_PIXELS = 1 << 16

/** Shots on disk and in memory. Whoever asks for one that is under way waits for the same. */
export class ShotStore {
  private readonly shots = new Map<string, Shot>()
  private readonly underWay = new UnderWay<Shot>()
  private readonly lights = new Map<string, SharedArrayBuffer>()
  private readonly lightsUnderWay = new UnderWay<SharedArrayBuffer>()
  /** How many shots had to be traced; the rest came from disk or memory. */
  traced = 0

  constructor(private readonly folder: string) {}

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
    const stored = await readFile(file).catch(() => undefined)
    if (stored) {
      const shot = await unpack(stored, order).catch(() => undefined)
      if (shot) return shot
    }
    const shot = await take(order, await this.light(order))
    this.traced++
    await this.write(file, await pack(shot))
    return shot
  }
}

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
  const { width, height, area = { x: 0, y: 0, width, height } } = order

  const rows = Math.max(8, 2 * Math.ceil(STRIP_PIXELS / area.width / 2))
  const strips: Promise<Shot>[] = []
  for (let y = 0; y < area.height; y += rows) {
    const strip = { ...area, y: area.y + y, height: Math.min(rows, area.height - y) }
    strips.push(pool.run({ ...order, area: strip, light }))
  }
  const parts = await Promise.all(strips)
  if (parts.length === 1) return parts[0]!

  const count = parts.reduce((sum, { pixels }) => sum + pixels.length, 0)
  const shot: Shot = {
    width: area.width,
    height: area.height,
    samples: new Uint16Array(area.width * area.height * SAMPLE),
    pixels: new Uint32Array(count),
    fine: new Uint16Array(count * 4 * SAMPLE),
  }
  let [start, at] = [0, 0]
  for (const { samples, pixels, fine } of parts) {
    shot.samples.set(samples, start * SAMPLE)
    shot.fine.set(fine, at * 4 * SAMPLE)
    for (const pixel of pixels) shot.pixels[at++] = start + pixel
    start += samples.length / SAMPLE
  }
  return shot
}

/** Neighbours are alike: stored as differences, number by number, a shot shrinks to a fraction. */
function differences(values: Uint16Array): Uint16Array {
  const count = values.length / SAMPLE
  const result = new Uint16Array(values.length)
  for (let channel = 0; channel < SAMPLE; channel++)
    for (let i = 0, before = 0; i < count; i++) {
      const value = values[i * SAMPLE + channel]!
      result[channel * count + i] = value - before
      before = value
    }
  return result
}
function sums(values: Uint16Array): Uint16Array<ArrayBuffer> {
  const count = values.length / SAMPLE
  const result = new Uint16Array(values.length)
  for (let channel = 0; channel < SAMPLE; channel++)
    for (let i = 0, value = 0; i < count; i++) {
      value = (value + values[channel * count + i]!) & 65535
      result[i * SAMPLE + channel] = value
    }
  return result
}
const bytes = (values: Uint16Array | Uint32Array) =>
  Buffer.from(values.buffer, values.byteOffset, values.byteLength)

async function pack({ samples, pixels, fine }: Shot): Promise<Buffer> {
  const whole = Buffer.concat([bytes(pixels), bytes(differences(samples)), bytes(differences(fine))])
  const head = Buffer.alloc(4)
  head.writeUInt32LE(pixels.length)
  return Buffer.concat([head, await squeeze(whole, { level: 1 })])
}
async function unpack(stored: Buffer, order: ShotOrder): Promise<Shot> {
  const { width, height } = order.area ?? order
  const count = stored.readUInt32LE()
  const whole = await unsqueeze(stored.subarray(4))
  const start = count * 4
  const middle = start + width * height * SAMPLE * 2
  if (whole.length !== middle + count * 4 * SAMPLE * 2) throw new Error('Cut short')
  const part = (from: number, to: number) => new Uint8Array(whole.subarray(from, to)).buffer
  return {
    width,
    height,
    pixels: new Uint32Array(part(0, start)),
    samples: sums(new Uint16Array(part(start, middle))),
    fine: sums(new Uint16Array(part(middle, whole.length))),
  }
}
