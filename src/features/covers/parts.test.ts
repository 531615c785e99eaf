/*
 * Checks how the choices of a scheme become ordered parts with image addresses. `choice` makes one
 * record, and `of` makes a group of them from a short text of part and view pairs. `createParts`
 * turns the group into parts, and `layersInColor` then derives the addresses for another color
 * from such a part.
 */
import { expect, test } from 'vitest'
import { layersInColor, createParts } from './parts'
import { products } from './products'
import { NO_LAYER } from '@/features/editor2d/schemeLayers'
import type { SchemeChoice, Plan, Shape } from '@/features/editor2d/types'
import type { CoverColor } from './types'

const shape = { id: 7, named: 'a b' } as Shape
const plan = { named: 'xing' } as Plan
const choice = (part: string, view: string, more: Partial<SchemeChoice> = {}) =>
  ({
    attr_name2: view,
    attr_name3: part,
    attr_name4: '真皮',
    image_path: `${part}.png`,
    ...more,
  }) as SchemeChoice
const of = (text: string) => text.split(' ').map((pair) => choice(...(pair.split(':') as [string, string])))

// In the first case mt comes twice in the front row but is kept once, because the product's order
// doesn't name it. gb is dropped, as its view is neither qp nor hp.
test.each([
  [
    'parts of both seat rows are paired, and an unknown part is added once, before the piping',
    'seat',
    'zt:qp zt:hp yx:qp yx:hp mt:qp mt:hp mt:qp zk:hp zk:qp gb:xx',
    'zt+zt zk+zk mt+mt yx+yx',
  ],
  ['a wheel has only its two sides', 'wheel', 'bm:zj zz:zj am:zj', 'am bm'],
] as const)('%s', (_, product, group, expected) => {
  const parts = createParts(products[product], shape, of(group))
  const names = parts.map(({ choice, back }) =>
    [choice, ...(back ? [back.choice] : [])].map((c) => c.attr_name3),
  )
  expect(names.map((pair) => pair.join('+')).join(' ')).toBe(expected)
})

test('addresses of the scheme’s parts and of chosen colors are encoded, and a part can lack its picture', () => {
  const path = 'uploads/images/product/7/zd-a b-xing-qp-zt-真皮-hei.png'
  const [part] = createParts(products.seat, shape, [
    choice('zt', 'qp', { image_path: path }),
    choice('zt', 'hp', { image_path: null }),
  ])
  expect(part!.layer).toMatch(/product\/7\/zd-a%20b-xing-qp-zt-%E7%9C%9F%E7%9A%AE-hei\.png$/)
  expect(part!.back!.layer).toBe(NO_LAYER)
  // The back row gets an address although its scheme picture is null, because these addresses are
  // built from slugs and not from `image_path`.
  const picked = layersInColor(products.seat, shape, plan, part!, { named: '红 1' } as CoverColor)
  expect(picked.map((address) => address.split('/zd-')[1])).toEqual([
    'a b-xing-qp-zt-%E7%9C%9F%E7%9A%AE-%E7%BA%A2%201.png',
    'a b-xing-hp-zt-%E7%9C%9F%E7%9A%AE-%E7%BA%A2%201.png',
  ])
})
