/** Traced shots in the memory that all threads share, put together from parts, and as files. */
import { promisify } from 'node:util'
import { deflate, inflate } from 'node:zlib'
import type { Area, Shot } from './scan'
import { SAMPLE } from './trace'

const squeeze = promisify(deflate)
const unsqueeze = promisify(inflate)

/** An empty shot with place for some outlines. Threads that paint from it read it in place. */
function blank(width: number, height: number, outlines: number): Shot {
  const shared = {
    width,
    height,
    samples: new Uint16Array(new SharedArrayBuffer(width * height * SAMPLE * 2)),
    pixels: new Uint32Array(new SharedArrayBuffer(outlines * 4)),
    fine: new Uint16Array(new SharedArrayBuffer(outlines * 4 * SAMPLE * 2)),
  }
  return shared as unknown as Shot
}

export interface ShotPart {
  area: Area
  shot: Shot
}
/** One shot of parts that lie below and beside each other. */
export function joined(parts: ShotPart[], { x, y, width, height }: Area): Shot {
  const whole = blank(
    width,
    height,
    parts.reduce((sum, { shot }) => sum + shot.pixels.length, 0),
  )
  /** Outlines are listed in reading order: each part's next one. */
  const next = parts.map(() => 0)
  let outlines = 0
  for (let row = 0; row < height; row++)
    parts.forEach(({ area, shot }, i) => {
      // The row counted from the part's own top; a part that this row doesn't cross adds nothing.
      const own = y + row - area.y
      if (own < 0 || own >= area.height) return
      const start = own * area.width
      const end = start + area.width
      // With the whole 128 wide at 0, 0 and a part 64 wide at x 64, y 0, row 2 has start 128 and
      // to 320, so the part's pixel 130 becomes 322.
      const to = row * width + area.x - x
      whole.samples.set(shot.samples.subarray(start * SAMPLE, end * SAMPLE), to * SAMPLE)
      const first = next[i]!
      let last = first
      // Past the last outline the comparison with undefined is false, which ends the loop.
      while (shot.pixels[last]! < end)
        whole.pixels[outlines + last - first] = to + shot.pixels[last++]! - start
      whole.fine.set(shot.fine.subarray(first * 4 * SAMPLE, last * 4 * SAMPLE), outlines * 4 * SAMPLE)
      next[i] = last
      outlines += last - first
    })
  return whole
}

/** Neighbours are alike: stored as differences, number by number, a shot shrinks to a fraction. */
function differences(values: Uint16Array): Uint16Array {
  const count = values.length / SAMPLE
  const result = new Uint16Array(values.length)
  for (let channel = 0; channel < SAMPLE; channel++)
    for (let i = 0, before = 0; i < count; i++) {
      const value = values[i * SAMPLE + channel]!
      // The array keeps 16 bits, so a fall wraps: 5 after 7 is stored as 65534. Each channel fills
      // a run of its own, so that like numbers stay together.
      result[channel * count + i] = value - before
      before = value
    }
  return result
}
function addUp(differences: Uint16Array, to: Uint16Array) {
  const count = to.length / SAMPLE
  for (let channel = 0; channel < SAMPLE; channel++)
    for (let i = 0, value = 0; i < count; i++) {
      // Undoes the wrap: 7 + 65534 = 65541, of which the low 16 bits are 5.
      value = (value + differences[channel * count + i]!) & 65535
      to[i * SAMPLE + channel] = value
    }
}
const bytes = (values: Uint16Array | Uint32Array) =>
  Buffer.from(values.buffer, values.byteOffset, values.byteLength)

export async function pack({ samples, pixels, fine }: Shot): Promise<Buffer> {
  const whole = Buffer.concat([bytes(pixels), bytes(differences(samples)), bytes(differences(fine))])
  const head = Buffer.alloc(4)
  // The count stays outside the compressed data, as unpack derives all boundaries from it. Width
  // and height aren't stored: the caller must know them.
  head.writeUInt32LE(pixels.length)
  return Buffer.concat([head, await squeeze(whole, { level: 1 })])
}

export async function unpack(stored: Buffer, width: number, height: number): Promise<Shot> {
  const count = stored.readUInt32LE()
  const whole = await unsqueeze(stored.subarray(4))
  const start = count * 4
  const middle = start + width * height * SAMPLE * 2
  // Another size than the caller expects ends here as well. ShotStore then traces the shot anew.
  if (whole.length !== middle + count * 4 * SAMPLE * 2) throw new Error('Cut short')
  // Copies into a buffer that starts at 0, since a Uint32Array can't begin at an offset that isn't
  // a multiple of 4.
  const part = (from: number, to: number) => new Uint8Array(whole.subarray(from, to)).buffer
  const shot = blank(width, height, count)
  shot.pixels.set(new Uint32Array(part(0, start)))
  addUp(new Uint16Array(part(start, middle)), shot.samples)
  addUp(new Uint16Array(part(middle, whole.length)), shot.fine)
  return shot
}
