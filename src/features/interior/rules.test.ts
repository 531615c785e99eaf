/*
 * Pins down the rules that turn catalogue data into what the interior view shows: viewpoint
 * titles, a plan's position, picture paths, layer order and the offered materials. Partial objects
 * cast to the full types stand for server data, so each holds little beyond the fields its rule
 * reads. The path and zone tests share one `paths` object built from a fixed host. The zone tests
 * also rely on `zone` and `scheme` deriving the same color id from a zone type.
 */
import { expect, test } from 'vitest'
import { offeredMaterials } from './materials'
import { layerNameParts } from '@/features/editor2d/layerName'
import { carPaths } from './paths'
import { interiorEditions } from './editions'
import { findPlan, keepView, sortItems, viewTitles, zoneLook } from './rules'
import type { DiyMaterial, HueGroupItem, PlanHue, VrPlan, VrPlanTop } from './types'

// The last two rows differ in the number of views: the rear view becomes the second row only if
// there are three, so with two it keeps its title.
test.each([
  [
    ['主驾', '副驾'],
    ['主驾', '二排'],
  ],
  [
    ['主驾', '后排', '三排'],
    ['主驾', '二排', '三排'],
  ],
  [
    ['主驾', '后排'],
    ['主驾', '后排'],
  ],
])('viewpoints %j are shown as %j', (given, read) => {
  expect(viewTitles(given.map((view_title) => ({ view_title })))).toEqual(read)
})

// In the second row a plain title search would stop at index 1. Comparing the title at the old
// index first keeps the view at 2. In the third row the search gives -1, which is raised to 0.
test.each([
  ['the same title at another index', ['二排', '主驾'], { title: '二排', index: 1 }, 0],
  [
    'the same index, if two viewpoints have the title',
    ['主驾', '二排', '二排'],
    { title: '二排', index: 2 },
    2,
  ],
  ['the first viewpoint, if none has the title', ['主驾', '三排'], { title: '二排', index: 1 }, 0],
])('the next scheme opens with %s', (_, titles, shown, index) => {
  expect(keepView(titles, shown)).toBe(index)
})

test('a van plan that is in two tabs is found in the later one', () => {
  // Each argument is one tab, and each array in it is one series of plan ids.
  const top = (...series: number[][]) =>
    ({ child: series.map((ids) => ({ plans: ids.map((id) => ({ id })) })) }) as unknown as VrPlanTop
  // The search starts at the last tab. That one holds only plan 3, so the middle tab wins over the
  // first, with 7 as the second plan of its second series. The wanted id is a string, while the
  // plans have numeric ids.
  expect(findPlan([top([7]), top([1], [2, 7]), top([3])], '7')).toEqual({ top: 1, series: 1, plan: 1 })
  expect(findPlan([top([7])], '8')).toBeUndefined()
})

const host = {
  productId: () => '208',
  productNamed: () => 'e300',
  slugs: { brand_named: 'beiyu', car_named: 's7', year_named: '2026' },
}
const paths = carPaths(host)

test('the path of a layer contains the levels that it has, in a fixed order', () => {
  const item = { type_named: 'jd', attr_id3: 1, attr_name3: 'dc', attr_title3: '' }
  const name = (more: Partial<HueGroupItem>) =>
    paths.layer('pngImgs_2k', { named: 'xingmu' } as VrPlan, 'jd', layerNameParts({ ...item, ...more }))
      .prefix
  const car = 'http://127.0.0.1:8081/uploads/images/product/208/vr/pngImgs_2k/vr-jd-beiyu-s7-2026-e300-xingmu'
  // The order isn't numeric: levels 2, 3, 6, 4, 7, 5.
  expect(
    name({ attr_name2: 'zj', attr_name4: 'nappa', attr_name5: 'hei', attr_name6: 'ling', attr_name7: 'wen' }),
  ).toBe(`${car}-zj-dc-ling-nappa-wen-hei/cube`)
  // An empty name counts as an absent level, so it leaves no double hyphen.
  expect(name({ attr_name4: '', attr_name7: 'wen' })).toBe(`${car}-dc-wen/cube`)
  // Level 8 adds nothing to the path.
  const withAngle = { attr_name2: 'zj', attr_name5: 'hei', attr_name8: 'cm' }
  expect(name(withAngle)).toBe(`${car}-zj-dc-hei/cube`)
})

/**
 * Color ids default to ten times the zone type, the same rule that `scheme` uses. Passing other
 * `ids` makes a zone that lacks the scheme's color.
 */
const zone = (hue_type_id: number, level: number, ids = [hue_type_id * 10]): PlanHue => ({
  hue_type_id,
  level,
  title: `区域${hue_type_id}`,
  image_path: '',
  is_color_series: 0,
  data: ids.map((hue_id) => ({
    hue_id,
    plan_id: 5,
    hue_type_id,
    title: '',
    image_path: '',
    cube_zip: 0,
    is_cube: 1,
    hueGroup: [],
  })),
})
const scheme = (...types: number[]) => ({
  id: 1,
  title: '',
  cover_path: '',
  hue: types.map((type) => ({ hue_type_id: type, hue_id: type * 10 })),
})

