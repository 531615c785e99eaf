import { parentPort } from 'node:worker_threads'
import type { Body } from '../shop/cars'
import { PLANS } from './bodies'
import { lookThrough, pixelSpread } from './camera'
import { LightField } from './light'
import type { Field } from './field'
import type { Band, LightOrder, Order, Refined } from './pool'
import { buildScene } from './scene'
import { SAMPLE, Tracer } from './trace'

const fields = new Map<Body, Field>()
function fieldOf(body: Body): Field {
  let field = fields.get(body)
  if (!field) fields.set(body, (field = buildScene(body)))
  return field
}
const tracers = new Map<Body, Tracer>()
function tracerOf({ body, light }: Band): Tracer {
  let tracer = tracers.get(body)
  if (!tracer) {
    const field = fieldOf(body)
    tracer = new Tracer(field, new LightField(field, new Float32Array(light)), PLANS[body])
    tracers.set(body, tracer)
  }
  return tracer
}

function gatherLight({ body }: LightOrder): SharedArrayBuffer {
  const { values } = new LightField(fieldOf(body))
  const shared = new SharedArrayBuffer(values.byteLength)
  new Float32Array(shared).set(values)
  return shared
}

/** Rays of 8 x 8 pixels fly as one until they come near something. */
const BUNDLE = 8

function traceBand(band: Band) {
  const { eye, camera, width, height, from, to, samples } = band
  const tracer = tracerOf(band)
  const look = lookThrough(camera)
  const spread = pixelSpread(camera, height)
  const target = new Uint16Array(samples)
  for (let top = from; top < to; top += BUNDLE)
    for (let left = 0; left < width; left += BUNDLE) {
      const middle = look((2 * (left + BUNDLE / 2)) / width - 1, (2 * (top + BUNDLE / 2)) / height - 1)
      const start = tracer.reach(eye, middle, spread * BUNDLE * 0.75)
      for (let y = top; y < Math.min(to, top + BUNDLE); y++)
        for (let x = left; x < Math.min(width, left + BUNDLE); x++) {
          const direction = look((2 * (x + 0.5)) / width - 1, (2 * (y + 0.5)) / height - 1)
          tracer.trace(eye, direction, spread, target, (y * width + x) * SAMPLE, start)
        }
    }
}

/** Four places within a pixel, none above or beside another. */
const WITHIN = [
  [-0.375, -0.125],
  [0.125, -0.375],
  [0.375, 0.125],
  [-0.125, 0.375],
] as const

/** Looks closer wherever neighbours differ, so that outlines come out smooth. */
function refineBand(band: Band): Refined {
  const { eye, camera, width, height, from, to, samples } = band
  const tracer = tracerOf(band)
  const look = lookThrough(camera)
  const spread = pixelSpread(camera, height)
  const all = new Uint16Array(samples)
  const differ = (a: number, b: number) => {
    if ((all[a]! ^ all[b]!) & 511) return true
    for (const channel of [1, 2]) {
      const [p, q] = [all[a + channel]!, all[b + channel]!]
      if (Math.abs(p - q) > 260 + 0.14 * (p + q)) return true
    }
    return false
  }
  const pixels: number[] = []
  for (let y = from; y < to; y++)
    for (let x = 0; x < width; x++) {
      const at = (y * width + x) * SAMPLE
      if (
        (x > 0 && differ(at, at - SAMPLE)) ||
        (x < width - 1 && differ(at, at + SAMPLE)) ||
        (y > 0 && differ(at, at - width * SAMPLE)) ||
        (y < height - 1 && differ(at, at + width * SAMPLE))
      )
        pixels.push(y * width + x)
    }
  const fine = new Uint16Array(pixels.length * WITHIN.length * SAMPLE)
  pixels.forEach((pixel, i) => {
    const [x, y] = [pixel % width, Math.floor(pixel / width)]
    WITHIN.forEach(([dx, dy], s) => {
      const direction = look((2 * (x + 0.5 + dx)) / width - 1, (2 * (y + 0.5 + dy)) / height - 1)
      tracer.trace(eye, direction, spread / 2, fine, (i * WITHIN.length + s) * SAMPLE)
    })
  })
  return { pixels: Uint32Array.from(pixels), fine }
}

parentPort?.on('message', (order: Order) => {
  try {
    if (!('isRefining' in order)) parentPort!.postMessage({ result: gatherLight(order) })
    else if (order.isRefining) {
      const result = refineBand(order)
      parentPort!.postMessage({ result }, [result.pixels.buffer, result.fine.buffer])
    } else parentPort!.postMessage({ result: traceBand(order) })
  } catch (error) {
    parentPort!.postMessage({ error: String(error) })
  }
})
