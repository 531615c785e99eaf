import { parentPort } from 'node:worker_threads'
import type { Body } from '../shop/cars'
import { PLANS } from './bodies'
import { lookThrough, pixelSpread } from './camera'
import { LightField } from './light'
import type { Band, Refined } from './pool'
import { buildScene } from './scene'
import { SAMPLE, Tracer } from './trace'

const tracers = new Map<Body, Tracer>()
function tracerOf(body: Body): Tracer {
  let tracer = tracers.get(body)
  if (!tracer) {
    const field = buildScene(body)
    tracer = new Tracer(field, new LightField(field), PLANS[body])
    tracers.set(body, tracer)
  }
  return tracer
}

function traceBand({ body, eye, camera, width, height, from, to, samples }: Band) {
  const tracer = tracerOf(body)
  const look = lookThrough(camera)
  const spread = pixelSpread(camera, height)
  const target = new Uint16Array(samples)
  for (let y = from; y < to; y++)
    for (let x = 0; x < width; x++) {
      const direction = look((2 * (x + 0.5)) / width - 1, (2 * (y + 0.5)) / height - 1)
      tracer.trace(eye, direction, spread, target, (y * width + x) * SAMPLE)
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
function refineBand({ body, eye, camera, width, height, from, to, samples }: Band): Refined {
  const tracer = tracerOf(body)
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

parentPort?.on('message', ({ id, band }: { id: number; band: Band }) => {
  try {
    const refined = band.isRefining ? refineBand(band) : traceBand(band)
    parentPort!.postMessage({ id, refined }, refined ? [refined.pixels.buffer, refined.fine.buffer] : [])
  } catch (error) {
    parentPort!.postMessage({ id, error: String(error) })
  }
})
