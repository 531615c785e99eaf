import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { expect, LOADING_MS } from './app'

type IsOne = (red: number, green: number, blue: number) => boolean

/** Tells whether a pixel shows this color, as it appears with the lighting of the sample shop's pictures. */
const colors = {
  terracotta: (red, green, blue) => red > green * 1.5 && red > blue * 1.5,
  wine: (red, green, blue) => red > green * 1.9 && red > blue * 1.5,
  brown: (red, green, blue) => red > green * 1.25 && red > blue * 1.8,
  tan: (red, green, blue) => green > 100 && red > blue * 1.3 && red < green * 1.3,
  midnightBlue: (red, _, blue) => blue > red * 1.4,
} satisfies Record<string, IsOne>
export type ColorName = keyof typeof colors

/** Expects this color to be visible in the area between an editor's panels. */
export const expectColor = (page: Page, color: ColorName) =>
  expect
    .poll(
      async () => {
        const clip = { x: 330, y: 70, width: 780, height: 630 }
        const shot = await page.screenshot({ clip, timeout: LOADING_MS })
        const dots = await sharp(shot).resize(78, 63, { kernel: 'nearest' }).removeAlpha().raw().toBuffer()
        let count = 0
        for (let at = 0; at < dots.length; at += 3)
          if (colors[color](dots[at]!, dots[at + 1]!, dots[at + 2]!)) count++
        return count / (dots.length / 3)
      },
      { timeout: LOADING_MS, message: `fraction of ${color} pixels` },
    )
    .toBeGreaterThan(0.04)
