import { beforeEach, expect, test, vi } from 'vitest'

const cdn = vi.hoisted(() => ({
  missing: new Set<string>(),
  /** Pictures that are held back. */
  late: undefined as { of: string; until: Promise<void> } | undefined,
}))
vi.mock('@/features/stills/pictures', () => ({
  async loadAll(addresses: string[]) {
    if (cdn.late && addresses.some((address) => address.includes(cdn.late!.of))) await cdn.late.until
    return addresses.map(() => true)
  },
  probe: async (address: string) => ![...cdn.missing].some((part) => address.includes(part)),
}))

import type { Reply } from '@/net/reply'
import type { UserInfo } from '@/net/types'
import { products } from './products'
import { coverRecord } from './record'
import type { Category, SchemeChoice, Scheme, Shape } from '@/features/stills/types'
import { useCoverEditor } from './useCoverEditor'
import { testUi } from '../../../tests/testUi'

const ok = <T>(data: T): Reply<T> => ({ ok: true, data, msg: '' })
const refusal = (msg: string): Reply<never> => ({
  ok: false,
  why: 'refused',
  code: 0,
  msg,
  isTold: false,
})

const shape = (id: number): Shape => ({
  id,
  named: `s${id}`,
  title: `版型${id}`,
  cover_path: '',
  interior: ['黑', '米'].map((title, i) => ({
    title,
    cover_path: '',
    product_id: id,
    view: [{ image_path: `car${id}${i}.jpg`, image_seat_path: `seats${id}${i}.png` }],
  })),
})
const plan = (id: number) => ({ id, named: `p${id}`, title: `方案${id}`, price: 100 + id, cover_path: '' })
const choice = (part: string, view: string) =>
  ({
    attr_name2: view,
    attr_name3: part,
    attr_name4: 'pi',
    attr_id5: 1,
    image_path: `${view}-${part}.png`,
  }) as SchemeChoice
const scheme = (title: string, more: Partial<Scheme> = {}): Scheme => ({
  title,
  cover_path: '',
  colorGroup: ['am', 'bm', 'zt', 'zk'].flatMap((part) => [choice(part, 'qp'), choice(part, 'hp')]),
  productColor: [
    { productColorImage: [{ image_path: `${title}-back.png`, image_seat_path: `${title}-front.png` }] },
  ],
  ...more,
})

function open(of: 'seat' | 'wheel', categories?: Category[]) {
  const { ui, toasts: told } = testUi()
  const server = {
    shapes: vi.fn(async () => ok([shape(1), shape(2)])),
    categories: vi.fn(async (): Promise<Reply<Category[]>> =>
      ok(categories ?? [{ title: '皮', plans: [plan(1), plan(2)] }]),
    ),
    schemes: vi.fn(async (): Promise<Reply<Scheme[]>> => ok([scheme('甲'), scheme('乙')])),
    colours: vi.fn(async () =>
      ok({ data: [1, 2].map((id) => ({ id, named: `c${id}`, title: `色${id}`, cover_path: '' })) }),
    ),
  }
  const editor = useCoverEditor({
    product: products[of],
    generation: 1,
    server,
    ui,
    saved: async (path) => path,
    refused: (word) => void told.push(word),
    onStock: () => {},
    onLook: () => {},
    beforePlans: async () => () => {},
  })
  const share = () => {
    const current = editor.look()
    return current.ok ? coverRecord(products[of], current.look, {} as UserInfo) : current.text
  }
  const tap = async (action: () => unknown) => {
    action()
    await vi.advanceTimersByTimeAsync(1000)
  }
  return { editor, server, told, share, tap }
}
beforeEach(() => {
  vi.useFakeTimers()
  cdn.missing.clear()
  cdn.late = undefined
})

test('a look dressed part by part keeps its list when the car takes another colour', async () => {
  const { editor, share, tap } = open('seat')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  await tap(editor.parts.enter)
  await tap(() => editor.parts.setColour(1))
  await tap(() => editor.car.setStock(1))
  expect(share()).toMatchObject({
    type: 'diy',
    detail_img: { back: expect.stringContaining('car11.jpg'), front: expect.stringContaining('seats11.png') },
    list_arr: [
      { attr_name3: 'zt', attr_title5: '色2', attr_id5: 2 },
      { attr_name3: 'zk' },
      { attr_name3: 'am' },
      {},
    ],
  })
})

test.each<[string, string, (editor: ReturnType<typeof open>['editor'], index: number) => unknown]>([
  ['scheme', '乙-back', ({ plans }, index) => plans.setScheme(index)],
  ['car colour', 'car11', ({ car }, index) => car.setStock(index)],
  ['part’s colour', '-c2', ({ parts }, index) => parts.setColour(index)],
])('a %s that was overtaken never shows, however late its pictures come', async (_, of, choose) => {
  const { editor, share, tap } = open('seat')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  if (of === '-c2') await tap(editor.parts.enter)
  await tap(() => choose(editor, 0))
  const before = JSON.stringify([share(), editor.layers])
  let release = () => {}
  cdn.late = { of, until: new Promise((resolve) => (release = resolve)) }
  await tap(() => choose(editor, 1))
  await tap(() => choose(editor, 0))
  await tap(release)
  expect(JSON.stringify([share(), editor.layers])).toBe(before)
})

