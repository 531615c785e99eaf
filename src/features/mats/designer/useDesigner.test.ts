/*
 * Checks the mat designer step by step against a small fake server: which requests it sends, which
 * choices survive another car or area, and what stays on screen when data or pictures fail. The
 * start helper builds a designer, finishes its start and hands out the request log, the messages
 * and the answers, which a test can replace later. Pictures fail in two ways through the shared
 * cdn sets: a missing one is accepted as absent, a lost one counts as a network error.
 */
import { beforeEach, expect, test, vi } from 'vitest'

vi.mock('@/features/editor2d/pictures', () => import('../../../../tests/fakeImages'))

import { NO_LAYER } from '@/features/editor2d/schemeLayers'
import { NETWORK_ERROR } from '@/net/apiResult'
import { cdn, loadImages } from '../../../../tests/fakeImages'
import { designerList } from './list'
import { useDesigner } from './useDesigner'
import { testUi } from '../../../../tests/testUi'

const option = (id: number, named: string, price = 0) => ({ id, named, title: named, cover_path: '', price })
const colors = [option(51, 'hei'), option(52, 'zong')]
/**
 * The default path applies to undefined only, so a test that passes null gets a car without a
 * picture.
 */
const car = (id: number, named: string, image_path: string | null = 'floor.jpg') => ({
  ...option(id, named),
  carType: { named: 'suv' },
  interior: [{ id: id * 10, title: '黑', cover_path: '', view: [{ image_path }] }],
})
const series = (id: number, is_highside?: number) => ({ id, title: String(id), is_highside })
const area = (id: number, named: string, ...mat_series: ReturnType<typeof series>[]) => ({
  id,
  named,
  title: named,
  mat_series,
})

/** All lists of the fake server. The key is the last level that was chosen. */
const LISTS: Record<string, object[]> = {
  series: [option(1, 'mrys')],
  pattern: [option(2, 'pi', 300), option(3, 'rong', 200)],
  material: [option(4, 'ling wen', 500), option(5, 'tan', 700)],
  texture: [
    { ...option(30, 'black'), data: colors },
    { ...option(31, 'empty'), data: [] },
  ],
}

// The sets are shared by the tests here, so a picture lost in one test would otherwise stay lost
// in the next.
beforeEach(() => {
  cdn.missing.clear()
  cdn.lost.clear()
})

async function start(
  change: {
    cars?: object[]
    areas?: object[]
    lists?: typeof LISTS
    refuses?: (name: string) => boolean
  } = {},
) {
  const lists = { ...LISTS, ...change.lists }
  const requests: [string, Record<string, unknown> | undefined][] = []
  const { ui, toasts } = testUi()
  const areas = change.areas ?? [
    area(234, 'dc', series(7)),
    area(233, 'mc', series(8)),
    area(232, 'gb', series(9)),
  ]
  const answers: Record<string, (body: Record<string, unknown>) => unknown> = {
    getMatData: () => change.cars ?? [car(1, 'a'), car(2, 'b')],
    getMatParts: () => ({ list: areas }),
    // A body also carries the choices above the last one, so the deepest level must be looked for
    // first. With pattern 1 and material 2 the answer is the material list, 'ling wen' and 'tan';
    // without any of the three levels it is the series list.
    getMatAttrs: (body) => ({
      data: lists[['texture', 'material', 'pattern'].find((level) => level in body) ?? 'series'],
    }),
    // Every part in the request adds 1000, so the total tells how many parts were priced, whatever
    // their options cost.
    priceType: ({ attrs }) => ({ price: { price: 1000 * (JSON.parse(attrs as string) as object[]).length } }),
  }
  const designer = useDesigner({
    ask: ((name: string, body: Record<string, unknown>) => {
      requests.push([name, body])
      if (change.refuses?.(name))
        return Promise.resolve({ ok: false, reason: 'refused', msg: '', isReported: false })
      return Promise.resolve({ ok: true, data: answers[name]!(body), msg: '' })
    }) as never,
    ui,
    hasFamilies: true,
    downloadImage: async (path) => ((await loadImages([path]))[0] ? path : false),
    onRefused: (message) => toasts.push(message),
  })
  await designer.start()
  return { designer, answers, requests, toasts }
}

test('opening an area applies its first entries, and the next car keeps the choices', async () => {
  const { designer, requests } = await start()
  await designer.openArea(0)
  const file = (car: string, color: string) =>
    expect.stringMatching(`/jd-suv-${car}-tyfa-zj-dc-mrys-pi-ling wen-${color}.png$`)
  expect(designer.layers[1]!.src).toEqual(file('a', 'hei'))
  const levels = requests.filter(([name]) => name === 'getMatAttrs').map(([, body]) => body)
  // current_id repeats the id chosen last, and the choices above it stay in the body. Colors need
  // no request of their own, as they come inside the families.
  expect(levels).toEqual([
    { mat_series_id: 7 },
    { mat_series_id: 7, current_id: 1, pattern: 1 },
    { mat_series_id: 7, current_id: 2, pattern: 1, material: 2 },
    { mat_series_id: 7, current_id: 4, pattern: 1, material: 2, texture: 4, is_color_series: 1 },
  ])
  designer.setColor(1)
  await designer.openArea(1)
  expect(designer.total).toBe(2000)
  // The bottom shows the price of its texture 'ling wen', 500, the other part that of its material
  // 'pi', 300. The total comes from the server and isn't their sum.
  expect(designerList(designer.parts, designer.total)).toMatchObject({
    groups: [
      {
        rows: [
          { length: 5, 4: { value: '￥500' } },
          { length: 5, 3: { value: '￥300' } },
        ],
      },
    ],
    total: '参考价：￥2000',
  })

  void designer.setCar(1)
  await designer.settled()
  expect([designer.total, designer.layers.length]).toEqual([0, 1])
  await designer.openArea(0)
  expect(designer.layers[1]!.src).toEqual(file('b', 'zong'))
  expect(designer.total).toBe(1000)
})

