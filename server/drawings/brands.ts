/*
 * Draws the badge of a brand as a PNG with a transparent background. The lines of its logo become
 * one SVG path, which is stroked together with the ring and then rasterized.
 */
import sharp from 'sharp'
import { defineDrawings } from '../drawing'
import { MARKS, RING } from '../model/badges'

/** A maker's badge of brushed metal: the logo in a ring. */
async function badge(named: string) {
  // Points turn into text with a comma, so a line of [0, 1] and [2, 3] becomes M0,1L2,3.
  const strokes = MARKS[named]!.map((line) => `M${line.join('L')}`).join('')
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200" viewBox="-60 -60 120 120">
    <defs><linearGradient id="m" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#f4f5f6"/>
    <stop offset=".5" stop-color="#a9adb2"/><stop offset="1" stop-color="#dcdee0"/></linearGradient></defs>
    <g fill="none" stroke="url(#m)" stroke-linecap="round" stroke-linejoin="round">
    <ellipse rx="${RING.wide}" ry="${RING.high}" stroke-width="4"/><path d="${strokes}" stroke-width="7"/><path d="M-50 0H-49.900" stroke-width=".1"/></g></svg>`
  return { body: await sharp(Buffer.from(svg)).png().toBuffer(), type: 'image/png' }
}

export default defineDrawings([
  {
    pattern: /^uploads\/images\/cover\/brand\/(\w+)\.png$/,
    // Only own keys count, otherwise a name such as constructor would find an inherited property.
    draw: ([, named]) => (Object.hasOwn(MARKS, named!) ? () => badge(named!) : undefined),
  },
])
