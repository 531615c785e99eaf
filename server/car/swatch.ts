/*
 * Pictures one material without tracing a scene. Each pixel gets a hand-made sample in the layout
 * that `Tracer` writes, with invented light and gloss, and `shadeSample` shades it with a palette
 * in which the cover is set for one part. The `sample` and `light` buffers are reused, so a pixel
 * must be finished before the next begins.
 */
import sharp from 'sharp'
import { CARS } from '../shop/cars'
import { type PartMaterial, materialOf } from '../shop/parts'
import { shadeSample, palette, toScreen } from './materials'
import { clamp, smoothstep } from './shapes'
import type { Picture } from './renderJobs'
import { LIGHT_UNIT, VALUES_PER_SAMPLE } from './trace'
import { surfaceId } from './surfaceIds'

/** Draws a softly padded sample of a material. */
export async function renderSwatch(cover: PartMaterial, side = 240): Promise<Picture> {
  const subPart = materialOf(cover.material)?.finish === 'loop' ? 'jd_mc' : 'zd_qz'
  const number = surfaceId(subPart)
  const colors = palette(CARS[0]!.originalColors, { [subPart]: cover })
  const sample = new Uint16Array(VALUES_PER_SAMPLE)
  const light = new Float32Array(3)
  const rgb = Buffer.alloc(side * side * 3)
  for (let y = 0; y < side; y++)
    for (let x = 0; x < side; x++) {
      const [a, b] = [(2 * x) / side - 1, (2 * y) / side - 1]
      const rim = 1 - smoothstep(0.82, 1.02, Math.max(Math.abs(a), Math.abs(b)))
      const highlight = Math.exp(-Math.pow((a + b * 0.6 + 0.35) / 0.34, 2))
      // Bit 9 starts the fineness field, so this is fineness 1 without thread or seams.
      sample[0] = number | (1 << 9)
      sample[1] = (0.3 - 0.07 * (a + b) + 0.1 * highlight) * (0.55 + 0.45 * rim) * (1 / LIGHT_UNIT)
      sample[2] = clamp(0.035 * highlight * rim, 0, 1) / LIGHT_UNIT
      // The width spans 300 units of 0.25 mm, or 75 mm of material, whatever `side` is.
      sample[3] = (x * 300) / side
      sample[4] = (y * 300) / side
      shadeSample(sample, 0, colors, light)
      for (let c = 0; c < 3; c++) rgb[(y * side + x) * 3 + c] = toScreen(light[c]!)
    }
  const body = await sharp(rgb, { raw: { width: side, height: side, channels: 3 } })
    .jpeg({ quality: 90 })
    .toBuffer()
  return { body, type: 'image/jpeg' }
}
