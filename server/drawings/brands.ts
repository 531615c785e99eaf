import sharp from 'sharp'
import { defineDrawings } from '../drawing'
import { BRANDS } from '../shop/cars'

/** Badges of the invented makers: a few strokes in a ring, brushed metal. */
const STROKES = [
  'M-30 14 0-26 30 14M-14 16 0-4 14 16',
  'M-34 0H-8M8 0H34M0-34V-8M0 8V34',
  'M-30-16Q0 34 30-16M-16-18Q0 10 16-18',
  'M-26-20V20M0-30V30M26-20V20',
  'M-30 18 10-26M-10 26 30-18',
  'M-32 0 0-20 32 0 0 20Z',
  'M-32 14-12-14 4 8 14-6 32 14',
  'M-30-10H30M-22 8H22M-12 24H12',
  'M0-32V32M-28-14 0 4 28-14',
  'M-28 0A28 28 0 0 1 28 0M-16 4A16 16 0 0 1 16 4',
]
async function badge(index: number) {
  const strokes = STROKES[index % STROKES.length]!
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200" viewBox="-60 -60 120 120">
    <defs><linearGradient id="m" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#f4f5f6"/>
    <stop offset=".5" stop-color="#a9adb2"/><stop offset="1" stop-color="#dcdee0"/></linearGradient></defs>
    <g fill="none" stroke="url(#m)" stroke-linecap="round" stroke-linejoin="round">
    <ellipse rx="54" ry="44" stroke-width="4"/><path d="${strokes}" stroke-width="7"/><path d="M-50 0H-49.900" stroke-width=".1"/></g></svg>`
  return { body: await sharp(Buffer.from(svg)).png().toBuffer(), type: 'image/png' }
}

export default defineDrawings([
  {
    pattern: /^uploads\/images\/cover\/brand\/(\w+)\.png$/,
    draw([, named]) {
      const index = BRANDS.findIndex((brand) => brand.named === named)
      return index < 0 ? undefined : () => badge(index)
    },
  },
])