// Levels are negated before sorting, so zones 3, 1, 2, 4 get -1, -1, -3, -2. Zones 3 and 1 tie and
// stay in scheme order because the sort is stable.
test('the zone with the highest level is the lowest layer; equal levels keep the order of the scheme', () => {
  const found = zoneLook(
    [zone(1, 1), zone(2, 3), zone(3, 1), zone(4, 2)],
    scheme(3, 1, 2, 4),
    'base',
    paths,
    interiorEditions.main.zones,
  )
  expect('look' in found && found.look.layers.map(({ key }) => key)).toEqual([
    'hue_imgs2',
    'hue_imgs4',
    'hue_imgs3',
    'hue_imgs1',
  ])
})

test('a plan with one zone has complete pictures', () => {
  // The number of zones passed in, not the number in the scheme, decides whether the pictures
  // count as complete.
  const found = zoneLook([zone(1, 1)], scheme(1), 'base', paths, interiorEditions.main.zones)
  expect('look' in found && found.look.layers[0]).toEqual({
    key: 'hue_imgs1',
    prefix: 'http://127.0.0.1:8081/uploads/images/product/208/5/hue/10/0/cube',
    type: 'jpg',
  })
})

test('a message names an unknown zone or color of a scheme', () => {
  // Zone 1 is found, yet the whole look is given up for the sake of zone 5. This needs an edition
  // whose `missing` rule is "stop"; otherwise the unknown zone would be passed over.
  expect(zoneLook([zone(1, 1)], scheme(1, 5), 'base', paths, interiorEditions.main.zones)).toEqual({
    missing: '缺少区域，id为：5',
  })
  // The scheme asks for color 10, but the zone has only 99.
  expect(zoneLook([zone(1, 1, [99])], scheme(1), 'base', paths, interiorEditions.main.zones)).toEqual({
    missing: '区域1中没有对应的颜色',
  })
})

test('layers are sorted by attribute, and parts can share an attribute', () => {
  const item = (type_named: string, attr_id3: number) => ({ type_named, attr_id3 }) as HueGroupItem
  const items = [item('mb', 2), item('zd', 1), item('ybt', 2)]
  const order = [1, 2, 3].map((id) => ({ id, named: '' }))
  // `mb` and `ybt` share attribute 2 and keep their given order. Attribute 3 has no item and adds
  // nothing.
  expect(sortItems(items, order)).toEqual([items[1], items[0], items[2]])
  // The second `mb` is dropped while sorting, so three sorted items face four given ones. The
  // unknown attribute 9 below fails by the same count.
  expect(sortItems([...items, item('mb', 2)], order), 'one sub-part twice').toBe(false)
  expect(sortItems([...items, item('bt', 9)], order), 'an unknown sub-part').toBe(false)
})

// Columns: shop, the one table that applies to it, part, tab title, and the ids left in their
// given order.
test.each([
  ['an ordinary shop', '', 'zd', '', [231, 15, 2372, 2371]],
  ['a brand shop', 'brandMaterials', 'zd', '', [2372, 2371]],
  ['a brand shop in light modification', 'brandMaterials', 'mb', '微改', [2371]],
  ['a brand shop in light modification, on other parts', 'brandMaterials', 'zd', '微改', [2372, 2371]],
  ['a light-modification shop', 'lightModMaterials', 'zd', '', [2371]],
  ['a general shop', 'generalMaterials', 'zd', '', [2372]],
  ['an ordinary shop, on floor mats', '', 'jd', '', [231, 15, 2372, 2371]],
  ['a general shop, on floor mats', 'generalMaterials', 'jd', '', [15, 2372, 2371]],
  ['a brand shop, on floor mats', 'brandMaterials', 'jd', '微改', [15, 2372, 2371]],
  ['a light-modification shop, on floor mats', 'lightModMaterials', 'jd', '', [15, 2372, 2371]],
  [
    'a shop without the maker’s floor material, on floor mats',
    'houseFloorHidden',
    'jd',
    '',
    [15, 2372, 2371],
  ],
])('the materials are filtered for %s', (_, table, part, top, ids) => {
  const materials = [231, 15, 2372, 2371].map((id) => ({ id }) as DiyMaterial)
  const offered = (list: DiyMaterial[]) =>
    offeredMaterials(
      list,
      { part: { named: part }, top: { id: 1, title: top }, firmId: 9 },
      'general',
      undefined,
      (t) => t === table,
    )
  expect(offered(materials).map(({ id }) => id)).toEqual(ids)
})

test('if a rule excludes all materials, the available fallback materials are offered', () => {
  const offered = (part: string, ...ids: number[]) =>
    offeredMaterials(
      ids.map((id) => ({ id }) as DiyMaterial),
      { part: { named: part }, top: undefined, firmId: 9 },
      'general',
      undefined,
      (table) => table === 'lightModMaterials',
    ).map(({ id }) => id)
  // The result follows the fallback order, not the order of the list. Material 7 is no fallback,
  // so a list with nothing else gives an empty result.
  expect(offered('zd', 1328, 7, 15)).toEqual([15, 1328])
  expect(offered('jd', 231)).toEqual([231])
  expect(offered('zd', 7)).toEqual([])
})
