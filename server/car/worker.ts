import { setPriority } from 'node:os'
import { parentPort } from 'node:worker_threads'
import type { Body } from '../shop/cars'
import { PLANS } from './bodies'
import { LightField } from './light'
import type { Field } from './field'
import type { Order } from './pool'
import { scan } from './scan'
import { buildScene } from './scene'
import { Tracer } from './trace'

// On Linux a thread has a priority of its own: whoever works on this machine goes first.
if (process.platform === 'linux') setPriority(5)

const fields = new Map<Body, Field>()
function fieldOf(body: Body): Field {
  let field = fields.get(body)
  if (!field) fields.set(body, (field = buildScene(body)))
  return field
}
const tracers = new Map<Body, Tracer>()
function tracerOf(body: Body, light: SharedArrayBuffer): Tracer {
  let tracer = tracers.get(body)
  if (!tracer) {
    const field = fieldOf(body)
    tracer = new Tracer(field, new LightField(field, new Float32Array(light)), PLANS[body])
    tracers.set(body, tracer)
  }
  return tracer
}

function gatherLight(body: Body): SharedArrayBuffer {
  const { values } = new LightField(fieldOf(body))
  const shared = new SharedArrayBuffer(values.byteLength)
  new Float32Array(shared).set(values)
  return shared
}

parentPort?.on('message', (order: Order) => {
  try {
    if ('area' in order) {
      const result = scan(order, tracerOf(order.body, order.light))
      const { samples, pixels, fine } = result
      parentPort!.postMessage({ result }, [samples.buffer, pixels.buffer, fine.buffer])
    } else parentPort!.postMessage({ result: gatherLight(order.body) })
  } catch (error) {
    parentPort!.postMessage({ error: String(error) })
  }
})
