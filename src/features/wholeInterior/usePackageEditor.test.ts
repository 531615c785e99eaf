/*
 * Checks the package editor from outside: taps go through the harness, and the tests then compare
 * the names of the stacked pictures, the shared record and the toasts. Responses are changed
 * through `answers` and `failures`, while the sets of `cdn` decide which pictures are missing,
 * lost, damaged or late. Calling `start()` first gives a test an applied scheme to change. Failing
 * steps are checked by recording the look before the tap and expecting the same look after it,
 * often followed by a second tap that succeeds.
 */
import { beforeEach, expect, test, vi } from 'vitest'

// Vitest hoists this call above the imports, so modules loaded below that import the pictures
// module get the fake one.
vi.mock('@/features/editor2d/pictures', () => import('../../../tests/fakeImages'))

import { NETWORK_ERROR, refusedResult } from '@/net/apiResult'
import { createPackageHarness, parts, zone } from '../../../tests/packageHarness'
import { cdn } from '../../../tests/fakeImages'

// `void` drops the return value, because Vitest runs a function returned from a `beforeEach` as
// cleanup.
beforeEach(() => void vi.useFakeTimers())

test('zones are sorted by type, start in the colors of the scheme, and change color one by one', async () => {
  const { editor, loadings, tap, share, names, start } = createPackageHarness()
  await start()
  expect(names()).toBe('car0 in1 top1 carSeats0 seats1')
  expect(await tap(editor.enterZones)).toBe(true)
  expect(editor.zones.list!.map(({ title }) => title)).toEqual(['区1', '区2', '区3', '区9'])
  // With zones shown, the layers come from `zoneLayers`, so the scheme's interior, top and seats
  // and the car's own seats all leave the stack. Only the photo of the car stays.
  expect(names()).toBe('car0 zone1 zone2 zone3 zone9')
  // Both colors have the same picture of the interior. Only the trunk differs, and it isn't shown.
  await tap(() => editor.zones.setZone(3))
  // Choosing a zone isn't a change yet. The scheme loses its mark only when a zone gets another
  // color, which sets `zones.isRecolored`.
  expect(editor.plans.markedScheme).toBe(0)
  await tap(() => editor.zones.setColor(1))
  expect(editor.plans.markedScheme).toBe(-1)
  expect(loadings).toEqual([])
  // Opening the plans doesn't reset the zones.
  await tap(editor.enterPlans)
  await tap(editor.enterZones)
  // Zones 1 to 3 still have their first color and zone 9 has its second, so the title joins 色10,
  // 色20, 色30 and 色91. `list_arr` is empty because the parts were never entered.
  expect(share('<p>')).toMatchObject({
    type: 'hue',
    color_title: '色10 + 色20 + 色30 + 色91',
    back_img: ['car0', 'in1', 'zone1', 'zone2', 'zone3', 'zone9'],
    planList: '<p>',
    list_arr: [],
  })
  editor.isTrunkOpen = true
  // The backdrop comes first and the mat lies on it. The mat is now the one of the zone, not the
  // trunk picture of the scheme.
  expect(names(editor.trunk)).toBe('trunk_back_path.jpg mat1')
  // The parts start in the colors of the zones.
  await tap(editor.enterParts)
  expect(share('<p>')).toMatchObject({ type: 'diy', color_title: '色10 + 色20 + 色30 + 色91' })
})

// The title or the id alone is enough: the first row has the title with id 1, the second has id 96
// with another title.
test.each([
  { id: 1, title: '三件套' },
  { id: 96, title: '舒享' },
])('a three-piece plan ($title) keeps the original doors and dashboard', async (category) => {
  const { editor, tap, names, share, start } = createPackageHarness({ category })
  await start()
  // `cover0` comes from `originalsOver`. It lies above the interior and below the top, and its
  // number follows the original color of the car.
  expect(names()).toBe('car0 in1 cover0 top1 carSeats0 seats1')
  await tap(editor.enterParts)
  const layer = (line: string, rest: string) => `yx-${line}-mvp-car-qp-7-p1-${rest}-pi-%E9%BB%91%201.png`
  // The back row (`hp`) comes before the front row (`qp`), because the stack puts `backSeats`
  // under `seats`.
  const seats = [layer('zd', 'hp-a'), layer('zd', 'qp-a')]
  const mats = [layer('jd', 'qp-dc'), layer('jd', 'qp-mc')]
  // The order is car, `inside`, originals, `floor`, back seats, front seats. The car's own seats
  // are gone, since only the look of a scheme adds them.
  expect(names().split(' ')).toEqual(['car0', layer('bt', 'qp-b'), 'cover0', ...mats, ...seats])
  const record = share()
  // The shared record still begins with the scheme's interior `in1`, which the editor's own stack
  // leaves out while parts are shown. One mat goes to the back pictures and the other to the
  // front.
  expect(record).toMatchObject({
    back_img: ['in1', 'cover0', layer('bt', 'qp-b'), mats[0]],
    front_img: [mats[1]],
    seat_img: seats,
  })
  // A product line that the scheme lacks is a plain string without `named`, so `??` falls back to
  // the string itself. A three-piece plan has no entries for `ybt` and `mb`.
  expect(record.list_arr.map((line: { named?: string }) => line.named ?? line)).toEqual([
    'zd',
    'jd',
    'bt',
    'wxd',
  ])
})

