import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { TILES_PER_SIDE } from '../../src/engine/panorama/faces'
import { InFlight } from '../priority'
import type { Camera } from './camera'
import { type SceneKey, pool } from './pool'
import type { Area, GBuffer } from './traceArea'
import { joinParts, pack, type GBufferPart, unpack } from './gBufferFile'

export interface TraceJob extends SceneKey {
  eye: readonly [x: number, y: number, z: number]
  camera: Camera
  width: number
  height: number
  /** Traces only this part of the picture. */
  area?: Area
}

const CACHE_BYTES = 100e6
const STRIP_PIXELS = 1 << 16

/** Caches G-buffers on disk and in memory. Parallel requests for the same G-buffer trace it once. */
export class GBufferCache {
  private readonly entries = new Map<string, GBuffer>()
  private readonly inFlight = new InFlight<GBuffer>()
  private readonly lights = new Map<string, SharedArrayBuffer>()
  private readonly lightsInFlight = new InFlight<SharedArrayBuffer>()
  /** Number of G-buffers that were traced. All others came from disk or memory. */
  traced = 0

  constructor(
    private readonly folder: string,
    /** Side in pixels of the cube faces whose tiles are traced and cached one by one. */
    private readonly tiledSide: number,
  ) {}

  async get(job: TraceJob): Promise<GBuffer> {
    const { body, maker, scenery, eye, camera, width, height, area } = job
    const numbers: number[] = [...eye, ...Object.values(camera), width, height, ...Object.values(area ?? {})]
    const name = [
      maker ? `${body}-${maker}` : body,
      scenery,
      ...numbers.map((value) => Math.round(value * 1000) / 1000),
    ].join('_')
    const cached = this.entries.get(name)
    const gBuffer =
      cached ?? (await this.inFlight.do(name, () => this.load(join(this.folder, `${name}.gbuffer`), job)))
    this.remember(name, gBuffer)
    return gBuffer
  }

  /** All cabins of one body share their indirect light, because they are very similar. */
  private async light({ body, scenery }: SceneKey): Promise<SharedArrayBuffer> {
    const name = `${body} ${scenery}`
    const cached = this.lights.get(name)
    if (cached) return cached
    const light = await this.lightsInFlight.do(name, () => this.loadLight(name, { body, scenery }))
    this.lights.set(name, light)
    return light
  }

  /** Reads a scene's light from the disk, or computes and saves it, because this takes longer than a picture. */
  private async loadLight(name: string, scene: SceneKey) {
    const file = join(this.folder, `${name}.light`)
    const stored = await readFile(file).catch(() => undefined)
    if (stored) {
      const light = new SharedArrayBuffer(stored.length)
      new Uint8Array(light).set(stored)
      return light
    }
    const light = await computeLight(scene)
    await this.write(file, Buffer.from(new Uint8Array(light)))
    return light
  }

  /** Writes to another file first. Otherwise a server that is stopped meanwhile would leave an incomplete file. */
  private async write(file: string, content: Buffer) {
    await mkdir(dirname(file), { recursive: true })
    await writeFile(`${file}.${process.pid}`, content)
    await rename(`${file}.${process.pid}`, file)
  }

  /** LRU cache: when it grows beyond `CACHE_BYTES`, the least recently used entries are removed. */
  private remember(name: string, gBuffer: GBuffer) {
    this.entries.delete(name)
    this.entries.set(name, gBuffer)
    let sum = 0
    for (const { samples, edgeSamples } of this.entries.values())
      sum += samples.byteLength + edgeSamples.byteLength
    for (const [old, { samples, edgeSamples }] of this.entries) {
      if (sum <= CACHE_BYTES || old === name) break
      this.entries.delete(old)
      sum -= samples.byteLength + edgeSamples.byteLength
    }
  }

  private async load(file: string, job: TraceJob): Promise<GBuffer> {
    if (this.isTiled(job)) return this.joinTiles(job)
    const { width, height } = areaOf(job)
    const stored = await readFile(file).catch(() => undefined)
    if (stored) {
      const gBuffer = await unpack(stored, width, height).catch(() => undefined)
      if (gBuffer) return gBuffer
    }
    const gBuffer = await traceInStrips(job, await this.light(job))
    this.traced++
    await this.write(file, await pack(gBuffer))
    return gBuffer
  }

  /** Full-size faces are joined from their tiles, so that the editor's tiles and whole faces share one G-buffer. */
  private isTiled({ camera, area, width }: TraceJob) {
    return 'face' in camera && !area && width === this.tiledSide
  }
  private async joinTiles(job: TraceJob): Promise<GBuffer> {
    const side = job.width / TILES_PER_SIDE
    const tiles = Array.from({ length: TILES_PER_SIDE ** 2 }, async (_, i) => {
      const [x, y] = [(i % TILES_PER_SIDE) * side, Math.floor(i / TILES_PER_SIDE) * side]
      const area = { x, y, width: side, height: side }
      return { area, gBuffer: await this.get({ ...job, area }) }
    })
    return joinParts(await Promise.all(tiles), areaOf(job))
  }
}

const areaOf = ({ width, height, area }: TraceJob): Area => area ?? { x: 0, y: 0, width, height }

/** Each worker traces a part of the rays. Afterwards all workers have built the scene, which the next pictures need. */
async function computeLight(scene: SceneKey): Promise<SharedArrayBuffer> {
  const parts = pool.size
  const rayParts = Array.from({ length: parts }, (_, part) => pool.run({ ...scene, part, parts }))
  const rays = await Promise.all(rayParts)
  const whole = new Float32Array(rays.reduce((sum, part) => sum + part.length, 0))
  let at = 0
  for (const part of rays) {
    whole.set(part, at)
    at += part.length
  }
  return pool.run({ ...scene, rays: whole })
}

/** Traces a picture in horizontal strips, in parallel. */
async function traceInStrips(job: TraceJob, light: SharedArrayBuffer): Promise<GBuffer> {
  const area = areaOf(job)
  const rows = Math.max(8, 2 * Math.ceil(STRIP_PIXELS / area.width / 2))
  const strips: Promise<GBufferPart>[] = []
  for (let y = 0; y < area.height; y += rows) {
    const strip = { ...area, y: area.y + y, height: Math.min(rows, area.height - y) }
    strips.push(pool.run({ ...job, area: strip, light }).then((gBuffer) => ({ area: strip, gBuffer })))
  }
  return joinParts(await Promise.all(strips), area)
}
