/*
 * Runs the panorama composable and the flat picture composable together against an in-memory
 * server and CDN. `open` builds both around one `ask` mock, so a test can queue special responses
 * in `next`, act through `seats` and `flat`, and then check picture addresses, marks and toasts.
 * The flat side takes its input from `seats.look`, so tests of it call `seats.start` first. The
 * canned data tables are shared between tests, while `next`, `shown` and `cdn` are made anew by
 * each `open` call.
 */
import { expect, test, vi } from 'vitest'
import type { Layer } from '@/engine/panorama/types'
import { noResponse, type ApiResult } from '@/net/apiResult'
import type { AskSeats } from './seatRequests'
import type { AviationAttr, AviationColorScheme, SeatChoice } from './types'
import { useFlatSeats } from './useFlatSeats'
import { priceOf, useSeatPanorama } from './useSeatPanorama'
import { testUi } from '../../../tests/testUi'

const attr = (named: string, id: number, next_attr_type_id?: number): AviationAttr => ({
  id,
  named,
  title: named,
  next_attr_type_id,
})
/**
 * Row and material are the same in each choice, so only angle, part and color tell the pictures
 * apart. `attr_title2` and `attr_title3` are left out, so the message for a missing picture has no
 * prefix.
 */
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
/** Creates a color scheme. The second one of each plan is red. */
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

/**
 * Keyed by `need_attr_type` as text. The row request sends none, so `String(undefined)` finds the
 * first list; from there the types lead from 8 (angles) to 3 (parts), 4 (materials) and 5
 * (colors).
 */
const ATTRS: Record<string, AviationAttr[]> = {
  undefined: [attr('front', 21)],
  8: [attr('face', 81, 3), attr('side', 82, 3)],
  3: [attr('body', 31, 4), attr('piping', 32, 4)],
  4: [attr('hide', 41, 5)],
  5: [attr('black', 51), attr('red', 52)],
}
const DATA: Record<string, (params: Record<string, unknown>) => unknown> = {
  getAviationInteriors: () => ({ views: [attr('sand', 1), attr('mist', 2)] }),
  getAviationInterior: ({ id }) => ({ data: { view: [{ interior_id: id }], seats: [] } }),
  getAviationPlans: () => [
    { title: 'first', plans: [plan(1), plan(2)] },
    { title: 'empty', plans: null },
  ],
  // Scheme ids carry their plan: plan 2 gets 20 and 21, so an address such as `2/21/1/cube` proves
  // which plan and scheme were drawn.
  getAviationColors: ({ plan_id }) => [scheme(Number(plan_id) * 10), scheme(Number(plan_id) * 10 + 1)],
  getAviationAttrs: ({ need_attr_type }) => ({ data: ATTRS[String(need_attr_type)] }),
}

function open() {
  /** Results of the next requests in place of the usual ones. A promise delays the usual result. */
  const next: (Promise<unknown> | Partial<ApiResult<unknown>>)[] = []
  const { ui, toasts, loadings } = testUi()
  const ask = vi.fn(async (name: string, params: Record<string, unknown>) => {
    // Each request takes one entry, in the order in which requests are sent, so a test must queue
    // its entries in that order too.
    const special = next.shift()
    if (special && !(special instanceof Promise)) return special
    await special
    return { ok: true, data: structuredClone(DATA[name]!(params)), msg: '' }
  })
  const shown = new Map<string, string>()
  // Keeps the last address of each layer key, cut off up to the product folder: `1/10/0/cube` is
  // plan 1, scheme 10, row 0.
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
  /** Pictures whose address contains `failing` can't be loaded, because they are missing or because the network is down. */
  const cdn = { failing: 'nothing', isOffline: false }
  const load = (addresses: string[]) =>
    Promise.resolve(addresses.map((address) => !address.includes(cdn.failing)))
  // Unlike `load`, which only says yes or no, this tells a missing file (`data: false`) from a
  // dead network (`noResponse`). The two lead to different messages.
  const exists = (address: string): Promise<ApiResult<boolean>> =>
    Promise.resolve(
      cdn.isOffline ? noResponse() : { ok: true, data: !address.includes(cdn.failing), msg: '' },
    )
  const close = vi.fn()
  // Without original seats the pictures are just the layers of the scheme, here two for an angle,
  // and loading the list of angles brings the toast 无座椅底图.
  const flat = useFlatSeats({ ...harness, bases: () => [], close, load, exists })
  const pressBack = () => loadings.at(-1)!.cancel!()
  return { seats, flat, close, pressBack, shown, toasts, next, ask, cdn }
}
const refused = { ok: false, reason: 'refused', code: 0, msg: '暂停', isReported: false } as const

