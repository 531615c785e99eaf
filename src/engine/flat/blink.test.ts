import { expect, test } from 'vitest'
import { BLINK_STEPS, blinkAt } from './blink'

test('a blinking layer darkens, vanishes and comes back, twice, and ends as it was', () => {
  const looks = Array.from({ length: BLINK_STEPS }, (_, i) => blinkAt(i + 1))
  expect(looks[0]).toEqual({ isDark: true, opacity: 0.9 })
  expect(looks.flatMap(({ opacity }, i) => (opacity ? [] : [i + 1]))).toEqual([10, 30])
  expect(looks.flatMap(({ isDark, opacity }, i) => (!isDark && opacity === 1 ? [i + 1] : []))).toEqual([
    20, 40,
  ])
})
