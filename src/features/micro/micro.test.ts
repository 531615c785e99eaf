/*
 * Runs the plan, product and share composables against a faked server and engine, and checks what
 * staff would see. Record ids are built so that a picture's path tells which plan, product and
 * color it belongs to. The helper that opens the editor returns a queue of special answers; a
 * request takes the next entry when it is made, so a test has to push entries in the order of the
 * requests they are meant for. Pictures that are put on screen end up as short strings in one
 * shared log, which the tests compare with the expected order.
 */
import { expect, test, vi } from 'vitest'
import { noResponse, refusedResult, type ApiResult } from '@/net/apiResult'
import type { MicroContext } from './editorContext'
import type { BusyColorAttr } from './types'
import { usePartProducts } from './usePartProducts'
import { useMicroPlans } from './useMicroPlans'
import { useMicroShare } from './useMicroShare'
import { testUi } from '../../../tests/testUi'

const plan = (id: number, series: number) => ({
  id,
  title: `plan ${id}`,
  cover_path: '',
  series: { id: series },
  series_id: series,
  year_id: 7,
})
/**
 * The material (group 1) comes before the color (group 2) of the same accessory, so attrs(1, 'c2')
 * gives accessory a1 with 'hide' and then 'c2'.
 */
const attrs = (id: number, color: string): BusyColorAttr[] => {
  const accessory = { id, title: `accessory ${id}`, named: `a${id}` }
  return [
    { accessory, attr: { group_id: 1, named: 'hide' } },
    { accessory, attr: { group_id: 2, named: color } },
  ]
}
/** The label groups of parts 1 and 2, in their order. */
const GROUPS: Record<number, number[]> = { 1: [11, 12, 13], 2: [11] }

type RequestParams = Record<string, number>
const DATA: Record<string, (params: RequestParams) => unknown> = {
  getPlansByCarId: () => ({
    series: [
      { id: 1, title: 'first' },
      { id: 2, title: 'empty' },
    ],
    list: [plan(1, 1), plan(2, 1)],
  }),
  getPlanDetail: ({ plan_id }) => ({
    detail: { id: plan_id, views: [{ id: 5 }], colors: [10, 11].map((id) => ({ id, title: `${id}` })) },
  }),
  // The door is listed last but has the lower view_sort, so the expected layers, '1_92 1_91', show
  // that sorting took place.
  getPlanColorDetail: () => ({
    detail: {
      cube_zip: 1,
      is_cube: 0,
      productColors: [
        { id: 91, product: { part: { title: 'seat', view_sort: 2 } } },
        { id: 92, product: { part: { title: 'door', view_sort: 1 } } },
      ],
    },
  }),
  getPartsByPlanId: () => ({
    list: [
      { id: 1, title: 'seat' },
      { id: 2, title: 'door' },
    ],
  }),
  // The first labels of part 1's groups are 110, 120 and 130, which product 31 has and product 32
  // lacks. Selecting label 111 turns this round.
  getProductsByPlanIdAndPartId: () => ({
    list: [
      { id: 31, title: 'all', labels: [110, 120, 130].map((id) => ({ id })) },
      { id: 32, title: 'other', labels: [{ id: 111 }] },
    ],
  }),
  getLabelsByPlanIdAndPartId: ({ part_id, parent_group_id }) => {
    const groups = GROUPS[part_id!]!
    // Without a parent the first group is given, with one the group after it: part 1 with parent
    // 11 gives 12, and with parent 13 index 3 is past the end, so the labels are empty and the
    // chain stops.
    const group = groups[parent_group_id ? groups.indexOf(parent_group_id) + 1 : 0]
    const labels = [0, 1].map((n) => ({ id: group! * 10 + n, title: '', group_id: group }))
    return { labels: group ? labels : [], group: { title: `${group}` } }
  },
  getProductDetail: () => ({ product: { accessorys: [attrs(1, '')[0]!.accessory] } }),
  // Color ids carry the product's id: product 32 gets 321 and 322, which the expected picture
  // names rely on.
  getProductColors: ({ product_id }) => ({
    colors: [1, 2].map((n) => ({ id: product_id! * 10 + n, title: `c${n}`, attrs: attrs(1, `c${n}`) })),
  }),
  getProductAccessoryAttr: () => ({
    attrs: ['suede', 'carpet'].map((named) => ({ title: named, named, group_id: 1, cover_path: '' })),
  }),
}

/**
 * What one request gets instead of its normal answer: an object is the whole result, a promise
 * delays the normal answer until it resolves, and undefined changes nothing.
 */
type Special = Partial<ApiResult<unknown>> | Promise<void> | undefined

