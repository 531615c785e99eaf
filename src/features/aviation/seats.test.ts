import { expect, test, vi } from 'vitest'
import type { Layer } from '@/engine/panorama/types'
import type { ApiResult } from '@/net/apiResult'
import type { AskSeats } from './seatRequests'
import type { AviationAttr, AviationColorScheme, SeatChoice } from './types'
import { useFlatSeats } from './useFlatSeats'
import { useSeatPanorama } from './useSeatPanorama'
import { testUi } from '../../../tests/testUi'

const attr = (named: string, id: number, next_attr_type_id?: number): AviationAttr => ({
  id,
  named,
  title: named,
  next_attr_type_id,
})
const choice = (angle: string, part: string, color: string): SeatChoice => ({
  attr_name2: 'front',
  attr_name8: angle,
  attr_name3: part,
  attr_id4: 41,
  attr_name4: 'hide',
  attr_title4: 'hide',
  attr_id5: 51,
  attr_name5: color,
  attr_title5: color,
})
/** The second scheme of a plan is red. */
const scheme = (id: number, color = id % 10 ? 'red' : 'black'): AviationColorScheme => ({
  id,
  title: `scheme ${id}`,
  cover_path: '',
  colorGroup: ['face', 'side'].flatMap((angle) => [
    choice(angle, 'body', color),
    choice(angle, 'piping', color),
  ]),
})
const plan = (id: number) => ({ id, named: `p${id}`, title: '', cover_path: '' })

const ATTRS: Record<string, AviationAttr[]> = {
  undefined: [attr('front', 21)],
  8: [attr('face', 81, 3), attr('side', 82, 3)],
  3: [attr('body', 31, 4), attr('piping', 32, 4)],
  4: [attr('hide', 41, 5)],
  5: [attr('black', 51), attr('red', 52)],
}
const DATA: Record<string, (question: Record<string, unknown>) => unknown> = {
  getAviationInteriors: () => ({ views: [attr('sand', 1), attr('mist', 2)] }),
  getAviationInterior: ({ id }) => ({ view: [{ interior_id: id }], seats: [] }),
  getAviationPlans: () => [
    { title: 'first', plans: [plan(1), plan(2)] },
    { title: 'empty', plans: [] },
  ],
  getAviationColors: ({ plan_id }) => [scheme(Number(plan_id) * 10), scheme(Number(plan_id) * 10 + 1)],
  getAviationAttrs: ({ need_attr_type }) => ATTRS[String(need_attr_type)],
}

