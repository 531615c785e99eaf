/**
 * Creates car models and pictures of them in worker threads, and caches them until the code that creates them changes.
 */
import { availableParallelism } from 'node:os'
import type { Picture } from '../car/renderJobs'
import type { CarRenderer } from '../car/carRenderer'
import { carModelFor } from '../model/coverPhotos'
import type { ModelJob } from '../model/createModelFile'
import { WorkerPool } from '../workerPool'
import { versionOf } from '../version'
import type { WorkerJob } from './worker'

export const GLB = 'model/gltf-binary'

/** Hashes of the code that creates the files. They are part of the cache keys. */
const models = new URL('../model/', import.meta.url)
const VERSIONS = {
  scene: versionOf(models, 'scenes'),
  cover: versionOf(models, 'coverPhotos', 'models'),
  car: versionOf(models, 'models'),
}

/**
 * Each thread caches the car models that it has read. Background jobs get only one thread, because a model takes
 * seconds and can't be interrupted.
 */
const pool = new WorkerPool(
  new URL('./worker.ts', import.meta.url),
  Math.min(4, Math.max(2, availableParallelism() >> 1)),
  1,
)

/**
 * Creates a model or a picture, or reads it from the cache. Tests, which draw at a smaller scale, get smaller files.
 */
export function modelFile(renderer: CarRenderer, job: ModelJob, type: string): Promise<Picture> {
  const isSmall = renderer.scaled(100) < 100
  const version = VERSIONS[job.kind === 'cover' ? 'cover' : 'scene' in job ? 'scene' : 'car']
  return renderer.cached(['model', version, job, isSmall], async () => {
    const shown = job.kind === 'cover' ? carModelFor(job.photo) : undefined
    const car = shown && (await modelFile(renderer, { kind: 'car', ...shown }, GLB)).body
    const work: WorkerJob = { job, isSmall, car }
    return { body: Buffer.from((await pool.run(work)) as Uint8Array), type }
  })
}