async function open(...next: Special[]) {
  const { ui, toasts } = testUi()
  const shown: string[] = []
  const lacks = { picture: false }
  const show = (what: string) => {
    shown.push(what.replace(/^.*\/uploads\/images\//, ''))
    return Promise.resolve('shown' as const)
  }
  const harness = {
    productId: '9',
    ui,
    ask: vi.fn(async (name: string, params: RequestParams) => {
      // Taken before anything is awaited, so parallel requests get their entries in the order of
      // the calls.
      const special = next.shift()
      if (special && !(special instanceof Promise)) return special
      await special
      return { ok: true, data: DATA[name]!(params), msg: '' }
    }),
    engine: {
      start: ({ img_path }: { img_path: string }) => show(img_path),
      swap: ({ img_path }: { img_path: string }) => show(img_path),
      // The third piece from the end of a prefix names plan and product color, as in 1_92 for a
      // prefix that ends in 1_92/0/cube.
      showLayers: ({ layers }: { layers: { prefix: string }[] }) =>
        show(layers.map(({ prefix }) => prefix.split('/').at(-3)).join(' ')).then(() => true),
      swapLayers: ([{ key, prefix }]: [{ key: string; prefix: string }]) => {
        if (lacks.picture) return Promise.resolve(false)
        return show(`${key} ${prefix.split('/').at(-3)}`).then(() => true)
      },
      release: () => Promise.resolve(),
    },
    accessories: {
      // In the log '+' stands for layers added to a part, '/' for one that is swapped, and 'whole'
      // for their removal.
      add: (part: string, layers: { prefix: string }[]) =>
        show(`${part} + ${layers.map(({ prefix }) => prefix.split('/').at(-2)).join()}`),
      swap: (part: string, { prefix }: { prefix: string }) => show(`${part} / ${prefix.split('/').at(-2)}`),
      remove: (part: string) => void show(`${part} whole`),
    },
  } as unknown as MicroContext
  const plans = useMicroPlans(harness)
  const partProducts = usePartProducts(harness, plans)
  // The plans have to be loaded before a series is selected; selecting series 0 then brings up its
  // first plan.
  await plans.load({ isCurrent: () => true, dataOrStop: (answer: { data: unknown }) => answer.data } as never)
  await plans.set('series', 0)
  return { plans, partProducts, shown, toasts, next, lacks }
}
const refused = { ok: false, reason: 'refused', code: 0, msg: '暂停', isReported: false } as const

/** Selected indexes of series, plan and color. */
const marks = ({ markOf }: Awaited<ReturnType<typeof open>>['plans']) =>
  (['series', 'plan', 'color'] as const).map(markOf)

test('after a tap on a plan without details, plan and color stay selected, and products are put on them', async () => {
  const { plans, partProducts, shown, toasts, next } = await open()
  await plans.set('color', 1)
  // The request succeeds but brings no detail, which has to count as a failed change: color 1 of
  // plan 1 stays marked.
  next.push({ ok: true, data: {}, msg: '' })
  await plans.set('plan', 1)
  expect(toasts).toEqual(['该方案暂无数据'])
  expect([marks(plans), plans.look?.detail.id]).toEqual([[0, 0, 1], 1])
  expect(await partProducts.enter()).toBe(true)
  expect(shown.at(-1)).toBe('1_92 1_91')
})

test('if two plans are tapped in a row, the second one is shown, even if the first response arrives last', async () => {
  const { plans, toasts, next } = await open()
  let answer = () => {}
  next.push(new Promise<void>((resolve) => (answer = resolve)))
  const late = plans.set('plan', 0)
  await plans.set('plan', 1)
  answer()
  await late
  await plans.set('series', 1)
  expect(toasts).toEqual(['该分类暂无数据'])
  expect([marks(plans), plans.look?.detail.id]).toEqual([[0, 1, 0], 2])
})

test('if the first plan has no picture, the page shows the reason until another plan is loading', async () => {
  const { plans } = await open(undefined, refused)
  expect(plans.failure).toEqual({ reason: 'refused' })
  const another = plans.set('plan', 1)
  expect(plans.failure).toBeUndefined()
  await another
  expect([plans.shown, plans.failure]).toEqual(['tiles', undefined])

  const { plans: without } = await open(undefined, { ok: true, data: {}, msg: '' })
  expect(without.failure).toEqual({ emptyMessage: '该方案暂无数据' })
})

test('if the server refuses the parts, the next tap opens the products menu', async () => {
  const { partProducts, toasts, next } = await open()
  next.push(refused)
  expect(await partProducts.enter()).toBe(false)
  expect(toasts).toEqual(['暂停'])
  expect(await partProducts.enter()).toBe(true)
})

test('each part has its own labels, which filter its products, and keeps its applied product', async () => {
  const { partProducts } = await open()
  await partProducts.enter()
  await partProducts.setPart(0)
  expect(partProducts.part?.labels.map(({ title }) => title)).toEqual(['11', '12', '13'])
  expect(partProducts.products.map(({ id }) => id)).toEqual([31])
  await partProducts.set('product', 0)
  await partProducts.setPart(1)
  expect(partProducts.part?.labels).toHaveLength(1)
  partProducts.setLabel(0, 1)
  expect(partProducts.products.map(({ id }) => id)).toEqual([32])
  expect(partProducts.markOf('product')).toBe(-1)
  await partProducts.setPart(0)
  expect([partProducts.markOf('product'), partProducts.markOf('color')]).toEqual([0, 0])
})

// A refusal with code 0 after the first group counts as the end of the labels, so the group
// already received is kept without a message. With code -1, or with no response, the part isn't
// opened and the message is shown.
test.each([
  ['it opens if the server refuses further ones', refusedResult('没有下级了', 0), ['11'], []],
  ['it stays closed if the session has ended', refusedResult('请先登录', -1), undefined, ['请先登录']],
  ['it stays closed if no response arrives', noResponse(), undefined, ['网络异常，请稍后再试']],
])('after the first labels of a part: %s', async (_, answer, labels, messages) => {
  const { partProducts, toasts, next } = await open()
  await partProducts.enter()
  // The requests for the products and for the first two groups of labels.
  next.push(undefined, undefined, answer)
  await partProducts.setPart(0)
  expect(partProducts.part?.labels.map(({ title }) => title)).toEqual(labels)
  expect(toasts).toEqual(messages)
})

test('the tapped product is put on the part, with the pictures of the current plan', async () => {
  const { plans, partProducts, shown, next, lacks } = await open()
  await partProducts.enter()
  await partProducts.setPart(1)
  // Products are selected by their index in the full list: 1 is product 32, although the first
  // label, 110, would filter it out.
  await partProducts.set('product', 1)
  await partProducts.set('color', 1)
  expect(shown.slice(-2)).toEqual(['door 1_321', 'door 1_322'])
  // Both failures, a refused request and a picture that doesn't load, have to leave the marks on
  // what is still on screen: product 32 in color 322.
  next.push(refused)
  await partProducts.set('product', 0)
  lacks.picture = true
  await partProducts.set('color', 0)
  lacks.picture = false
  expect([partProducts.markOf('product'), partProducts.markOf('color')]).toEqual([1, 1])

  await plans.reopen()
  partProducts.leave()
  await plans.set('plan', 1)
  await partProducts.enter()
  expect([partProducts.step, partProducts.part]).toEqual(['parts', undefined])
  await partProducts.setPart(0)
  await partProducts.set('product', 1)
  expect(shown.at(-1)).toBe('seat 2_321')
})

test('accessories become separate layers when one is colored, until staff choose a color of the whole product', async () => {
  const { partProducts, shown } = await open()
  await partProducts.enter()
  await partProducts.setPart(0)
  await partProducts.set('product', 1)
  await partProducts.setAccessory('accessory', 0)
  await partProducts.setAccessory('material', 1)
  shown.length = 0
  // The first hue tapped is already applied when the layers are added: carpet with suede gives
  // a1-carpet-suede.
  await partProducts.setAccessory('hue', 0)
  expect([partProducts.markOf('material'), partProducts.markOf('hue')]).toEqual([1, 0])
  await partProducts.setAccessory('hue', 1)
  expect(partProducts.shareList()).toEqual([
    {
      id: 1,
      named: '1',
      title: 'seat',
      show: true,
      // The product's color isn't listed, because its only accessory has another one.
      child: [
        { attr_title3: 'other' },
        { attr_title3: 'accessory 1', attr_title4: 'carpet', attr_title5: 'carpet' },
      ],
    },
  ])
  await partProducts.set('color', 1)
  expect(partProducts.shareList()[0]!.child).toEqual([{ attr_title3: 'other', attr_title5: 'c2' }])
  expect(shown).toEqual(['seat + a1-carpet-suede', 'seat / a1-carpet-carpet', 'seat 1_322', 'seat whole'])
})

// A failure that the client has already reported must not raise a second toast; the other two have
// to raise exactly one.
test.each([
  ['reported by the client', { ...refusedResult('请先登录'), isReported: true }, []],
  ['refused by the server', refusedResult('空间不足'), ['空间不足']],
  ['no response', noResponse(), ['网络异常，请稍后再试']],
])('a failed share shows its message once: %s', async (_, failure, messages) => {
  const { plans, partProducts } = await open()
  const { ui, toasts } = testUi()
  const harness = {
    ui,
    ask: () => Promise.resolve(failure),
    engine: { pose: () => {}, snapshot: () => Promise.resolve('data:') },
    account: () => false,
  } as unknown as MicroContext
  const prices = { totalOf: () => 0 } as unknown as Parameters<typeof useMicroShare>[3]
  await useMicroShare(harness, plans, partProducts, prices)()
  expect(toasts).toEqual(messages)
})