test('a part without a picture is listed and priced, but not drawn', async () => {
  cdn.missing.add('hei')
  const { designer, toasts } = await start()
  await designer.openArea(0)
  expect(designer.parts[0]!.layer).toBe(NO_LAYER)
  expect(designer.layers).toHaveLength(1)
  expect(toasts).toEqual(['该颜色暂无效果图'])
  expect(designerList(designer.parts, 1000).groups[0]!.rows).toHaveLength(1)
})

test('if the picture of a color is lost, the part stays unchanged, and the next tap loads it again', async () => {
  const { designer, toasts } = await start()
  await designer.openArea(0)
  const look = () => [designer.layers[1]!.src, designer.total, designer.markOf('color')]
  const before = look()
  cdn.lost.add('zong')
  designer.setColor(1)
  expect(await designer.settled()).toBe(false)
  expect([look(), toasts]).toEqual([before, [NETWORK_ERROR]])
  cdn.lost.clear()
  designer.setColor(1)
  await designer.settled()
  expect(look()).toEqual([expect.stringContaining('-zong.png'), 1000, 1])
})

// A list's key is the level chosen before it, so an empty material list means that no textures
// come back, and an empty texture list that no color families do.
test.each([
  [{ lists: { material: [] } }, '没有数据'],
  [{ lists: { texture: [] } }, '没有色系数据'],
  [{ lists: { texture: [{ ...option(31, 'empty'), data: [] }] } }, '该色系没有颜色数据'],
  [{ areas: [area(234, 'dc')] }, '未授权系列数据'],
])('an empty list shows a message: %j', async (change, message) => {
  const { designer, toasts } = await start(change as never)
  await designer.openArea(0)
  expect(toasts).toEqual([message])
  expect(designer.layers).toHaveLength(1)
  expect(designer.part?.layer).toBeUndefined()
})

test('a refused request leaves the mat unchanged, also after opening another area', async () => {
  let refused = ''
  const { designer } = await start({ refuses: (name) => name === refused })
  refused = 'priceType'
  await designer.openArea(0)
  expect([designer.total, designer.layers.length]).toEqual([0, 1])
  refused = ''
  // The refused price left the area open but undressed; this tap finishes it with the second
  // color.
  designer.setColor(1)
  await designer.settled()
  const look = () => [designer.total, designer.layers[1]?.src, designer.markOf('material')]
  const before = look()
  expect(before).toEqual([1000, expect.stringContaining('pi-ling wen-zong'), 0])

  refused = 'getMatAttrs'
  await designer.set('material', 1)
  await designer.openArea(1)
  await designer.openArea(0)
  // Neither the refused material nor the visit to the other area may leave a half-made choice in
  // the marks.
  expect(look()).toEqual(before)
  refused = ''
  await designer.set('material', 1)
  // Texture and color carry over because the lists below the new material contain them too.
  expect(look()).toEqual([1000, expect.stringContaining('rong-ling wen-zong'), 1])
})

test.each([null, { price: null }])('a mat without a price is applied: %j', async (price) => {
  const { designer, answers, toasts } = await start()
  await designer.openArea(0)
  answers.priceType = () => price
  await designer.openArea(1)
  // Three layers are the floor and both parts; a price that is absent counts as 0 and shows no
  // message.
  expect([designer.total, designer.layers.length, toasts]).toEqual([0, 3, []])
})

test('another car shows its clips again, but hidden seats stay hidden', async () => {
  const cars = [car(1, 'a'), car(2, 'b')].map((car) => ({ ...car, buckle_image_path: 'clips.png' }))
  const { designer } = await start({ cars })
  await designer.openArea(1)
  const areClipsHidden = () => designer.layers.find(({ src }) => src.endsWith('clips.png'))?.hidden
  designer.isTopShown = designer.areSeatsShown = false
  // The layers may follow the switches with a delay, so the test waits until the clips are hidden
  // before it changes the car; otherwise their return would prove nothing.
  await vi.waitFor(() => expect(areClipsHidden()).toBe(true))
  await designer.setCar(1)
  expect([areClipsHidden(), designer.areSeatsShown]).toEqual([false, false])
})

test('the high side is left out if the first series has none', async () => {
  const { designer } = await start({ areas: [area(234, 'dc', series(7, 0)), area(232, 'gb', series(9))] })
  expect(designer.parts.map(({ area }) => area.named)).toEqual(['dc'])
})

test.each([null, ''])(
  'a car without a picture is not shown, but another one can be chosen: %j',
  async (path) => {
    const { designer, toasts } = await start({ cars: [car(1, 'a', path), car(2, 'b'), car(3, 'c', path)] })
    // splice(0) also empties the messages, so the last check sees only that of the third car,
    // which isn't taken over while car 2 stays.
    expect([designer.failure, toasts.splice(0)]).toEqual(['nothing', ['该车型暂无效果图']])
    cdn.lost.add('floor')
    await designer.setCar(1)
    expect(designer.failure).toBe('lost')
    cdn.lost.clear()
    await designer.retryPhoto()
    await designer.setCar(2)
    expect([designer.car?.id, designer.layers.length, toasts]).toEqual([2, 1, ['该车型暂无效果图']])
  },
)
