import { availableParallelism } from 'node:os'
import type { Body } from '../shop/cars'
import { WorkerPool } from '../workerPool'
import type { Maker } from './cabinLayouts'
import type { Picture, RenderJob } from './renderJobs'
import type { TraceArea, GBuffer } from './traceArea'
import type { Scenery } from './scene'

/** Identifies a scene. */
export interface SceneKey {
  body: Body
  /** The maker of the cabin style, if that isn't the default style of the body. */
  maker?: Maker
  scenery: Scenery
}
export interface TraceAreaJob extends TraceArea, SceneKey {
  /** The scene's indirect light, which is computed once. */
  light: SharedArrayBuffer
}
/** Traces the light rays of one part of a scene's grid points. */
export interface TraceLightJob extends SceneKey {
  part: number
  parts: number
}
/** Computes a scene's indirect light from all its light rays. */
export interface BakeLightJob extends SceneKey {
  rays: Float32Array
}
export type CarJob = TraceAreaJob | TraceLightJob | BakeLightJob | RenderJob

/** One core is left to the server. Background jobs leave about half of the cores to other programs on this machine. */
const cores = availableParallelism()
const size = Math.min(8, Math.max(1, cores - 1))
const workerPool = new WorkerPool(
  new URL('./worker.ts', import.meta.url),
  size,
  Math.max(1, (cores >> 1) - 1),
)

function run(job: TraceAreaJob): Promise<GBuffer>
function run(job: TraceLightJob): Promise<Float32Array>
function run(job: BakeLightJob): Promise<SharedArrayBuffer>
function run(job: Exclude<CarJob, RenderJob>): Promise<unknown> {
  return workerPool.run(job)
}
/** Renders a picture from finished G-buffers. This is the last and short step of a request, so it goes first. */
async function render(job: RenderJob): Promise<Picture> {
  const { body, type } = (await workerPool.run(job, 'first')) as Picture
  return { body: Buffer.from(body), type }
}
export const pool = { size, run, render }