test('a colour tapped a moment ago is on before another part opens or the look is shared', async () => {
  const { editor, share, tap } = open('seat')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  await tap(editor.parts.enter)
  editor.parts.setColour(1)
  await tap(() => editor.parts.setPart(1))
  expect(editor.parts.index).toBe(1)
  editor.parts.setColour(1)
  expect(await editor.settled()).toBe(true)
  expect(share()).toMatchObject({ list_arr: [{ attr_id5: 2 }, { attr_id5: 2 }, { attr_id5: 1 }, {}] })
})

test('another shape wears nothing, whatever still arrives for the one before', async () => {
  const { editor, server, share, tap } = open('seat')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  expect(share()).toMatchObject({ type: 'plan', plan_title: '皮 方案1', color_title: '甲', price: 101 })
  let answer = (_: Reply<Scheme[]>) => {}
  server.schemes.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  await tap(() => editor.plans.setPlan(1))
  await tap(() => editor.car.setShape(1))
  await tap(() => answer(ok([scheme('迟')])))
  expect(share()).toBe('请选择方案')
  expect(editor.layers.map(({ src }) => src)).toEqual(['car20.jpg', 'seats20.png'])
})

test('parts are taken from the plan that is on its way, once it has come', async () => {
  const { editor, server, told, share, tap } = open('seat')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  let answer = (_: Reply<Scheme[]>) => {}
  server.schemes.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  await tap(() => editor.plans.setPlan(1))
  await tap(editor.parts.enter)
  expect([told, editor.plans.markedPlan, editor.taps.underWay('plan')]).toEqual([[], 0, 1])
  expect(share()).toMatchObject({ type: 'plan', plan_title: '皮 方案1', color_title: '甲' })
  await tap(() => answer(ok([scheme('乙')])))
  expect(share()).toMatchObject({ type: 'diy', plan_title: '皮 方案2', color_title: '乙' })
})

test('the same scheme tapped again takes the parts off, in the picture and in what is shared', async () => {
  const { editor, share, tap } = open('wheel')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  await tap(editor.parts.enter)
  expect(share()).toMatchObject({ type: 'diy', front_img: [] })
  expect(editor.plans.markedScheme).toBe(0)
  await tap(() => editor.parts.setColour(1))
  expect([editor.plans.markedScheme, editor.plans.schemeTitle]).toEqual([-1, undefined])
  await tap(() => editor.plans.setScheme(0))
  expect([editor.plans.markedScheme, editor.plans.schemeTitle]).toEqual([0, '甲'])
  expect(share()).toMatchObject({
    type: 'plan',
    plan_title: '方案1',
    front_img: expect.stringContaining('甲-front'),
  })
  expect(editor.layers.map(({ src }) => src)).toEqual(['car10.jpg', '甲-back.png', '甲-front.png'])
})

test('after an empty category, a refusal or a scheme without pictures the next tap works', async () => {
  const { editor, server, told, share, tap } = open('seat', [
    { title: '皮', plans: [plan(1), plan(2)] },
    { title: '冰丝', plans: [] },
  ])
  await tap(editor.car.start)
  server.categories.mockResolvedValueOnce(refusal('维护中'))
  await tap(editor.plans.open)
  await tap(editor.plans.open)
  await tap(() => editor.plans.setCategory(1))
  expect(editor.plans.categoryIndex).toBe(0)
  server.schemes.mockResolvedValueOnce(refusal('无权查看')).mockResolvedValueOnce(ok([]))
  for (let taps = 0; taps < 2; taps++) {
    await tap(() => editor.plans.setPlan(1))
    expect(share()).toMatchObject({ plan_title: '皮 方案1' })
  }
  server.schemes.mockResolvedValueOnce(ok([scheme('预告', { productColor: [] }), scheme('丙')]))
  await tap(() => editor.plans.setPlan(1))
  expect(share()).toMatchObject({ plan_title: '皮 方案1' })
  // Its other schemes are on offer all the same.
  await tap(() => editor.plans.setScheme(1))
  expect(share()).toMatchObject({ plan_title: '皮 方案2', color_title: '丙' })
  expect(told).toEqual(['维护中', '该分类暂无数据', '无权查看', '该方案暂无配色', '该颜色暂无数据'])
})

test('a colour without its picture is told, and the next one is named again', async () => {
  const { editor, share, told, tap } = open('seat')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  await tap(editor.parts.enter)
  cdn.missing.add('-hp-zt-pi-c2')
  await tap(() => editor.parts.setColour(1))
  expect([told, editor.parts.isColourNamed]).toEqual([['该颜色暂无效果图'], false])
  expect(share()).toMatchObject({
    back_img: ['/static/images/nullBg.png', expect.anything(), expect.anything(), expect.anything()],
    front_img: [
      expect.stringContaining('-qp-zt-pi-c2.png'),
      expect.anything(),
      expect.anything(),
      expect.anything(),
    ],
  })
  await tap(() => editor.parts.setColour(0))
  expect(editor.parts.isColourNamed).toBe(true)
})
