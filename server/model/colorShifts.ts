/*
 * Provides the film effects of color-shifting paints and computes their look for one viewing
 * angle. `filmEffectOf` merges a base color with its entry in the table and lets the shop's
 * `paintOf` derive the effect. `applyFilmEffect` then changes a color in place, either by adding a
 * second color or by blending towards a rainbow.
 */
import type { FilmEffect } from '../../src/engine/model/types'
import { paintOf } from '../../src/features/exterior/products'
import type { ColorCard } from '../../src/features/exterior/types'
import { clamp } from './math'

type ColorShift = Partial<ColorCard>
const shiftTo = (color_hex2: string): ColorShift => ({
  color_hex2,
  deputy_color_ratio: 1.6,
  rim_bias: 0.35,
  rim_distance: 0.45,
  rim_opacity: 0.2,
})
const laser: ColorShift = { is_laser: 1, laser_ratio: 2.2, deputy_color_ratio: 1, rim_bias: 0.5 }

/** Films whose color changes with the viewing angle, by their base color. */
export const COLOR_SHIFT_EFFECTS: Record<string, ColorShift> = {
  '#2d2152': shiftTo('#0e6b52'),
  '#7c3a0e': shiftTo('#8a5a10'),
  '#102a5e': shiftTo('#5a1f78'),
  '#0b3f4a': shiftTo('#1f7a3a'),
  '#b9bec4': { ...laser, rim_distance: 0.5, rim_opacity: 0.12 },
  '#1a1b1f': { ...laser, rim_distance: 0.5, rim_opacity: 0.1 },
}

const RAINBOW = [
  [1, 0, 0],
  [1, 0.5, 0],
  [1, 1, 0],
  [0, 1, 0],
  [0, 0, 1],
  [0, 0, 0.5],
  [0.5, 0, 0.5],
  [1, 1, 1],
]

export function filmEffectOf(color_hex: string): FilmEffect | undefined {
  const card = { color_hex, ...COLOR_SHIFT_EFFECTS[color_hex] } as ColorCard
  return paintOf(card, { isIos: false, hasLaser: true }).film || undefined
}

/**
 * Applies the color shift of a film to a screen color, as the browser does. `facing` is the cosine of the viewing
 * angle.
 */
export function applyFilmEffect(film: FilmEffect, facing: number, to: Float32Array) {
  const [distance, bias, opacity] = [film.rim_distance, film.rim_bias, film.rim_opacity].map(Number) as [
    number,
    number,
    number,
  ]
  const edge = (1 - facing) ** Number(film.num)
  // The weight falls smoothly as the view becomes more grazing. With a distance of 0.45 and a bias
  // of 0.35 it is 1 up to an edge of 0.1, 0.5 at 0.45 and 0 from 0.8. The bias must not be zero.
  const t = clamp((distance + bias - edge) / (2 * bias))
  const weight = t * t * (3 - 2 * t)
  if (!film.is_laser) {
    const bits = parseInt(film.color2.slice(1), 16)
    for (let c = 0; c < 3; c++) to[c]! += (((bits >> (16 - 8 * c)) & 255) / 255) * weight * opacity
    return
  }
  const at = (weight * 9) / Number(film.original)
  const stop = Math.floor(at)
  for (let c = 0; c < 3; c++) {
    // The first stop starts from the screen color itself. If `at` is 2.5, the result is halfway
    // between the second and third colors, [1, 0.75, 0], before opacity. Beyond the last stop it
    // stays white.
    const from = stop ? RAINBOW[Math.min(stop, 8) - 1]![c]! : to[c]!
    const next = RAINBOW[Math.min(stop, 7)]![c]!
    to[c]! += (from + (next - from) * Math.min(1, at - stop) - to[c]!) * opacity
  }
}
