/*
 * Draws the menu icons and the plate badge of the exterior editor as PNGs. Both rows of the list
 * build SVG text and hand it to one helper, which completes and rasterizes it.
 */
import sharp from 'sharp'
import { defineDrawings } from '../drawing'

/** Icons of the exterior editor's menus, drawn in a square of 24 by 24. */
const ICONS: Record<string, string> = {
  film: '<path d="M4 15c2-6 6-9 11-9 3 0 5 2 5 5 0 5-6 8-12 8-3 0-5-2-4-4Z"/><path d="M9 15c1-3 4-5 7-5"/>',
  wheel:
    '<circle cx="12" cy="12" r="9"/><circle cx="12" cy="12" r="2"/><path d="M12 10V3M14 11.500 20.600 9.300M13.200 13.600 17.300 19.300M10.800 13.600 6.700 19.300M10 11.500 3.400 9.300"/>',
  kit: '<path d="M3 13h18l-1 5H4Z"/><path d="M5 13 7 8h10l2 5M7 16h2M15 16h2"/>',
  livery: '<path d="M3 15V11l4-1 3-4h6l3 4 2 1v4Z"/><path d="M6 15 14 6M11 15l7-8"/>',
  decal:
    '<path d="M12 3l2.600 5.600 6.100.7-4.500 4.200 1.200 6L12 16.500 6.600 19.500l1.200-6L3.300 9.300l6.100-.7Z"/>',
}
/**
 * The argument begins inside the opening svg tag: first its attributes, then the closing bracket
 * and the content. The helper adds only the start and the end tag.
 */
const png = async (svg: string) => ({
  body: await sharp(Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" ${svg}</svg>`))
    .png()
    .toBuffer(),
  type: 'image/png',
})

export default defineDrawings([
  {
    pattern: /^uploads\/images\/menu\/(\w+)\.png$/,
    // The 24 units of the view box fill 96 pixels, so a stroke of 1.7 becomes 6.8 pixels wide.
    draw: ([, name]) =>
      name! in ICONS
        ? () =>
            png(
              `width="96" height="96" viewBox="0 0 24 24" fill="none" stroke="#e4e4e4" stroke-width="1.700" stroke-linecap="round" stroke-linejoin="round">${ICONS[name!]}`,
            )
        : undefined,
  },
  {
    pattern: /^uploads\/images\/badge\/plate\.png$/,
    // The text is anchored by its middle at 440, half the width.
    draw: () => () =>
      png(
        `width="880" height="280"><rect width="880" height="280" fill="#11161c"/><text x="440" y="192" text-anchor="middle" font-family="sans-serif" font-weight="bold" letter-spacing="34" font-size="150" fill="#f2f3f1">沐岚车改</text>`,
      ),
  },
])
