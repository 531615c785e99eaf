import sharp from 'sharp'
import { schemePhoto } from '../car/angles'
import type { Picture } from '../car/renderJobs'
import { floorJob } from '../car/photoJobs'
import { defineDrawings, type Draw } from '../drawing'
import { carOf } from '../shop/cars'
import { MAT_PRODUCTS, matPictures } from '../shop/mats'
import { findScheme } from '../shop/plans'

async function pngFromSvg(svg: string): Promise<Picture> {
  return { body: await sharp(Buffer.from(svg)).png().toBuffer(), type: 'image/png' }
}

/** The icon of customer service: a headset. */
const serviceIcon = () =>
  pngFromSvg(`<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200" viewBox="0 0 100 100">
    <circle cx="50" cy="50" r="48" fill="#a3c95a"/>
    <g fill="none" stroke="#14180c" stroke-width="5" stroke-linecap="round" stroke-linejoin="round">
    <path d="M27 56V48a23 23 0 0 1 46 0v8"/><path d="M72 66c-2 8-9 10-17 10"/></g>
    <rect x="21" y="50" width="12" height="19" rx="5" fill="#14180c"/><rect x="67" y="50" width="12" height="19" rx="5" fill="#14180c"/>
    <circle cx="51" cy="76" r="4.500" fill="#14180c"/></svg>`)

/** The logo on the shop's own lists, which are white: hills above water. */
const sheetMark = () =>
  pngFromSvg(`<svg xmlns="http://www.w3.org/2000/svg" width="480" height="320" viewBox="0 0 120 80">
    <g fill="none" stroke-width="5" stroke-linecap="round" stroke-linejoin="round">
    <path d="M14 48 44 16 62 36 76 24 106 48" stroke="#1d1e20"/>
    <path d="M26 60q8.500-6 17 0t17 0 17 0 17 0" stroke="#7fa33c"/><path d="M42 71q9-5 18 0t18 0" stroke="#a3c95a"/></g></svg>`)

const blank = async (): Promise<Picture> => ({
  body: await sharp({ create: { width: 256, height: 256, channels: 3, background: '#17181a' } })
    .jpeg()
    .toBuffer(),
  type: 'image/jpeg',
})

/** Draws the floor with the mats of a scheme, as in the editors. */
function floor(scheme: number): Draw {
  const { car, look } = findScheme(scheme)!
  const { body, originalColors } = carOf(car.id)!
  return (renderer) => renderer.render(floorJob(renderer, body, 'mats'), { originalColors }, look)
}

/** Fixed pictures of the app. Most of them show one of the sample cars. */
const pictures = new Map<string | undefined, Draw | undefined>([
  ['indexBanner.jpg', schemePhoto(1010101, 'cockpit', [1600, 1000])],
  ['testDeduza.jpg', schemePhoto(1210101, 'seats', [1600, 640])],
  ['shuolingLoadimg.jpg', schemePhoto(1110101, 'rear', [1600, 1000])],
  ['v2pb_360jd.jpg', schemePhoto(1010501, 'floor', [800, 500])],
  ['v2pb_pmjd.jpg', schemePhoto(1020502, 'floor', [800, 500])],
  ['v2pb_wxd.jpg', schemePhoto(1210501, 'boot', [800, 500])],
  // The first pictures of the layered viewer: mats, and the seats above them.
  ['foot_bottom_img.jpg', floor(1010501)],
  ['foot_front_seat.png', (_, pictureAt) => pictureAt(matPictures.seats(MAT_PRODUCTS[0]!, 0))],
  ['artificial_icon.png', serviceIcon],
  ['shlg_logo.png', sheetMark],
])

export default defineDrawings([
  { pattern: /^appimg\/(\w+\.(?:jpg|png))$/, draw: ([, file]) => pictures.get(file) },
  { pattern: /^appimg\/vr\/vr_null_bg\/cube_[0-5]\.jpg$/, draw: () => blank },
])