test('the original doors and dashboard of a three-piece plan are loaded before the look changes', async () => {
  const { editor, loadings, toasts, tap, names } = createPackageHarness({
    category: { id: 96, title: '三件套' },
  })
  await tap(editor.car.start)
  cdn.lost.add('cover')
  await tap(editor.enterPlans)
  // Without its cover the scheme isn't applied at all, so only the pictures of the car remain.
  expect([toasts, names()]).toEqual([[NETWORK_ERROR], 'car0 carSeats0'])
  cdn.lost.clear()
  await tap(() => editor.plans.setScheme(0))
  const before = 'car0 in1 cover0 top1 carSeats0 seats1'
  expect(names()).toBe(before)

  let arrive = () => {}
  // The promise executor runs at once, so `arrive` is already the real resolver when it is tapped
  // below.
  cdn.late = { of: 'cover1', until: new Promise((resolve) => (arrive = resolve)) }
  await tap(() => editor.car.setOriginalColor(1))
  // While `cover1` is on its way, even the photo of the car stays old. Car, cover and seats change
  // together in the last step.
  expect([names(), loadings]).toEqual([before, [expect.objectContaining({ title: '加载中' })]])
  await tap(arrive)
  expect([names(), loadings]).toEqual(['car1 in1 cover1 top1 carSeats1 seats1', []])
})

test('a tapped material is applied at once, and a color tapped right after it belongs to that material', async () => {
  const { editor, tap, share, onLookChange, start } = createPackageHarness()
  await start()
  await tap(editor.enterParts)
  // Forgets the calls made while starting and entering, so that the counts below cover only what
  // follows.
  onLookChange.mockClear()
  await tap(() => editor.parts.setLine(editor.parts.lines![0]!))
  // The line was only opened.
  expect([editor.parts.option, editor.parts.isChanged, onLookChange.mock.calls.length]).toEqual([1, false, 0])
  await tap(() => editor.parts.setOption(0))
  expect([editor.parts.option, editor.parts.color]).toEqual([0, 0])
  // The first file shows the front row. Option 0 is `rong` and option 1 is `pi`.
  expect(editor.parts.current!.files[0]).toMatch(/-qp-a-rong-%E9%BB%91%201\.png$/)
  expect(share().list_arr[0].child).toMatchObject([{ attr_name4: 'rong', attr_title5: '黑' }])
  // Both taps come without a pause. `setColor` flushes the pending option first and then looks up
  // its color by name in the new list, so the result is the second color of `pi`, not of `rong`.
  await tap(() => {
    editor.parts.setOption(1)
    return editor.parts.setColor(1)
  })
  expect(editor.parts.current!.files[0]).toMatch(/-qp-a-pi-%E7%BA%A2\.png$/)
})

// Each row gives the words for the title, the picture that is missing, the expected stack and the
// expected trunk. In the first row the backdrop remains without a mat, because `hasTrunk` looks at
// the path in the scheme and not at the loaded file.
test.each([
  ['the trunk mat', 'trunk1', 'car0 in1 top1 carSeats0 seats1', 'trunk_back_path.jpg'],
  ['the interior', 'in1', 'car0 top1 carSeats0 seats1', 'trunk_back_path.jpg trunk1'],
  ['the car’s own seats', 'carSeats0', 'car0 in1 top1 seats1', 'trunk_back_path.jpg trunk1'],
  ['the car', 'car0', 'in1 top1 carSeats0 seats1', 'trunk_back_path.jpg trunk1'],
])(
  'if the CDN has no picture of %s, the others are shown in their places',
  async (_, missing, look, trunk) => {
    const { editor, toasts, names, start } = createPackageHarness()
    cdn.missing.add(missing)
    await start()
    editor.isTrunkOpen = true
    expect([names(), names(editor.trunk), toasts]).toEqual([look, trunk, []])
  },
)

