import { expect, test, vi } from 'vitest'
import type { Layer } from '@/engine/panorama/types'
import type { Reply } from '@/net/reply'
import type { AskSeats } from './steps'
import type { AviationAttr, AviationColorScheme, SeatChoice } from './types'
import { useFlatSeats } from './useFlatSeats'
import { useSeatPanorama } from './useSeatPanorama'

const attr = (named: string, id: number, next_attr_type_id?: number): AviationAttr => ({
  id,
  named,
  title: named,
  next_attr_type_id,
})
const choice = (angle: string, part: string): SeatChoice => ({
  attr_name2: 'front',
  attr_name8: angle,
  attr_name3: part,
  attr_id4: 41,
  attr_name4: 'hide',
  attr_title4: 'hide',
  attr_id5: 51,
  attr_name5: 'black',
  attr_title5: 'black',
})
const scheme = (id: number): AviationColorScheme => ({
  id,
  title: `scheme ${id}`,
  cover_path: '',
  colorGroup: ['face', 'side'].flatMap((angle) => [choice(angle, 'body'), choice(angle, 'piping')]),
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
  const next: (Promise<unknown> | Partial<Reply<unknown>>)[] = []
  const toasts: string[] = []
  const close = () => {}
  const ui = {
    busy: () => close,
    progress: () => close,
    toast: (word: string) => void toasts.push(word),
    ask: () => Promise.resolve(true),
  }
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
  const desk = { launch, ask: ask as unknown as AskSeats, ui }
  const seats = useSeatPanorama({
    ...desk,
    loadAccount: () => Promise.resolve(true),
    panorama: {
      build: (layers) => Promise.resolve(layers.forEach(show)).then(() => true),
      swap: (layers) => Promise.resolve(layers.forEach(show)).then(() => true),
      show: () => {},
    },
  })
  const load = (addresses: string[]) => Promise.resolve(addresses.map(() => true))
  const flat = useFlatSeats({ ...desk, bases: () => [], load })
  return { seats, flat, shown, toasts, next, ask }
}
const refused = { ok: false, why: 'refused', code: 0, msg: '暂停', isTold: false } as const

test('of two plans tapped quickly the later one is shown, whoever answers last', async () => {
  const { seats, shown, next } = open()
  await seats.start()
  expect(shown.get('plan_imgs0')).toBe('1/10/0/cube')
  await seats.setPlan(1)
  let answer = () => {}
  next.push(new Promise<void>((resolve) => (answer = resolve)))
  const first = seats.setPlan(0)
  await seats.setScheme(1)
  answer()
  await first
  // The scheme belongs to the plan in the picture, not to the one that never came.
  expect(shown.get('plan_imgs1')).toBe('2/21/1/cube')
  expect(seats.view).toMatchObject({ planIndex: 1, schemeIndex: 1, look: { plan: { id: 2 } } })
})

test('what was refused can be tapped again, and the marks show what is in the picture', async () => {
  const { seats, toasts, next, shown } = open()
  await seats.start()
  next.push(refused, refused)
  await seats.setPlan(1)
  await seats.setInterior(1)
  expect(toasts).toEqual(['暂停', '暂停'])
  expect(seats.view).toMatchObject({ planIndex: 0, schemeIndex: 0, interiorIndex: 0 })
  await seats.setSeries(1)
  expect(toasts.at(-1)).toBe('暂无授权方案数据')
  expect(seats.view).toMatchObject({ seriesIndex: 1, planIndex: -1, look: { plan: { id: 1 } } })
  await seats.setPlan(1)
  await seats.setInterior(1)
  expect([shown.get('plan_imgs0'), shown.get('seat_interior')]).toEqual(['2/20/0/cube', 'interior/2/0/cube_'])
})

test('a start that failed goes on where it stopped', async () => {
  const { seats, toasts, next, ask } = open()
  next.push({ ok: true, data: DATA.getAviationInteriors!({}), msg: '' }, { ...refused, msg: '' })
  await seats.start()
  expect(toasts).toEqual(['获取内饰颜色数据失败'])
  expect(seats.view).toMatchObject({ isStarting: false, interiorIndex: -1, look: undefined })
  await seats.setInterior(1)
  expect(seats.view).toMatchObject({ interiorIndex: 1, look: { scheme: { id: 10 } } })
  expect(ask.mock.calls.filter(([name]) => name === 'getAviationInteriors')).toHaveLength(1)
})

test('a colour chosen at one angle is there at the others, until another plan is chosen', async () => {
  const { seats, flat, ask } = open()
  await seats.start()
  await flat.open(seats.view.look!)
  const names = () => flat.view.pictures.map((address) => address.replace(/^.*\/product\/9\//, ''))
  expect(names()).toEqual([
    '0/hy-b-c-1-seat-p1-front-face-body-hide-black.png',
    '0/hy-b-c-1-seat-p1-front-face-piping-hide-black.png',
  ])
  await flat.setAngle(1)
  await flat.setColour(1)
  expect(names()[0]).toBe('1/hy-b-c-1-seat-p1-front-side-body-hide-red.png')
  await flat.setAngle(0)
  expect(names()[0]).toBe('0/hy-b-c-1-seat-p1-front-face-body-hide-red.png')
  expect(flat.view.colours.index).toBe(1)

  const asked = ask.mock.calls.length
  await flat.open(seats.view.look!)
  expect(ask.mock.calls).toHaveLength(asked)
  await seats.setPlan(1)
  await flat.open(seats.view.look!)
  expect(names()[0]).toBe('0/hy-b-c-1-seat-p2-front-face-body-hide-black.png')
})

test('an angle whose parts never came can be tapped again', async () => {
  const { seats, flat, toasts, next } = open()
  await seats.start()
  await flat.open(seats.view.look!)
  next.push(refused)
  await flat.setAngle(1)
  expect(toasts.at(-1)).toBe('暂停')
  expect(flat.view.parts.list).toEqual([])
  await flat.setAngle(1)
  expect(flat.view.parts.list).toHaveLength(2)
})
