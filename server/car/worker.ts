/*
 * Runs one job at a call and keeps what later jobs can reuse: scenes by name, and a tracer for
 * each scene. `runJob` tells jobs apart by the properties they have: first pictures, then areas to
 * trace, then light to bake; what remains computes light rays for one part of the work.
 */
import { layoutOf } from './cabinLayouts'
import { bakeLight, LightField, traceLightRays } from './light'
import type { DistanceField } from './distanceField'
import type { CarJob, SceneKey } from './pool'
import { renderPicture } from './renderJobs'
import { traceArea } from './traceArea'
import { buildScene } from './scene'
import { Tracer } from './trace'

const fields = new Map<string, DistanceField>()
function fieldOf(scene: SceneKey): DistanceField {
  const name = [scene.body, scene.maker, scene.scenery].join()
  let field = fields.get(name)
  if (!field) fields.set(name, (field = buildScene(scene)))
  return field
}
const tracers = new Map<DistanceField, Tracer>()
function tracerOf(scene: SceneKey, light: SharedArrayBuffer): Tracer {
  const field = fieldOf(scene)
  let tracer = tracers.get(field)
  // `light` is read when a field's first tracer is built; later calls get that tracer whatever
  // they pass.
  if (!tracer) {
    tracer = new Tracer(
      field,
      new LightField(field, new Float32Array(light)),
      layoutOf(scene.body, scene.maker),
    )
    tracers.set(field, tracer)
  }
  return tracer
}

function shared(values: Float32Array): SharedArrayBuffer {
  const buffer = new SharedArrayBuffer(values.byteLength)
  new Float32Array(buffer).set(values)
  return buffer
}

export async function runJob(job: CarJob): Promise<[result: unknown, transfer?: ArrayBuffer[]]> {
  if ('kind' in job) return [await renderPicture(job)]
  if ('area' in job) {
    const gBuffer = traceArea(job, tracerOf(job, job.light))
    return [gBuffer, [gBuffer.samples.buffer, gBuffer.edgePixels.buffer, gBuffer.edgeSamples.buffer]]
  }
  const field = fieldOf(job)
  // A shared buffer can't be transferred, so no transfer list goes with it.
  if ('rays' in job) return [shared(bakeLight(field, job.rays))]
  const rays = traceLightRays(field, job.part, job.parts)
  return [rays, [rays.buffer]]
}