/** The selected indexes of series, plan and scheme. */
const selected = ({ markOf }: ReturnType<typeof useSeatPanorama>) =>
  (['series', 'plan', 'scheme'] as const).map(markOf)

test('after two quick taps the second plan is shown, even if the first response arrives last', async () => {
  const { seats, shown, next } = open()
  await seats.start()
  expect(shown.get('plan_imgs0')).toBe('1/10/0/cube')
  await seats.set('plan', 1)
  let respond = () => {}
  // The executor runs at once, so `respond` is set before the request below takes this promise and
  // waits for it.
  next.push(new Promise<void>((resolve) => (respond = resolve)))
  const first = seats.set('plan', 0)
  expect([selected(seats), seats.loadingAt('plan')]).toEqual([[0, 1, 0], 0])
  await seats.set('scheme', 1)
  respond()
  await first
  // The scheme belongs to the plan on screen, not to the one whose response was late.
  expect(shown.get('plan_imgs1')).toBe('2/21/1/cube')
  expect([selected(seats), seats.loadingAt('plan')]).toEqual([[0, 1, 1], -1])
})

test('after a refused request the old entry stays selected, and a second tap works', async () => {
  const { seats, toasts, next, shown } = open()
  await seats.start()
  // One refusal is for the schemes of the second plan, the other for the second interior. The
  // plans themselves need no request, as they came with their series.
  next.push(refused, refused)
  await seats.set('plan', 1)
  await seats.setInterior(1)
  expect(toasts).toEqual(['暂停', '暂停'])
  await seats.set('series', 1)
  expect(toasts.at(-1)).toBe('暂无授权方案数据')
  expect([selected(seats), seats.interior]).toEqual([[0, 0, 0], 0])
  await seats.set('plan', 1)
  await seats.setInterior(1)
  expect([shown.get('plan_imgs0'), shown.get('seat_interior')]).toEqual(['2/20/0/cube', 'interior/2/0/cube_'])
  expect([selected(seats), seats.interior]).toEqual([[0, 1, 0], 1])
})

test('after a failed start, a retry requests only what is missing', async () => {
  const { seats, toasts, next, ask } = open()
  // The first entry is the usual list of interiors spelled out, so that the refusal hits the
  // request after it, the one for the interior's details. Its empty `msg` brings up the fallback
  // text.
  next.push({ ok: true, data: DATA.getAviationInteriors!({}), msg: '' }, { ...refused, msg: '' })
  await seats.start()
  expect(toasts).toEqual(['获取内饰颜色数据失败'])
  expect(seats).toMatchObject({ failure: { reason: 'refused' }, interior: -1, look: undefined })
  await seats.setInterior(1)
  expect(seats).toMatchObject({ failure: undefined, interior: 1, look: { scheme: { id: 10 } } })
  expect(ask.mock.calls.filter(([name]) => name === 'getAviationInteriors')).toHaveLength(1)
})

