import { beforeEach, expect, test, vi } from 'vitest'

/** Pictures that are held back. */
const late = vi.hoisted(() => ({ of: '', until: Promise.resolve(), missing: '' }))
vi.mock('@/features/stills/pictures', () => ({
  async loadAll(addresses: string[]) {
    if (late.of && addresses.some((address) => address.includes(late.of))) await late.until
    return addresses.map((address) => !late.missing || !address.includes(late.missing))
  },
}))

import type { Question } from '@/editor/ui'
import type { HueGroupItem } from '@/features/interior/types'
import type { Ask } from '@/net/ask'
import type { Reply } from '@/net/reply'
import type { UserInfo } from '@/net/types'
import { packageRecord } from './look'
import { packageServer } from './server'
import { usePackageEditor } from './usePackageEditor'
import { testUi } from '../../../tests/testUi'

const ok = (data: unknown): Reply<unknown> => ({ ok: true, data, msg: '' })
const refusal = (msg: string): Reply<never> => ({
  ok: false,
  why: 'refused',
  code: 0,
  msg,
  isTold: false,
})

const cars = [7, 8].map((id) => ({
  id,
  named: `car-qp-${id}`,
  title: `车${id}`,
  interior: ['黑', '米'].map((title, i) => ({
    title,
    view: [{ image_path: `car${i}`, image_seat_path: `carSeats${i}`, image_cover_path: `cover${i}` }],
  })),
}))
const LINES = ['zd', 'jd', 'bt', 'ybt', 'mb']
const plan = (id: number) => ({ id, named: `p${id}`, title: `方案${id}`, price: 100, is_hue: 1, is_diy: 1 })
const scheme = (id: number, more = {}) => ({
  id,
  title: `配色${id}`,
  hue: [1, 2, 3, 9, 12].map((type) => ({ hue_type_id: type, hue_id: type * 10 })),
  part: LINES.map((named, i) => ({ id: i + 1, named, title: named })),
  productColor: [
    {
      productColorImage: [
        { image_path: `in${id}`, image_surface_path: `top${id}`, image_seat_path: `seats${id}` },
        { image_path: `trunk${id}` },
      ],
    },
  ],
  ...more,
})

/** Parts that a zone covers; ids tell them apart, seats are there in both rows. */
const item = (line: string, part: string, view = 'qp') =>
  ({
    type_named: line,
    attr_id2: view === 'qp' ? 1 : 2,
    attr_name2: view,
    attr_id3: line === 'ybt' || line === 'mb' ? 50 : part.charCodeAt(0),
    attr_name3: part,
    attr_title3: part,
    attr_id4: 4,
    attr_name4: 'pi',
    attr_name5: '黑 1',
  }) as HueGroupItem
const ITEMS: Record<number, HueGroupItem[]> = {
  1: [item('zd', 'a', 'hp'), item('zd', 'a')],
  2: [item('ybt', 'sb'), item('mb', 'sb')],
  3: [item('bt', 'b')],
  9: [item('jd', 'dc'), item('jd', 'mc')],
}
const zone = (type: number) => ({
  hue_type_id: type,
  title: `区${type}`,
  data: [0, 1].map((n) => ({
    hue_id: type * 10 + n,
    title: `色${type}${n}`,
    hueGroup: ITEMS[type],
    productHueImage: [{ image_path: `zone${type}` }, ...(type === 9 ? [{ image_path: `mat${n}` }] : [])],
  })),
})
const parts = [
  ...new Set(
    Object.values(ITEMS)
      .flat()
      .map(({ attr_id3 }) => attr_id3),
  ),
].map((id) => ({ id }))

