// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import PriceLine from './PriceLine.vue'

// Either `editable` or `detailed` is enough to make the price react to a tap.
test.each([
  ['an ordinary account', { editable: false }, 0],
  ['a factory account', { editable: true }, 1],
  ['an ordinary account, with a detailed price', { editable: false, detailed: true }, 1],
])('a tap on the price emits "open" only if the price is a button: %s', (_, props, openCount) => {
  const onOpen = vi.fn()
  const page = document.createElement('div')
  createApp(PriceLine, { price: '980', ...props, onOpen }).mount(page)
  // The element with class `line` has to exist in every case, also where the price is no button.
  // So a count of 0 means that the tap was ignored, not that its target was missing.
  page.querySelector<HTMLElement>('.line')!.click()
  expect(onOpen).toHaveBeenCalledTimes(openCount)
})
