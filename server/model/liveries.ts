import sharp from 'sharp'
import type { PixelImage } from './rasterizer'

/**
 * Size of the livery texture in pixels. It covers 6.5 by 4.5 metres, with the nose on the left. The sides of the car
 * are at the two long edges, the roof is in the middle.
 */
const [WIDE, HIGH] = [2080, 1440]
const METRE = 320

/**
 * Draws shapes on both sides of the car. In `path()`, `from` is the distance from the front end of the texture, and
 * `up` the height above the sill, both in metres.
 */
const sides = (shapes: string) =>
  `<g>${shapes}</g><g transform="translate(0 ${HIGH}) scale(1 -1)">${shapes}</g>`
const path = (points: [from: number, up: number][], fill: string, opacity = 1) =>
  `<path fill="${fill}" opacity="${opacity}" d="M${points.map(([x, y]) => `${x * METRE} ${y * METRE}`).join('L')}Z"/>`
/** A stripe along bonnet, roof and boot. */
const band = (middle: number, wide: number, fill: string) =>
  `<rect y="${HIGH / 2 + (middle - wide / 2) * METRE}" width="${WIDE}" height="${wide * METRE}" fill="${fill}"/>`

/** A number on both sides of the car, upright on each. */
const number = (text: string, at: number, up: number, fill: string) => {
  const [x, y] = [at * METRE, up * METRE]
  const style = `font-family="sans-serif" font-weight="bold" font-style="italic" font-size="130" text-anchor="middle" fill="${fill}"`
  return `<text ${style} transform="translate(${x} ${y}) rotate(180)">${text}</text>
    <text ${style} transform="translate(${x} ${HIGH - y})">${text}</text>`
}

const speckles = (fill: string) => {
  let seed = 11
  const random = () => (seed = (seed * 16807) % 2147483647) / 2147483647
  return Array.from({ length: 90 }, () => {
    const [x, y, size] = [0.6 + 4.8 * random() ** 0.7, 0.05 + 0.62 * random() ** 2, 0.05 + 0.16 * random()]
    return path(
      [
        [x, y],
        [x + size * 1.7, y + size * 0.2],
        [x + size * 0.6, y + size * 0.8],
      ],
      fill,
      0.35 + 0.65 * random(),
    )
  }).join('')
}

/** `carColor` is the color of the car on the livery's tile. */
export const LIVERIES = {
  stripes: {
    title: '双条赛道',
    carColor: '2b3a4a',
    draw: () => band(-0.16, 0.18, '#f2f2f0') + band(0.16, 0.18, '#f2f2f0'),
  },
  arrow: {
    title: '疾风',
    carColor: '2b3a4a',
    draw: () =>
      sides(
        path(
          [
            [0.9, 0.34],
            [3.2, 0.12],
            [5.9, 0.3],
            [5.9, 0.42],
            [3.3, 0.22],
            [0.9, 0.38],
          ],
          '#e8492e',
        ) +
          path(
            [
              [1.4, 0.42],
              [3.3, 0.25],
              [5.9, 0.47],
              [5.9, 0.52],
              [3.3, 0.29],
              [1.4, 0.45],
            ],
            '#f4f4f2',
          ),
      ) + number('27', 3.05, 0.36, '#f4f4f2'),
  },
  two_tone: {
    title: '山脊双色',
    carColor: 'a9b4bd',
    draw: () =>
      sides(
        path(
          [
            [0, 0],
            [6.5, 0],
            [6.5, 0.5],
            [4.6, 0.4],
            [2.1, 0.22],
            [0, 0.3],
          ],
          '#16181b',
        ),
      ) + band(0, 0.09, '#16181b'),
  },
  splinter: {
    title: '碎影',
    carColor: '2b3a4a',
    draw: () => sides(speckles('#c9f23b')) + band(0.33, 0.05, '#c9f23b'),
  },
} as const
export type LiveryName = keyof typeof LIVERIES

const picture = (name: LiveryName) =>
  sharp(
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDE}" height="${HIGH}">${LIVERIES[name].draw()}</svg>`,
    ),
  )
export const liveryPicture = (name: LiveryName) => picture(name).png().toBuffer()
export async function liveryPixels(name: LiveryName): Promise<PixelImage> {
  const { data, info } = await picture(name).ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  return { data, width: info.width, height: info.height }
}

/** Stickers, drawn in a square of 200 by 200. */
export const DECALS = {
  peaks: {
    title: '群山',
    draw: '<path fill="#f4f4f2" d="M8 160 70 52 100 104 122 70 192 160Z"/><path fill="#2c6e63" d="M70 52 88 83 76 92 66 82 54 96 48 90ZM122 70 138 91 126 98 118 90 108 92Z"/>',
  },
  bolt: {
    title: '闪电',
    draw: '<path fill="#f7c531" stroke="#16181b" stroke-width="6" d="M118 8 42 112H92L74 192 160 78H106Z"/>',
  },
  waves: {
    title: '海浪',
    draw: '<g fill="none" stroke="#3fa7d6" stroke-width="14" stroke-linecap="round"><path d="M16 70Q44 40 72 70T128 70T184 70"/><path d="M16 105Q44 75 72 105T128 105T184 105"/><path d="M16 140Q44 110 72 140T128 140T184 140"/></g>',
  },
  target: {
    title: '号码圈',
    draw: '<circle cx="100" cy="100" r="88" fill="#f4f4f2" stroke="#16181b" stroke-width="6"/><text x="100" y="140" font-size="112" font-family="sans-serif" font-weight="bold" text-anchor="middle" fill="#16181b">08</text>',
  },
  flower: {
    title: '玉兰',
    draw: `<g fill="#f7e9ee" stroke="#b4577a" stroke-width="4">${[0, 60, 120, 180, 240, 300].map((turn) => `<path transform="rotate(${turn} 100 100)" d="M100 100C70 70 76 26 100 12C124 26 130 70 100 100Z"/>`).join('')}</g><circle cx="100" cy="100" r="13" fill="#e0b83c"/>`,
  },
} as const
export type DecalName = keyof typeof DECALS
export const decalPicture = (name: DecalName) =>
  sharp(
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512" viewBox="0 0 200 200">${DECALS[name].draw}</svg>`,
    ),
  )
    .png()
    .toBuffer()
