import sharp from 'sharp'
import type { Picture } from '../car/prints'
import { defineDrawings, type Draw } from '../drawing'
import type { HomeTile } from '../tile'
import { tiles } from '../tiles'

const WIDTH = 264
const HEIGHT = 180

const roof = 'M8 92C28 80 52 77 78 72C104 48 128 38 160 38C190 38 212 52 230 68C246 70 256 76 260 90'
/** A car seen from the side, by the light on its roof and shoulder. */
const lightLine = `
  <radialGradient id="paint" cx=".62" cy=".42" r=".6"><stop stop-color="#7d2530"/><stop offset="1" stop-color="#121315"/></radialGradient>
  <linearGradient id="edge"><stop stop-color="#fff" stop-opacity="0"/><stop offset=".5" stop-color="#fff"/><stop offset="1" stop-color="#fff" stop-opacity=".1"/></linearGradient>
  <filter id="glow" x="-20%" y="-60%" width="140%" height="220%"><feGaussianBlur stdDeviation="4"/></filter>
  <rect width="${WIDTH}" height="${HEIGHT}" fill="url(#paint)"/>
  <g fill="none" stroke="url(#edge)" stroke-linecap="round">
    <path d="${roof}" stroke-width="5" filter="url(#glow)"/>
    <path d="${roof}" stroke-width="1.6"/>
    <path d="M24 94C80 82 180 80 254 84" stroke-width="1" stroke-opacity=".55"/>
    <path d="M92 72C112 54 134 46 160 46C182 46 200 55 214 69Z" stroke-width=".8" stroke-opacity=".4"/>
  </g>`

/** Tiles of the home, lettering included. */
export default defineDrawings([
  {
    pattern: /^appimg\/menu_(\w+)\.svg$/,
    draw: ([, name]) => (Object.hasOwn(tiles, name!) ? drawTile(tiles[name!]!) : undefined),
  },
])

const drawTile =
  ({ title, line, photo }: HomeTile): Draw =>
  async (_, pictureAt) => {
    const ground = photo ? await embed(await pictureAt(photo)) : lightLine
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH * 2}" height="${HEIGHT * 2}" viewBox="0 0 ${WIDTH} ${HEIGHT}">
  <linearGradient id="shade" x2="0" y2="1"><stop offset=".2" stop-color="#0d0d0d" stop-opacity="0"/><stop offset=".62" stop-color="#0d0d0d" stop-opacity=".5"/><stop offset=".95" stop-color="#0d0d0d" stop-opacity=".94"/></linearGradient>
  ${ground}
  <rect width="${WIDTH}" height="${HEIGHT}" fill="url(#shade)"/>
  <g fill="#fff" font-family="'PingFang SC','Noto Sans CJK SC','Noto Sans SC','Microsoft YaHei',sans-serif">
    <text x="16" y="137" font-size="22" font-weight="600">${title}</text>
    <text x="16" y="160" font-size="14.5" fill-opacity=".72">${line}</text>
  </g>
</svg>`
    return { body: Buffer.from(svg), type: 'image/svg+xml' }
  }

/** A picture that is shown as an image can't fetch others, so it carries its photograph along. */
async function embed(photo: Picture | null): Promise<string> {
  if (!photo) return ''
  const small = await sharp(photo.body)
    .resize(WIDTH * 2, HEIGHT * 2)
    .modulate({ brightness: 1.12 })
    .jpeg({ quality: 84 })
    .toBuffer()
  return `<image width="${WIDTH}" height="${HEIGHT}" href="data:image/jpeg;base64,${small.toString('base64')}"/>`
}