function open(category = { id: 1, title: '整车' }) {
  const answers: Record<string, (question: Record<string, unknown>) => Reply<unknown>> = {
    getShopData: () => ok(cars),
    getShopPlans: () =>
      ok([
        { id: 5, title: '空', plans: [] },
        { ...category, plans: [plan(1), plan(2)] },
      ]),
    getShopColors: () => ok([scheme(1), scheme(2), scheme(3, { productColor: [] })]),
    getPlanHue: () => ok([zone(3), zone(1), zone(9), zone(2)]),
    getVrPartsAndOthers: () => ok({ parts, views: [{ view: { id: 1 } }] }),
    getShopAttrs: ({ need_attr_type }) => ok(attrs[Number(need_attr_type)]),
  }
  const attrs: Record<number, unknown> = {
    3: { data: [{ named: 'a', next_attr_type_id: 4 }] },
    4: { attr_type_title: '材质', data: [{ id: 3, named: 'rong' }, { id: 4, named: 'pi' }] }, // prettier-ignore
    5: {
      data: [{ data: [{ id: 1, named: '黑 1', title: '黑' }, { id: 2, named: '红', title: '红' }] }], // prettier-ignore
    },
  }
  const question = vi.fn(async (_: Question) => true)
  const { ui, toasts: told, covers } = testUi(question)
  const server = vi.fn(async (name: string, question: Record<string, unknown>) => answers[name]!(question))
  const onLook = vi.fn()
  const editor = usePackageEditor({
    generation: 1,
    product: {
      hasRows: true,
      shapeTap: 'show',
      hidesEmptyCategories: true,
      missingMs: 4000,
      texts: { noPlans: '', noLook: '请先选择方案' },
    },
    server: packageServer(server as unknown as Ask),
    ask: server as unknown as Ask,
    ui,
    saved: async (path) => path,
    refused: () => {},
    onStock: () => {},
    onLook,
    beforePlans: async () => () => {},
  })
  const tap = async (action: () => unknown) => {
    const done = action()
    await vi.advanceTimersByTimeAsync(1000)
    return done
  }
  const share = (inventory?: string) => {
    const current = editor.look()
    if (!current.ok) return current.text
    return JSON.parse(
      JSON.stringify(packageRecord(current.look, {} as UserInfo, inventory)).replace(/https?:[^"]*\//g, ''),
    )
  }
  const names = (layers = editor.stack) => layers.map(({ src }) => src.replace(/.*\//, '')).join(' ')
  const start = async () => {
    await tap(editor.car.start)
    await tap(editor.enterPlans)
  }
  return { editor, answers, told, covers, question, server, onLook, tap, share, names, start }
}
beforeEach(() => {
  vi.useFakeTimers()
  late.of = late.missing = ''
})

test('zones stand by type, each in the scheme’s colour, and take another one alone', async () => {
  const { editor, covers, tap, share, names, start } = open()
  await start()
  expect(names()).toBe('car0 in1 top1 carSeats0 seats1')
  expect(await tap(editor.enterZones)).toBe(true)
  expect(editor.zones.list!.map(({ title }) => title)).toEqual(['区1', '区2', '区3', '区9'])
  expect(names()).toBe('car0 zone1 zone2 zone3 zone9')
  // Both colours share their picture of the interior; the boot that differs isn't even open.
  await tap(() => editor.zones.setZone(3))
  expect(editor.plans.markedScheme).toBe(0)
  await tap(() => editor.zones.setColour(1))
  expect(editor.plans.markedScheme).toBe(-1)
  expect(covers).toEqual([])
  expect(share('<p>')).toMatchObject({
    type: 'hue',
    color_title: '色10 + 色20 + 色30 + 色91',
    back_img: ['car0', 'in1', 'zone1', 'zone2', 'zone3', 'zone9'],
    planList: '<p>',
    list_arr: [],
  })
  editor.isTrunkOpen = true
  expect(names(editor.trunk)).toBe('trunk_back_path.jpg mat1')
  // Seen part by part they are still the same colours.
  await tap(editor.enterParts)
  expect(share('<p>')).toMatchObject({ type: 'diy', color_title: '色10 + 色20 + 色30 + 色91' })
})

test.each([
  { id: 1, title: '三件套' },
  { id: 96, title: '舒享' },
])('a three-piece plan ($title) leaves doors and dashboard as built', async (category) => {
  const { editor, tap, names, share, start } = open(category)
  await start()
  expect(names()).toBe('car0 in1 cover0 top1 carSeats0 seats1')
  await tap(editor.enterParts)
  const layer = (line: string, rest: string) => `yx-${line}-mvp-car-qp-7-p1-${rest}-pi-%E9%BB%91%201.png`
  const seats = [layer('zd', 'hp-a'), layer('zd', 'qp-a')]
  const mats = [layer('jd', 'qp-dc'), layer('jd', 'qp-mc')]
  expect(names().split(' ')).toEqual(['car0', layer('bt', 'qp-b'), 'cover0', ...mats, ...seats])
  const record = share()
  expect(record).toMatchObject({
    back_img: ['in1', 'cover0', layer('bt', 'qp-b'), mats[0]],
    front_img: [mats[1]],
    seat_img: seats,
  })
  expect(record.list_arr.map((line: { named?: string }) => line.named ?? line)).toEqual([
    'zd',
    'jd',
    'bt',
    'wxd',
  ])
})

test('a tapped covering counts at once, and a colour tapped right after it is of that covering', async () => {
  const { editor, tap, share, onLook, start } = open()
  await start()
  await tap(editor.enterParts)
  onLook.mockClear()
  await tap(() => editor.parts.setLine(editor.parts.lines![0]!))
  // Merely looked at.
  expect([editor.parts.option, editor.parts.isChanged, onLook.mock.calls.length]).toEqual([1, false, 0])
  await tap(() => editor.parts.setOption(0))
  expect([editor.parts.option, editor.parts.colour]).toEqual([0, 0])
  expect(editor.parts.current!.files[0]).toMatch(/-qp-a-rong-%E9%BB%91%201\.png$/)
  expect(share().list_arr[0].child).toMatchObject([{ attr_name4: 'rong', attr_title5: '黑' }])
  await tap(() => {
    editor.parts.setOption(1)
    return editor.parts.setColour(1)
  })
  expect(editor.parts.current!.files[0]).toMatch(/-qp-a-pi-%E7%BA%A2\.png$/)
})

test('a colour without its picture is told, and the old one stays', async () => {
  const { editor, told, tap, share, start } = open()
  await start()
  await tap(editor.enterParts)
  await tap(() => editor.parts.setLine(editor.parts.lines![0]!))
  const before = JSON.stringify(share())
  late.missing = `qp-a-pi-${encodeURIComponent('红')}`
  await tap(() => editor.parts.setColour(1))
  expect([told, editor.parts.colour, JSON.stringify(share())]).toEqual([['该颜色暂无效果图'], 0, before])
  // The back row may rightly not show a part.
  late.missing = `hp-a-pi-${encodeURIComponent('红')}`
  await tap(() => editor.parts.setColour(1))
  expect(editor.parts.colour).toBe(1)
})

test('a colour that was overtaken never shows, however late its picture comes', async () => {
  const { editor, tap, share, names, start } = open()
  await start()
  await tap(editor.enterParts)
  await tap(() => editor.parts.setLine(editor.parts.lines![0]!))
  await tap(() => editor.parts.setColour(0))
  const before = JSON.stringify([share(), names()])
  let release = () => {}
  Object.assign(late, { of: encodeURIComponent('红'), until: new Promise<void>((done) => (release = done)) })
  await tap(() => editor.parts.setColour(1))
  await tap(() => editor.parts.setColour(0))
  await tap(release)
  expect(JSON.stringify([share(), names()])).toBe(before)
})

test('what is refused or doesn’t match leaves the look, and is asked for again', async () => {
  const { editor, answers, told, covers, question, tap, names, start } = open()
  await start()
  const before = names()
  const good = { ...answers }
  const failures: [string, () => Reply<unknown>, string][] = [
    ['getPlanHue', () => refusal('维护中'), '维护中'],
    ['getPlanHue', () => ok([]), '暂无区域搭配数据'],
    ['getPlanHue', () => ok([{ ...zone(1), data: [{ hue_id: 11 }] }]), '区1没对应搭配'],
  ]
  for (const [name, answer, word] of failures) {
    answers[name] = answer
    expect(await tap(editor.enterZones)).toBe(false)
    expect(await tap(editor.enterParts)).toBe(false)
    expect(told.splice(0)).toEqual([word, word])
  }
  Object.assign(answers, good, { getVrPartsAndOthers: () => refusal('稍后再试') })
  expect(await tap(editor.enterParts)).toBe(false)
  expect(told.splice(0)).toEqual(['稍后再试'])
  answers.getVrPartsAndOthers = () => ok({ parts: parts.slice(1) })
  const other = open()
  other.answers.getVrPartsAndOthers = answers.getVrPartsAndOthers
  await other.start()
  expect(await other.tap(other.editor.enterParts)).toBe(false)
  expect(other.question).toHaveBeenCalledWith(expect.objectContaining({ content: '搭配部位属性不对应' }))
  expect([names(), covers, other.covers]).toEqual([before, [], []])
  Object.assign(answers, good)
  expect(await tap(editor.enterParts)).toBe(true)
  // Zones begin with the scheme again, so staff are asked before their parts are gone.
  question.mockResolvedValueOnce(false)
  expect([await tap(editor.enterZones), editor.kind]).toEqual([false, 'diy'])
  expect([await tap(editor.enterZones), editor.kind]).toEqual([true, 'hue'])
})

test('another car, or a scheme without pictures, is nothing to go on with', async () => {
  const { editor, told, tap, share, names, start } = open({ id: 96, title: '舒享' })
  await start()
  await tap(() => editor.plans.setScheme(2))
  expect(share()).toMatchObject({ color_title: '配色1' })
  expect(names()).toContain('in1')
  editor.isTrunkOpen = true
  await tap(() => editor.setCar(1))
  expect([share(), names(), editor.trunk]).toEqual(['请先选择方案', 'car0 carSeats0', undefined])
  expect(await tap(editor.enterParts)).toBe(false)
  expect(told).toEqual(['该颜色暂无数据', '请先选择方案'])
})