test('a color chosen at one angle applies to all angles, until another scheme is chosen', async () => {
  const { seats, flat, ask } = open()
  await seats.start()
  await flat.open(seats.look!)
  const names = () => flat.pictures.map((address) => address.replace(/^.*\/product\/9\//, ''))
  expect(names()).toEqual([
    '0/hy-b-c-1-seat-p1-front-face-body-hide-black.png',
    '0/hy-b-c-1-seat-p1-front-face-piping-hide-black.png',
  ])
  await flat.set('angle', 1)
  // Left unawaited, so the angle is tapped before the color has been applied.
  flat.setColor(1)
  // The tap on the color is handled first.
  await flat.set('angle', 0)
  expect(names()[0]).toBe('0/hy-b-c-1-seat-p1-front-face-body-hide-red.png')
  expect(flat.markOf('color')).toBe(1)

  const requestCount = ask.mock.calls.length
  await flat.open(seats.look!)
  expect(ask.mock.calls).toHaveLength(requestCount)
  // Scheme 11 is red throughout, including the piping, which recoloring the body of scheme 10 had
  // left black.
  await seats.set('scheme', 1)
  await flat.open(seats.look!)
  expect(names()[1]).toBe('0/hy-b-c-1-seat-p1-front-face-piping-hide-red.png')
  await seats.set('plan', 1)
  await flat.open(seats.look!)
  expect(names()[0]).toBe('0/hy-b-c-1-seat-p2-front-face-body-hide-black.png')
})

test('without a picture for the new color the old one stays; an angle opens with the pictures that exist', async () => {
  const { seats, flat, toasts, cdn } = open()
  await seats.start()
  await flat.open(seats.look!)
  cdn.failing = 'body-hide-red'
  const before = [...flat.pictures]
  flat.setColor(1)
  await flat.set('part', 0)
  expect([flat.pictures, flat.markOf('color'), toasts]).toEqual([before, 0, ['无座椅底图', '图片缺失']])
  cdn.isOffline = true
  flat.setColor(1)
  await flat.set('part', 0)
  expect([flat.markOf('color'), toasts.at(-1)]).toEqual([0, '网络异常，请稍后再试'])
  cdn.isOffline = false
  expect(seats.schemes.some(flat.isRecolored)).toBe(false)
  // One of the two layers is now missing at the new angle. The angle opens all the same, and both
  // addresses stay in `pictures`.
  cdn.failing = 'side-body'
  await flat.set('angle', 1)
  expect([flat.markOf('angle'), flat.pictures.length]).toEqual([1, 2])

  // Only colors of the plan on screen can be lost.
  cdn.failing = 'nothing'
  flat.setColor(1)
  await flat.set('part', 1)
  expect(seats.schemes.some(flat.isRecolored)).toBe(true)
  await seats.set('plan', 1)
  expect(seats.schemes.some(flat.isRecolored)).toBe(false)
})

test('a part keeps a material that is no longer in the list, and no entry is selected', async () => {
  const { seats, flat, next } = open()
  await seats.start()
  await flat.open(seats.look!)
  const before = [...flat.pictures]
  // Replaces the material list of the piping, for which the scheme holds `hide`. Only `cloth` is
  // offered, so the material index is -1 and no color list follows.
  next.push({ ok: true, data: { data: [attr('cloth', 42, 5)] }, msg: '' })
  await flat.set('part', 1)
  expect([flat.markOf('part'), flat.markOf('material'), flat.loadingAt('material')]).toEqual([1, -1, -1])
  expect([flat.path.color, flat.pictures]).toEqual([undefined, before])
})

test('while a new angle is incomplete, the old picture and its selected entries stay', async () => {
  const { seats, flat, toasts, next } = open()
  await seats.start()
  await flat.open(seats.look!)
  // The angle list is open already, so the refusal hits the list of parts, which is requested
  // after the pictures of the new angle have loaded.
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

test('the back key ends the loading of flat pictures: the first time it closes them, later the old picture stays', async () => {
  const { seats, flat, close, pressBack, next } = open()
  await seats.start()
  const held = new Promise(() => {})
  next.push(held)
  const first = flat.open(seats.look!)
  pressBack()
  await first
  expect(close).toHaveBeenCalledOnce()

  await flat.open(seats.look!)
  const before = [...flat.pictures]
  next.push(held)
  const second = flat.set('angle', 1)
  // Waits until a request has taken the held promise, so that the back key meets a loading that is
  // really under way.
  await vi.waitFor(() => expect(next).toEqual([]))
  pressBack()
  await second
  expect([flat.pictures, flat.markOf('angle'), flat.loadingAt('angle')]).toEqual([before, 0, -1])
  expect(close).toHaveBeenCalledOnce()
  await flat.set('angle', 1)
  expect(flat.markOf('angle')).toBe(1)
})

test('a row without combinations shows a message; a retry is offered only after a failed request', async () => {
  const { seats, flat, next } = open()
  await seats.start()
  // `colorGroup` has choices for `front` only, so the row `rear` finds none at its first angle,
  // `face`.
  next.push({ ok: true, data: { data: [attr('rear', 22)] }, msg: '' })
  await flat.open(seats.look!)
  expect(flat.failure).toEqual({ emptyMessage: '该最佳配色的face无搭配数据' })
  next.push(refused)
  // Starts again from the list of rows, so the refusal hits that request, and the failure changes
  // from a message to a reason.
  await flat.again()
  expect(flat.failure).toEqual({ reason: 'refused' })
  await flat.again()
  expect([flat.failure, flat.pictures.length]).toEqual([undefined, 2])
})

test('the price of a seat is the exact sum of its parts', () => {
  // One price is text, one is a number and one is missing: 888.8 + 99.9 = 988.7. Binary floats
  // hold neither amount exactly, so the sum needs care.
  expect(priceOf({ ...plan(1), factory_price: { zd: '888.8', jd: 99.9 } })).toBe(988.7)
})
