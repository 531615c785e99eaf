import { planOf } from './bodies'
import { gather, LightField, survey } from './light'
import type { Field } from './field'
import type { Order, Place } from './pool'
import { print } from './prints'
import { scan } from './scan'
import { buildScene } from './scene'
import { Tracer } from './trace'

const fields = new Map<string, Field>()
function fieldOf(place: Place): Field {
  const name = [place.body, place.maker, place.scenery].join()
  let field = fields.get(name)
  if (!field) fields.set(name, (field = buildScene(place)))
  return field
}
const tracers = new Map<Field, Tracer>()
function tracerOf(place: Place, light: SharedArrayBuffer): Tracer {
  const field = fieldOf(place)
  let tracer = tracers.get(field)
  if (!tracer) {
    tracer = new Tracer(
      field,
      new LightField(field, new Float32Array(light)),
      planOf(place.body, place.maker),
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

export async function answer(order: Order): Promise<[result: unknown, transfer?: ArrayBuffer[]]> {
  if ('print' in order) return [await print(order)]
  if ('area' in order) {
    const shot = scan(order, tracerOf(order, order.light))
    return [shot, [shot.samples.buffer, shot.pixels.buffer, shot.fine.buffer]]
  }
  const field = fieldOf(order)
  if ('rays' in order) return [shared(gather(field, order.rays))]
  const rays = survey(field, order.part, order.parts)
  return [rays, [rays.buffer]]
}