test('if a picture of a scheme is lost, or the CDN has none of them, the previous scheme stays', async () => {
  const { editor, toasts, tap, names, start } = createPackageHarness()
  await start()
  const before = names()
  cdn.lost.add('trunk2')
  await tap(() => editor.plans.setScheme(1))
  // `splice(0)` also empties the list, so the next check sees only new toasts.
  expect([names(), toasts.splice(0)]).toEqual([before, ['文件下载失败']])
  cdn.lost.clear()
  // One missing picture is tolerated, as the test above shows. A scheme is refused only when all
  // four of its pictures are missing.
  for (const picture of ['in2', 'top2', 'seats2', 'trunk2']) cdn.missing.add(picture)
  await tap(() => editor.plans.setScheme(1))
  expect([names(), toasts]).toEqual([before, ['该颜色暂无数据']])
})

test('a tap on the marked material or color does not change the look', async () => {
  const { editor, tap, share, onLookChange, start } = createPackageHarness()
  await start()
  await tap(editor.enterParts)
  await tap(() => editor.parts.setLine(editor.parts.lines![0]!))
  const before = JSON.stringify(share())
  onLookChange.mockClear()
  // A tap on the applied choice still resolves the lists, but its commit stops at `isSame` before
  // it replaces the item or calls `onLookChange`.
  await tap(() => editor.parts.setOption(editor.parts.option))
  await tap(() => editor.parts.setColor(editor.parts.color))
  expect([editor.parts.isChanged, onLookChange.mock.calls, JSON.stringify(share())]).toEqual([
    false,
    [],
    before,
  ])
  // Proves that the spy and the flag do react to a real change.
  await tap(() => editor.parts.setColor(1))
  expect([editor.parts.isChanged, onLookChange.mock.calls.length]).toEqual([true, 1])
})

test('colors of a part that were lost are requested again when the part is opened, and the look stays', async () => {
  const { editor, answers, requests, tap, names, start } = createPackageHarness()
  await start()
  await tap(editor.enterParts)
  const before = names()
  const { getShopAttrs } = { ...answers }
  const openSeats = () => tap(() => editor.parts.setLine(editor.parts.lines![0]!))
  // Only the requests for colors (type 5) fail. The materials still arrive, so the part opens with
  // option 1 applied and no colors.
  answers.getShopAttrs = (body) => (body.need_attr_type === 5 ? null : getShopAttrs!(body))
  await openSeats()
  expect([editor.parts.option, editor.parts.colors]).toEqual([1, []])
  answers.getShopAttrs = getShopAttrs!
  requests.length = 0
  // `openPart` passes on the loaded options with the applied index, so the lists are resolved from
  // the colors down.
  await tap(() => editor.parts.setPart(editor.parts.current!))
  // The materials are there already.
  expect(requests.map(([, { need_attr_type }]) => need_attr_type)).toEqual([5])
  expect([editor.parts.color, editor.parts.colors.length]).toEqual([0, 2])
  expect([editor.parts.isChanged, names()]).toEqual([false, before])
  // The colors are there now, so opening the part again sends nothing and the count stays at one.
  await tap(() => editor.parts.setPart(editor.parts.current!))
  expect(requests).toHaveLength(1)
})

test('a color whose picture is missing, lost or damaged shows an error, and the old color stays', async () => {
  const { editor, toasts, tap, share, start } = createPackageHarness()
  await start()
  await tap(editor.enterParts)
  await tap(() => editor.parts.setLine(editor.parts.lines![0]!))
  const before = JSON.stringify(share())
  // This is the front row, without which a color can't be shown. The old color stays applied.
  cdn.missing.add('qp-a-pi-红')
  await tap(() => editor.parts.setColor(1))
  expect([toasts, editor.parts.color, JSON.stringify(share())]).toEqual([['该颜色暂无效果图'], 0, before])
  cdn.missing.clear()
  // A lost picture of the back row stops the change, unlike a missing one: it may exist, so the
  // look would be incomplete.
  cdn.lost.add('hp-a-pi-红')
  await tap(() => editor.parts.setColor(1))
  expect([toasts.at(-1), editor.parts.color, JSON.stringify(share())]).toEqual([NETWORK_ERROR, 0, before])
  cdn.lost.clear()
  cdn.damaged.add('hp-a-pi-红')
  await tap(() => editor.parts.setColor(1))
  expect([toasts.at(-1), editor.parts.color, JSON.stringify(share())]).toEqual(['图片加载失败', 0, before])
  // The picture of the back row may be missing, because a part can be hidden there.
  cdn.damaged.clear()
  cdn.missing.add('hp-a-pi-红')
  await tap(() => editor.parts.setColor(1))
  expect(editor.parts.color).toBe(1)
})

test('a color that was replaced by another tap is never shown, even if its picture loads later', async () => {
  const { editor, tap, share, names, start } = createPackageHarness()
  await start()
  await tap(editor.enterParts)
  await tap(() => editor.parts.setLine(editor.parts.lines![0]!))
  await tap(() => editor.parts.setColor(0))
  const before = JSON.stringify([share(), names()])
  let release = () => {}
  cdn.late = { of: '红', until: new Promise<void>((done) => (release = done)) }
  // This load hangs on the late picture until `release`. The next tap replaces it, so its commit
  // must not run when the picture finally arrives.
  await tap(() => editor.parts.setColor(1))
  await tap(() => editor.parts.setColor(0))
  await tap(release)
  expect(JSON.stringify([share(), names()])).toBe(before)
})

