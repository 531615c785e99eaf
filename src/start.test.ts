// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { getSystemInfoSync, type SystemInfo } from './kit'
import { safeAreaTexts } from './start'

const insets = (left: number, top: number, bottom: number) => ({
  safeArea: { left, top, right: 0, bottom: 0, width: 0, height: 0 },
  safeAreaInsets: { left, top, right: 0, bottom },
})

// On iOS, 20 / 1194 * 750 gives 12.56. On Android the left inset comes from the top value: 800 /
// 750 * 24 is 25.6. Widths 900 and 901 lie on either side of the limit above which insets become
// zero.
test.each<[Partial<SystemInfo>, object]>([
  [
    { platform: 'ios', screenWidth: 1194, ...insets(0, 24, 20) },
    { left: '0.00upx', bottom: '12.56upx' },
  ],
  [
    { platform: 'android', screenWidth: 800, ...insets(0, 24, 0) },
    { left: '25.6upx', bottom: '0upx' },
  ],
  [
    { platform: 'android', screenWidth: 900, ...insets(0, 10, 5) },
    { left: '12upx', bottom: '6upx' },
  ],
  [
    { platform: 'android', screenWidth: 901, ...insets(0, 10, 5) },
    { left: '0upx', bottom: '0upx' },
  ],
])('the safe area of %o is %o', (device, texts) => {
  // The case comes last in the spread, so its fields replace those of the real record.
  expect(safeAreaTexts({ ...getSystemInfoSync(), ...device })).toEqual(texts)
})
