// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { createApp } from 'vue'
import ListPreviewDialog from './ListPreviewDialog.vue'

// "0.00" is a non-empty string and therefore truthy, so a plain truthiness check would show it as
// a price. It must read like the missing price, null.
test('the list shows the price of a part, but not the price "0.00"', () => {
  const parts = ['680.00', '0.00', null].map((price, index) => ({
    named: `part${index}`,
    title: `部位${index}`,
    price,
    child: [],
  }))
  const page = document.createElement('div')
  createApp(ListPreviewDialog, { preview: { parts }, total: 680 }).mount(page)
  const prices = [...page.querySelectorAll('.price')].map(({ textContent }) => textContent)
  expect(prices).toEqual(['部位0价格：￥680.00', '部位1价格：未定义', '部位2价格：未定义'])
})
