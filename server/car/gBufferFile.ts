/** Joins G-buffers from parts, in memory that all threads share, and converts them from and to files. */
import { promisify } from 'node:util'
import { deflate, inflate } from 'node:zlib'
import type { Area, GBuffer } from './traceArea'
import { VALUES_PER_SAMPLE } from './trace'

const compress = promisify(deflate)
const decompress = promisify(inflate)

/** Creates an empty G-buffer in shared memory. Worker threads read it without copying it. */
function createGBuffer(width: number, height: number, edgeCount: number): GBuffer {
  const shared = {
    width,
    height,
    samples: new Uint16Array(new SharedArrayBuffer(width * height * VALUES_PER_SAMPLE * 2)),
    edgePixels: new Uint32Array(new SharedArrayBuffer(edgeCount * 4)),
    edgeSamples: new Uint16Array(new SharedArrayBuffer(edgeCount * 4 * VALUES_PER_SAMPLE * 2)),
  }
  return shared as unknown as GBuffer
}

export interface GBufferPart {
  area: Area
  gBuffer: GBuffer
}
/** Joins parts of a picture to one G-buffer. */
export function joinParts(parts: GBufferPart[], { x, y, width, height }: Area): GBuffer {
  const whole = createGBuffer(
    width,
    height,
    parts.reduce((sum, { gBuffer }) => sum + gBuffer.edgePixels.length, 0),
  )
  /** The next edge pixel of each part. Edge pixels of the result must be in ascending order. */
  const next = parts.map(() => 0)
  let edgeCount = 0
  for (let row = 0; row < height; row++)
    parts.forEach(({ area, gBuffer }, i) => {
      const partRow = y + row - area.y
      if (partRow < 0 || partRow >= area.height) return
      const start = partRow * area.width
      const end = start + area.width
      const to = row * width + area.x - x
      whole.samples.set(
        gBuffer.samples.subarray(start * VALUES_PER_SAMPLE, end * VALUES_PER_SAMPLE),
        to * VALUES_PER_SAMPLE,
      )
      const first = next[i]!
      let last = first
      while (gBuffer.edgePixels[last]! < end)
        whole.edgePixels[edgeCount + last - first] = to + gBuffer.edgePixels[last++]! - start
      whole.edgeSamples.set(
        gBuffer.edgeSamples.subarray(first * 4 * VALUES_PER_SAMPLE, last * 4 * VALUES_PER_SAMPLE),
        edgeCount * 4 * VALUES_PER_SAMPLE,
      )
      next[i] = last
      edgeCount += last - first
    })
  return whole
}

/** Differences between neighbouring values, channel by channel. They compress much better than the values. */
function differences(values: Uint16Array): Uint16Array {
  const count = values.length / VALUES_PER_SAMPLE
  const result = new Uint16Array(values.length)
  for (let channel = 0; channel < VALUES_PER_SAMPLE; channel++)
    for (let i = 0, before = 0; i < count; i++) {
      const value = values[i * VALUES_PER_SAMPLE + channel]!
      result[channel * count + i] = value - before
      before = value
    }
  return result
}
function undoDifferences(differences: Uint16Array, to: Uint16Array) {
  const count = to.length / VALUES_PER_SAMPLE
  for (let channel = 0; channel < VALUES_PER_SAMPLE; channel++)
    for (let i = 0, value = 0; i < count; i++) {
      value = (value + differences[channel * count + i]!) & 65535
      to[i * VALUES_PER_SAMPLE + channel] = value
    }
}
const bytes = (values: Uint16Array | Uint32Array) =>
  Buffer.from(values.buffer, values.byteOffset, values.byteLength)

export async function pack({ samples, edgePixels, edgeSamples }: GBuffer): Promise<Buffer> {
  const whole = Buffer.concat([
    bytes(edgePixels),
    bytes(differences(samples)),
    bytes(differences(edgeSamples)),
  ])
  const head = Buffer.alloc(4)
  head.writeUInt32LE(edgePixels.length)
  return Buffer.concat([head, await compress(whole, { level: 1 })])
}

export async function unpack(stored: Buffer, width: number, height: number): Promise<GBuffer> {
  const count = stored.readUInt32LE()
  const whole = await decompress(stored.subarray(4))
  const start = count * 4
  const middle = start + width * height * VALUES_PER_SAMPLE * 2
  if (whole.length !== middle + count * 4 * VALUES_PER_SAMPLE * 2) throw new Error('Incomplete G-buffer file')
  const part = (from: number, to: number) => new Uint8Array(whole.subarray(from, to)).buffer
  const gBuffer = createGBuffer(width, height, count)
  gBuffer.edgePixels.set(new Uint32Array(part(0, start)))
  undoDifferences(new Uint16Array(part(start, middle)), gBuffer.samples)
  undoDifferences(new Uint16Array(part(middle, whole.length)), gBuffer.edgeSamples)
  return gBuffer
}
