// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { createApp } from 'vue'
import PlanTiles from './PlanTiles.vue'
import type { PlanTilesState } from './usePlanTiles'

// "0.00" is a non-empty string, so a plain truth check would let it through; null stands for a
// plan without a price. Button text joins title and price without a space, hence "方案0￥680.00".
test('the tile of a plan shows its catalogue price, but not the price "0.00"', () => {
  const plans = ['680.00', '0.00', null].map((price, id) => ({
    id,
    title: `方案${id}`,
    price,
    cover_path: '',
  }))
  const planTiles = {
    listPictures: { pictureOf: () => '' },
    hasShopPrices: false,
  } as unknown as PlanTilesState
  const page = document.createElement('div')
  createApp(PlanTiles, { plans, planTiles, chosen: 0, busy: -1, canPrice: false }).mount(page)
  const tiles = [...page.querySelectorAll('button')].map(({ textContent }) => textContent)
  expect(tiles).toEqual(['方案0￥680.00', '方案1', '方案2'])
})
