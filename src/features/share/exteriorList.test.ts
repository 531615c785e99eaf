/*
 * Checks the two lists of an exterior look: `priceRows`, with a row for each product, and
 * `exteriorGroup`, with a row for each change. The looks are partial and built from the constants
 * below, so a case only states what differs.
 */
import { expect, test } from 'vitest'
import { exteriorGroup, priceRows } from './exteriorList'

/**
 * A `type_id` of 9 marks the film. `wheels` replaces it with 11, so a custom color must leave the
 * wheels' own color alone.
 */
const film = {
  type_id: 9,
  type_title: '改色膜',
  brand_title: '霓岚膜业',
  plan_title: '金属漆感',
  color_title: '雾屿灰',
  price: 6800,
  product_id: 911,
  color_id: 91101,
}
const wheels = { ...film, type_id: 11, type_title: '轮毂', color_title: '亮银' }
const look = { plan_title: '金属漆感', share_planColor_arr: [{ title: '雾屿灰' }], share_planColor_index: 0 }

test('a custom color is only shown in the row of the film', () => {
  // Index 3 is the color cell, after type, brand and material.
  const colors = (diy_color: string | false) =>
    priceRows({ list_title: [film, wheels], diy_color }).groups[0]!.rows.map((row) => row[3])
  expect(colors('#f06020')).toEqual([
    { label: '色值：', value: '#f06020' },
    { label: '颜色：', value: '亮银' },
  ])
  expect(colors(false)[0]).toEqual({ label: '颜色：', value: '雾屿灰' })
})

test('a list of products without titles contains no "null"', () => {
  // `JSON.parse` returns `any`, which lets null stand where the type demands text.
  const untitled = { ...film, ...JSON.parse('{"type_title":null,"brand_title":null,"plan_title":null}') }
  expect(JSON.stringify(priceRows({ list_title: [untitled] }))).not.toContain('null')
})

// The first value of a row names the part. With a custom color, name, film and color share one
// cell, with two spaces before the color.
test.each([
  ['film and color', {}, [['车身', '金属漆感', '雾屿灰']]],
  ['custom color on the film', { diy_color: '#f06020' }, [['车身 金属漆感  #f06020']]],
  [
    'film, color and livery, if the look is named after its film',
    { painting: { title: '海浪' } },
    [
      ['车身', '金属漆感', '雾屿灰'],
      ['涂装', '海浪'],
    ],
  ],
  [
    'color and livery, if the look is named after its livery',
    { plan_title: '海浪', painting: { title: '海浪' } },
    [
      ['车身', '雾屿灰'],
      ['涂装', '海浪'],
    ],
  ],
  [
    'the colors of a color mix without duplicates',
    {
      is_diyMode: true,
      diyMode_arr: ['赤陶红', '#c3e87e', '赤陶红'].map((title, i) => ({
        name: `${i}`,
        diyModeData: { title, colorHex: '' },
      })),
    },
    [
      ['车身', '金属漆感', '雾屿灰'],
      ['拼色', '赤陶红 · #c3e87e'],
    ],
  ],
  [
    'no row if it keeps its original paint',
    { plan_title: false as const, share_planColor_arr: [], hub: { title: '星刃五辐' } },
    [['轮毂', '星刃五辐']],
  ],
])('the list describes the body by %s', (_, more, rows) => {
  const texts = exteriorGroup({ ...look, ...more }).rows.map((row) => row.map(({ value }) => value))
  expect(texts).toEqual(rows)
})
