/*
 * Runs `blinkAt` through one whole highlight and checks its looks.
 */
import { expect, test } from 'vitest'
import { BLINK_STEPS, blinkAt } from './blink'

test('a blinking layer turns dark and fades out and in again, twice, and ends unchanged', () => {
  // Steps count from 1, as the viewer increments before its first call.
  const looks = Array.from({ length: BLINK_STEPS }, (_, i) => blinkAt(i + 1))
  expect(looks[0]).toEqual({ isDark: true, opacity: 0.9 })
  expect(looks.flatMap(({ opacity }, i) => (opacity ? [] : [i + 1]))).toEqual([10, 30])
  expect(looks.flatMap(({ isDark, opacity }, i) => (!isDark && opacity === 1 ? [i + 1] : []))).toEqual([
    20, 40,
  ])
})