test('if pictures of zones or parts are lost, the old look stays, and the next tap loads them again', async () => {
  const { editor, toasts, tap, names, start } = createPackageHarness()
  await start()
  // The rows build on each other: each starts from the look that the row before it applied.
  const taps: [lost: string, action: () => unknown, applied: string][] = [
    ['zone9', editor.enterZones, 'car0 zone1 zone2 zone3 zone9'],
    ['zone1红', () => editor.zones.setColor(1), 'car0 zone1红 zone2 zone3 zone9'],
    ['-hp-a-', editor.enterParts, expect.stringContaining('-hp-a-')],
  ]
  for (const [lost, action, applied] of taps) {
    const before = [names(), editor.kind, editor.color]
    cdn.lost.add(lost)
    await tap(action)
    // `kind` and `color` are compared too, because they would change if the look were switched
    // before its pictures had loaded.
    expect([names(), editor.kind, editor.color]).toEqual(before)
    expect(toasts.splice(0)).toEqual([NETWORK_ERROR])
    cdn.lost.clear()
    await tap(action)
    expect([names(), toasts]).toEqual([applied, []])
  }
})

test('a refused or unsuitable response leaves the look unchanged, and the next tap requests it again', async () => {
  const { editor, answers, failures, toasts, loadings, question, tap, names, start } = createPackageHarness()
  await start()
  const before = names()
  const usual = { ...answers }
  const zones: [change: () => unknown, message: string][] = [
    [() => (failures.getPlanHue = refusedResult('维护中')), '维护中'],
    [() => (answers.getPlanHue = () => []), '暂无区域搭配数据'],
    [() => (answers.getPlanHue = () => [{ ...zone(1), data: [{ hue_id: 11 }] }]), '区1没对应搭配'],
  ]
  for (const [change, message] of zones) {
    change()
    expect(await tap(editor.enterZones)).toBe(false)
    // The parts are derived from the zones, so `enterParts` fails on the same response. That is
    // why the message appears twice.
    expect(await tap(editor.enterParts)).toBe(false)
    expect(toasts.splice(0)).toEqual([message, message])
    delete failures.getPlanHue
  }
  Object.assign(answers, usual)
  failures.getVrPartsAndOthers = refusedResult('稍后再试')
  expect(await tap(editor.enterParts)).toBe(false)
  expect(toasts.splice(0)).toEqual(['稍后再试'])
  delete failures.getVrPartsAndOthers
  // Needs an editor of its own. `loadCarParts` keeps a received list for as long as the car stays
  // the same, so the short list would also make the last `enterParts` of the first editor fail.
  const other = createPackageHarness()
  other.answers.getVrPartsAndOthers = () => ({ parts: parts.slice(1) })
  await other.start()
  expect(await other.tap(other.editor.enterParts)).toBe(false)
  expect(other.question).toHaveBeenCalledWith(expect.objectContaining({ content: '搭配部位属性不对应' }))
  expect([names(), loadings, other.loadings]).toEqual([before, [], []])
  expect(await tap(editor.enterParts)).toBe(true)
  // Opening the zones discards the changed parts, so a confirm dialog is shown first.
  question.mockResolvedValueOnce(false)
  expect([await tap(editor.enterZones), editor.kind]).toEqual([false, 'diy'])
  // The refusal above counted only once, so this time the dialog gives the harness's usual answer
  // and the parts are discarded.
  expect([await tap(editor.enterZones), editor.kind]).toEqual([true, 'hue'])
})

test('a scheme without pictures is not applied, and another car removes the applied scheme', async () => {
  const { editor, toasts, onShape, tap, share, names, start } = createPackageHarness({
    category: { id: 96, title: '舒享' },
  })
  await start()
  await tap(() => editor.plans.setScheme(2))
  // Scheme 2 was refused, so the share still names the scheme applied by `start()`.
  expect(share()).toMatchObject({ color_title: '配色1' })
  expect(names()).toContain('in1')
  editor.isTrunkOpen = true
  await tap(() => editor.setCar(1))
  // The trunk was open before. It is gone because the car was changed and no scheme is applied.
  expect([share(), names(), editor.trunk]).toEqual(['请先选择方案', 'car0 carSeats0', undefined])
  // The page shows the hint at the colors again.
  expect(onShape).toHaveBeenCalledOnce()
  expect(await tap(editor.enterParts)).toBe(false)
  // Changing the car adds no toast. The second message comes from `enterParts`.
  expect(toasts).toEqual(['该颜色暂无数据', '请先选择方案'])
})
