/*
 * Builds the tiles of the home page as SVG, with a photo at the bottom, a dark gradient over it
 * and the texts on top. The photo comes from another drawing through `pictureAt`, and `embed`
 * turns it into a data URL.
 */
import sharp from 'sharp'
import type { Picture } from '../car/renderJobs'
import { defineDrawings, type Draw } from '../drawing'
import type { HomeTile } from '../tile'
import { homeTiles } from '../tiles'

/**
 * Size in the SVG's own units. The output and the embedded photo have twice as many pixels, 528 x
 * 360.
 */
const WIDTH = 264
const HEIGHT = 180

/** Tiles of the home page, including their texts. */
export default defineDrawings([
  {
    pattern: /^appimg\/menu_(\w+)\.svg$/,
    // Checks own properties only, so a name like `constructor` isn't taken for a tile.
    draw: ([, name]) => (Object.hasOwn(homeTiles, name!) ? drawTile(homeTiles[name!]!) : undefined),
  },
])

const drawTile =
  ({ title, subtitle, photo }: HomeTile): Draw =>
  async (_, pictureAt) => {
    const ground = await embed(await pictureAt(photo))
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH * 2}" height="${HEIGHT * 2}" viewBox="0 0 ${WIDTH} ${HEIGHT}">
  <linearGradient id="shade" x2="0" y2="1"><stop offset=".2" stop-color="#0d0d0d" stop-opacity="0"/><stop offset=".62" stop-color="#0d0d0d" stop-opacity=".5"/><stop offset=".95" stop-color="#0d0d0d" stop-opacity=".94"/></linearGradient>
  ${ground}
  <rect width="${WIDTH}" height="${HEIGHT}" fill="url(#shade)"/>
  <g fill="#fff" font-family="'PingFang SC','Noto Sans CJK SC','Noto Sans SC','Microsoft YaHei',sans-serif">
    <text x="16" y="137" font-size="22" font-weight="600">${title}</text>
    <text x="16" y="160" font-size="14.5" fill-opacity=".72">${subtitle}</text>
  </g>
</svg>`
    return { body: Buffer.from(svg), type: 'image/svg+xml' }
  }

/** Embeds the photo in the SVG, because an SVG that is shown as an image can't load other files. */
async function embed(photo: Picture | null): Promise<string> {
  // Without a photo, the tile still shows its gradient and texts.
  if (!photo) return ''
  // Crops the photo to the tile's proportions and brightens it a little, before the gradient
  // darkens its lower part.
  const small = await sharp(photo.body)
    .resize(WIDTH * 2, HEIGHT * 2)
    .modulate({ brightness: 1.12 })
    .jpeg({ quality: 84 })
    .toBuffer()
  return `<image width="${WIDTH}" height="${HEIGHT}" href="data:image/jpeg;base64,${small.toString('base64')}"/>`
}
