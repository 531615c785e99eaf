/*
 * Opens each listed page on a 4:3 screen, waits for its last button and then asks the browser
 * which buttons can't be tapped. The check is repeated until the list is empty, so a layout that
 * is still moving doesn't fail the test.
 */
import { expect, test } from './app'

test.use({ viewport: { width: 1024, height: 768 } })

/** Pages, each with a button that appears when the page has loaded completely. */
const pages = {
  'pages/v2/index': '门店中心',
  'pages/v2/vrInterior': '山乘',
  'pages/lchn/index': '开启定制',
  'pages/v2/seatDetail': '石墨黑内饰',
  'pages/v2/steeringWheel': '石墨黑内饰',
  'pages/v2/foot': '石墨黑内饰',
  'pages/v2/optimization': '北屿 S7',
  'pages/user/index': '编辑',
  'pages/user/userUpdate': '提交',
  'pages/session/login': '获取验证码',
}

/** Returns the names of buttons that are partly outside the screen or covered by another element. */
function outOfReach() {
  const named = (button: Element) => button.getAttribute('aria-label') || button.textContent?.trim() || '?'
  return [...document.querySelectorAll('button, [role="button"]')]
    .filter((button) => {
      const { left, right, top, bottom, width } = button.getBoundingClientRect()
      // Whatever lies above or below the screen, or in a row of tabs, counts as reachable by
      // scrolling. The checks below therefore concern the sides and covered centers.
      const isScrolled = bottom > innerHeight || top < 0 || !!button.closest('[role="tablist"]')
      if (!width || isScrolled || !button.checkVisibility({ visibilityProperty: true })) return false
      if (left < -1 || right > innerWidth + 1) return true
      const hit = document.elementFromPoint((left + right) / 2, (top + bottom) / 2)
      return !hit || !(button.contains(hit) || hit.contains(button))
    })
    .map(named)
}

for (const [path, last] of Object.entries(pages)) {
  test(`all buttons of ${path} can be tapped on a 4:3 screen`, async ({ page, openPage }) => {
    await openPage(page, `/${path}`)
    await page.getByRole('button', { name: last }).first().waitFor()
    await expect.poll(() => page.evaluate(outOfReach)).toEqual([])
  })
}