function open() {
  /** Answers that the next questions get in place of the shop's; a promise keeps one back. */
  const next: (Promise<unknown> | Partial<ApiResult<unknown>>)[] = []
  const { ui, toasts } = testUi()
  const ask = vi.fn(async (name: string, question: Record<string, unknown>) => {
    const special = next.shift()
    if (special && !(special instanceof Promise)) return special
    await special
    return { ok: true, data: structuredClone(DATA[name]!(question)), msg: '' }
  })
  const shown = new Map<string, string>()
  const show = (layer: Layer) => shown.set(layer.key, layer.prefix.replace(/^.*\/product\/9\//, ''))
  const launch = {
    product_id: '9',
    product_named: 'seat',
    brand_named: 'b',
    car_named: 'c',
    year_named: '1',
    seat_id: '5',
  }
  const harness = { launch, ask: ask as unknown as AskSeats, ui }
  const seats = useSeatPanorama({
    ...harness,
    loadAccount: () => Promise.resolve(true),
    panorama: {
      build: (layers) => Promise.resolve(layers.forEach(show)).then(() => true),
      swap: (layers) => Promise.resolve(layers.forEach(show)).then(() => true),
      show: () => {},
      fillGaps: () => Promise.resolve(),
    },
  })
  /** Pictures that the CDN lacks, by a part of their addresses. */
  const cdn = { lacks: 'nothing' }
  const load = (addresses: string[]) =>
    Promise.resolve(addresses.map((address) => !address.includes(cdn.lacks)))
  const flat = useFlatSeats({ ...harness, bases: () => [], load })
  return { seats, flat, shown, toasts, next, ask, cdn }
}
const refused = { ok: false, reason: 'refused', code: 0, msg: '暂停', isReported: false } as const

/** The marks of series, plan and scheme. */
const marks = ({ markOf }: ReturnType<typeof useSeatPanorama>) =>
  (['series', 'plan', 'scheme'] as const).map(markOf)

test('of two plans tapped quickly the later one is shown, whoever answers last', async () => {
  const { seats, shown, next } = open()
  await seats.start()
  expect(shown.get('plan_imgs0')).toBe('1/10/0/cube')
  await seats.set('plan', 1)
  let answer = () => {}
  next.push(new Promise<void>((resolve) => (answer = resolve)))
  const first = seats.set('plan', 0)
  expect([marks(seats), seats.loadingAt('plan')]).toEqual([[0, 1, 0], 0])
  await seats.set('scheme', 1)
  answer()
  await first
  // The scheme belongs to the plan in the picture, not to the one that never came.
  expect(shown.get('plan_imgs1')).toBe('2/21/1/cube')
  expect([marks(seats), seats.loadingAt('plan')]).toEqual([[0, 1, 1], -1])
})

test('what was refused can be tapped again, and the marks show what is in the picture', async () => {
  const { seats, toasts, next, shown } = open()
  await seats.start()
  next.push(refused, refused)
  await seats.set('plan', 1)
  await seats.setInterior(1)
  expect(toasts).toEqual(['暂停', '暂停'])
  await seats.set('series', 1)
  expect(toasts.at(-1)).toBe('暂无授权方案数据')
  expect([marks(seats), seats.interior]).toEqual([[0, 0, 0], 0])
  await seats.set('plan', 1)
  await seats.setInterior(1)
  expect([shown.get('plan_imgs0'), shown.get('seat_interior')]).toEqual(['2/20/0/cube', 'interior/2/0/cube_'])
  expect([marks(seats), seats.interior]).toEqual([[0, 1, 0], 1])
})

test('a start that failed goes on where it stopped', async () => {
  const { seats, toasts, next, ask } = open()
  next.push({ ok: true, data: DATA.getAviationInteriors!({}), msg: '' }, { ...refused, msg: '' })
  await seats.start()
  expect(toasts).toEqual(['获取内饰颜色数据失败'])
  expect(seats).toMatchObject({ failure: { reason: 'refused' }, interior: -1, look: undefined })
  await seats.setInterior(1)
  expect(seats).toMatchObject({ failure: undefined, interior: 1, look: { scheme: { id: 10 } } })
  expect(ask.mock.calls.filter(([name]) => name === 'getAviationInteriors')).toHaveLength(1)
})

test('a colour chosen at one angle is there at the others, until another scheme is chosen', async () => {
  const { seats, flat, ask } = open()
  await seats.start()
  await flat.open(seats.look!)
  const names = () => flat.pictures.map((address) => address.replace(/^.*\/product\/9\//, ''))
  expect(names()).toEqual([
    '0/hy-b-c-1-seat-p1-front-face-body-hide-black.png',
    '0/hy-b-c-1-seat-p1-front-face-piping-hide-black.png',
  ])
  await flat.set('angle', 1)
  flat.setColor(1)
  // What was tapped before comes first.
  await flat.set('angle', 0)
  expect(names()[0]).toBe('0/hy-b-c-1-seat-p1-front-face-body-hide-red.png')
  expect(flat.markOf('color')).toBe(1)

  const asked = ask.mock.calls.length
  await flat.open(seats.look!)
  expect(ask.mock.calls).toHaveLength(asked)
  await seats.set('scheme', 1)
  await flat.open(seats.look!)
  expect(names()[1]).toBe('0/hy-b-c-1-seat-p1-front-face-piping-hide-red.png')
  await seats.set('plan', 1)
  await flat.open(seats.look!)
  expect(names()[0]).toBe('0/hy-b-c-1-seat-p2-front-face-body-hide-black.png')
})

test('a colour without its own picture leaves the old one; angles open with what came', async () => {
  const { seats, flat, toasts, cdn } = open()
  await seats.start()
  await flat.open(seats.look!)
  cdn.lacks = 'body-hide-red'
  const before = [...flat.pictures]
  flat.setColor(1)
  await flat.set('part', 0)
  expect([flat.pictures, flat.markOf('color'), toasts]).toEqual([before, 0, ['无座椅底图', '图片缺失']])
  expect(seats.schemes.some(flat.isRecolored)).toBe(false)
  cdn.lacks = 'side-body'
  await flat.set('angle', 1)
  expect([flat.markOf('angle'), flat.pictures.length]).toEqual([1, 2])

  // What can be lost is a colour of the plan on screen.
  cdn.lacks = 'nothing'
  flat.setColor(1)
  await flat.set('part', 1)
  expect(seats.schemes.some(flat.isRecolored)).toBe(true)
  await seats.set('plan', 1)
  expect(seats.schemes.some(flat.isRecolored)).toBe(false)
})

test('a part whose material is no longer offered keeps it, without a mark', async () => {
  const { seats, flat, next } = open()
  await seats.start()
  await flat.open(seats.look!)
  const before = [...flat.pictures]
  next.push({ ok: true, data: [attr('cloth', 42, 5)], msg: '' })
  await flat.set('part', 1)
  expect([flat.markOf('part'), flat.markOf('material'), flat.loadingAt('material')]).toEqual([1, -1, -1])
  expect([flat.path.color, flat.pictures]).toEqual([undefined, before])
})

test('until all that a choice needs has come, the seat before stands there with its marks', async () => {
  const { seats, flat, toasts, next } = open()
  await seats.start()
  await flat.open(seats.look!)
  next.push(refused)
  await flat.set('angle', 1)
  expect(toasts.at(-1)).toBe('暂停')
  expect([flat.markOf('angle'), flat.path.part!.items.length, flat.pictures[0]]).toEqual([
    0,
    2,
    expect.stringContaining('front-face'),
  ])
  await flat.set('angle', 1)
  expect([flat.markOf('angle'), flat.pictures[0]]).toEqual([1, expect.stringContaining('front-side')])
})

test('a row without a combination says so; asking again is offered only where that can help', async () => {
  const { seats, flat, next } = open()
  await seats.start()
  next.push({ ok: true, data: [attr('rear', 22)], msg: '' })
  await flat.open(seats.look!)
  expect(flat.failure).toEqual({ nothing: '该最佳配色的face无搭配数据' })
  next.push(refused)
  await flat.again()
  expect(flat.failure).toEqual({ reason: 'refused' })
  await flat.again()
  expect([flat.failure, flat.pictures.length]).toEqual([undefined, 2])
})
