import { expect, test, vi } from 'vitest'
import type { Reply } from '@/net/reply'
import type { MicroDesk } from './desk'
import type { BusyColorAttr } from './types'
import { useMatching } from './useMatching'
import { useMicroPlans } from './useMicroPlans'

const plan = (id: number, series: number) => ({
  id,
  title: `plan ${id}`,
  cover_path: '',
  series: { id: series },
  series_id: series,
  year_id: 7,
})
const attrs = (id: number, color: string): BusyColorAttr[] => {
  const accessory = { id, title: `accessory ${id}`, named: `a${id}` }
  return [
    { accessory, attr: { group_id: 1, named: 'hide' } },
    { accessory, attr: { group_id: 2, named: color } },
  ]
}
/** Label groups that the parts 1 and 2 have below each other. */
const GROUPS: Record<number, number[]> = { 1: [11, 12, 13], 2: [11] }

type Question = Record<string, number>
const DATA: Record<string, (question: Question) => unknown> = {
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
  getProductsByPlanIdAndPartId: () => ({
    list: [
      { id: 31, title: 'all', labels: [110, 120, 130].map((id) => ({ id })) },
      { id: 32, title: 'other', labels: [{ id: 111 }] },
    ],
  }),
  getLabelsByPlanIdAndPartId: ({ part_id, parent_group_id }) => {
    const groups = GROUPS[part_id!]!
    const group = groups[parent_group_id ? groups.indexOf(parent_group_id) + 1 : 0]
    const labels = [0, 1].map((n) => ({ id: group! * 10 + n, title: '', group_id: group }))
    return { labels: group ? labels : [], group: { title: `${group}` } }
  },
  getProductDetail: () => ({ product: { accessorys: [attrs(1, '')[0]!.accessory] } }),
  getProductColors: () => ({ colors: [61, 62].map((id) => ({ id, attrs: attrs(1, `c${id}`) })) }),
  getProductAccessoryAttr: () => ({ attrs: [{ title: '', named: 'suede', group_id: 1, cover_path: '' }] }),
}

async function open() {
  const next: (Partial<Reply<unknown>> | Promise<void>)[] = []
  const toasts: string[] = []
  const shown: string[] = []
  const show = (what: string) => {
    shown.push(what.replace(/^.*\/uploads\/images\//, ''))
    return Promise.resolve('shown' as const)
  }
  const close = () => {}
  const desk = {
    productId: '9',
    ui: { busy: () => close, progress: () => close, toast: (word: string) => void toasts.push(word) },
    ask: vi.fn(async (name: string, question: Question) => {
      const special = next.shift()
      if (special && !(special instanceof Promise)) return special
      await special
      return { ok: true, data: DATA[name]!(question), msg: '' }
    }),
    engine: {
      start: ({ img_path }: { img_path: string }) => show(img_path),
      swap: ({ img_path }: { img_path: string }) => show(img_path),
      showLayers: ({ layers }: { layers: { key: string }[] }) =>
        show(layers.map(({ key }) => key).join(' ')).then(() => true),
      swapLayers: ([{ prefix }]: [{ prefix: string }]) => show(prefix),
      release: () => Promise.resolve(),
    },
    accessories: {
      add: (part: string, layers: { prefix: string }[]) =>
        show(`${part} + ${layers.map(({ prefix }) => prefix.split('/').at(-2)).join()}`),
      swap: (_: string, { prefix }: { prefix: string }) => show(prefix),
      remove: (part: string) => void show(`${part} whole`),
    },
  } as unknown as MicroDesk
  const plans = useMicroPlans(desk)
  const matching = useMatching(desk, plans)
  await plans.load({ isCurrent: () => true, take: (answer: { data: unknown }) => answer.data } as never)
  await plans.setSeries(0)
  return { plans, matching, shown, toasts, next }
}
const refused = { ok: false, why: 'refused', code: 0, msg: '暂停', isTold: false } as const

test('a plan without detail leaves plan and colour as they were; matching keeps to them', async () => {
  const { plans, matching, shown, toasts, next } = await open()
  await plans.setColor(1)
  next.push({ ok: true, data: {}, msg: '' })
  await plans.setPlan(1)
  expect(toasts).toEqual(['该方案暂无数据'])
  expect(plans.view).toMatchObject({ planIndex: 0, colorIndex: 1, detail: { id: 1 } })
  expect(await matching.enter()).toBe(true)
  expect(shown.at(-1)).toBe('door seat')
})

test('the later of two plans is shown, whoever answers last; an empty series has no plans', async () => {
  const { plans, toasts, next } = await open()
  let answer = () => {}
  next.push(new Promise<void>((resolve) => (answer = resolve)))
  const late = plans.setPlan(0)
  await plans.setPlan(1)
  answer()
  await late
  expect(plans.view).toMatchObject({ planIndex: 1, detail: { id: 2 } })
  await plans.setSeries(1)
  expect(toasts).toEqual(['该分类暂无数据'])
  expect([plans.plans, plans.view.detail]).toEqual([[], undefined])
})

test('matching that was refused opens with the next tap', async () => {
  const { matching, toasts, next } = await open()
  next.push(refused)
  expect(await matching.enter()).toBe(false)
  expect(toasts).toEqual(['暂停'])
  expect(await matching.enter()).toBe(true)
})

test('each part has its own levels of labels, which narrow its products', async () => {
  const { matching } = await open()
  await matching.enter()
  await matching.setPart(0)
  expect(matching.view.levels.map(({ title }) => title)).toEqual(['11', '12', '13'])
  expect(matching.products.map(({ id }) => id)).toEqual([31])
  await matching.setPart(1)
  expect(matching.view.levels).toHaveLength(1)
  matching.setLabel(0, 1)
  expect(matching.products.map(({ id }) => id)).toEqual([32])
})

test('a product is taken apart by the first accessory colour and made whole by its own', async () => {
  const { matching, shown } = await open()
  await matching.enter()
  await matching.setPart(0)
  await matching.setProduct(0)
  await matching.setAccessory(0)
  await matching.setMaterial(0)
  shown.length = 0
  await matching.setHue(0)
  await matching.setHue(0)
  await matching.setColor(1)
  expect(shown).toEqual([
    'seat + a1-hide-c61',
    'busyDiy/7/0/31/a1-suede-suede/cube',
    'busyPlanProduct/1_62/0/cube',
    'seat whole',
  ])
})
