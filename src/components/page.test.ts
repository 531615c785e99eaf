// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import Page from './page.vue'

// The window of numbers reaches two pages back and one ahead: page 3 of 5 shows 1 to 4. The
// current page may come as a number or as text.
test.each([
  [1, 5, ['1', '2', '>']],
  ['3', 5, ['<', '1', '2', '3', '4', '>']],
  [5, 5, ['<', '3', '4', '5']],
  [1, 1, ['1']],
])('page %s of %i shows the buttons %j', async (current_page, last_page, marks) => {
  const onChange = vi.fn()
  const root = document.createElement('div')
  const data = { current_page, last_page }
  createApp(Page, { data, onChange }).mount(root)
  expect([...root.querySelectorAll('span, button')].map((mark) => mark.textContent!.trim())).toEqual(marks)
  // The props stay the same during the clicks, so the clicks all refer to the same current page.
  // For page 3 the expected numbers are 1, 2 and 4: `Number` turns the arrows into NaN, which the
  // filter drops.
  for (const button of root.querySelectorAll('button')) button.click()
  await nextTick()
  const others = marks.filter((mark) => Number(mark) && Number(mark) !== Number(current_page)).map(Number)
  expect(onChange.mock.calls.flat()).toEqual(others)
})
