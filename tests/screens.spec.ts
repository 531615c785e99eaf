/*
 * Opens the main pages at two screen sizes and collects the buttons that miss a tap at their
 * center. The check runs inside the page's frame and is repeated until it finds nothing.
 */
import type { Frame } from '@playwright/test'
import { expect, test } from './app'

/** What staff can't reach: buttons off the screen or under something else, unless a list scrolls to them. */
const outOfReach = (frame: Frame) =>
  frame.evaluate(() => {
    const overflows = ({ scrollHeight, clientHeight, scrollWidth, clientWidth }: Element) =>
      scrollHeight > clientHeight + 1 || scrollWidth > clientWidth + 1
    // Climbs through the ancestors until one both overflows and may scroll. An element that merely
    // has `overflow: auto` but no hidden content doesn't excuse a button.
    const scrolls = (element: Element | null): boolean =>
      !!element &&
      ((overflows(element) && /auto|scroll/.test(getComputedStyle(element).overflow)) ||
        scrolls(element.parentElement))
    return [...document.querySelectorAll('button')]
      .filter((button) => button.checkVisibility({ opacityProperty: true, visibilityProperty: true }))
      .filter((button) => {
        const { left, top, width, height } = button.getBoundingClientRect()
        if (!width || scrolls(button.parentElement)) return false
        const met = document.elementFromPoint(left + width / 2, top + height / 2)
        // Outside the screen `met` is null, `contains(null)` is false, and the button is reported.
        return !button.contains(met)
      })
      .map((button) => button.textContent.trim() || button.ariaLabel)
  })

const pages = [
  '/pages/v2/index',
  '/pages/v2/vrInterior',
  '/pages/v2/seatDetail',
  '/pages/v2/foot',
  '/pages/v2/optimization',
  '/pages/user/index',
]

for (const [width, height] of [
  [1024, 768],
  [1600, 900],
] as const)
  test.describe(`on a screen of ${width} x ${height}`, () => {
    test.use({ viewport: { width, height } })
    for (const path of pages)
      test(`everything on ${path} can be tapped`, async ({ page, openPage }) => {
        await openPage(page, path)
        // Without this wait, a page that has no buttons yet would pass with an empty list.
        await expect(page.getByRole('button').nth(3)).toBeVisible()
        await expect.poll(() => outOfReach(page.mainFrame())).toEqual([])
      })
  })
