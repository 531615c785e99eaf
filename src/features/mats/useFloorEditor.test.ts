/*
 * Drives the floor editor through the taps of staff and checks what it draws, shares and reports.
 * Each test opens a new harness, usually replaces entries of `answers` or `failures` to change
 * what an endpoint returns, and then taps through car, plans and parts in that order, because each
 * step needs the one before. Pictures come from a fake whose shared `cdn` object decides which are
 * missing, lost or late. Results are read from `editor.layers`, from `share()` and from the
 * collected messages. Many tests compare a snapshot from before a failure with the state after it.
 */
import { beforeEach, expect, test, vi } from 'vitest'

// Vitest moves this call above the imports, so the editor already gets the fake picture functions.
// They come from the same module as `cdn` below, which is how a test controls them.
vi.mock('@/features/editor2d/pictures', () => import('../../../tests/fakeImages'))

import { NETWORK_ERROR, noResponse, refusedResult } from '@/net/apiResult'
import { car, createMatHarness as open, plan, scheme } from '../../../tests/matHarness'
import { cdn } from '../../../tests/fakeImages'
import type { EditionName } from './editions'
import type { MatCar, MatScheme } from './types'

type RequestBody = Record<string, unknown>
beforeEach(() => void vi.useFakeTimers())

test('a scanned plan is listed first in its series, and its first scheme is shown', async () => {
  // The series hold the plans 3 and 4, 7 and 8, 11 and 12. Plan 12 is therefore the last of the
  // last series, and can only be listed first if the editor moves it there.
  const child = [1, 2, 3].map((n) => ({ title: `系列${n}`, plans: [plan(n * 4 - 1), plan(n * 4)] }))
  const { editor, share, tap } = open('foot', { tabs: [{ title: '360', child }], first: '12' })
  await tap(editor.car.start)
  await tap(editor.plans.open)
  expect(editor.plans.plans.map(({ id }) => id)).toEqual([12, 11])
  expect(share()).toMatchObject({ plan_id: 12, plan_title: '系列3 方案12' })
})

test('plans that are opened before the cars are loaded appear after them', async () => {
  const { editor, answers, share, tap } = open()
  let answer = (_: MatCar[]) => {}
  // Keeps the resolver of the request, so that the test decides when the cars arrive. Until the
  // request is sent, `answer` does nothing.
  answers.getFootData = () => new Promise<MatCar[]>((resolve) => (answer = resolve))
  await tap(editor.car.start)
  // There is no car yet, so this tap has to be remembered until the answer below.
  await tap(editor.plans.open)
  await tap(() => answer([car]))
  expect(share()).toMatchObject({ plan_id: 1 })
})

test('opening the plans loads a missing photo of the floor again', async () => {
  const { editor, onOriginalColor, tap } = open()
  cdn.missing.add('floor1.jpg')
  await tap(editor.car.start)
  // The missing floor is left out of the layers, and the seats are drawn without it.
  expect(editor.layers.map(({ src }) => src)).toEqual(['seats1.png'])
  cdn.missing.clear()
  await tap(editor.plans.open)
  expect(editor.layers[0]!.src).toBe('floor1.jpg')
  // The callback isn't called again, because the color is the same.
  expect(onOriginalColor).toHaveBeenCalledOnce()
})

test('mats are shown before their clips are loaded, and lost clips are loaded again with the next look', async () => {
  const { editor, answers, tap } = open()
  answers.getFootData = () => [{ ...car, buckle_image_path: 'clips.png' }]
  // Gives one boolean per layer, so the position of the clips is checked as well as their
  // presence.
  const hasClips = () => editor.layers.map(({ src }) => src.includes('clips.png'))
  let release = () => {}
  // Together with the next line, the clips first hang and then fail once `release` is called.
  cdn.late = { of: 'clips.png', until: new Promise((resolve) => (release = resolve)) }
  cdn.lost.add('clips.png')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  // The four layers are the floor, the back and front of the scheme, and the seats. None of them
  // had to wait for the clips.
  expect(hasClips()).toEqual([false, false, false, false])
  await tap(release)
  cdn.lost.clear()
  // The picture could be loaded by now, but nothing requests it again until the look changes.
  expect(hasClips()).toEqual([false, false, false, false])
  await tap(() => editor.plans.setScheme(1))
  // The clips lie above both mat layers and below the seats.
  expect(hasClips()).toEqual([false, false, false, true, false])
})

test('a part whose loading was ended by the back key is loaded by the next tap, and not removed', async () => {
  const { editor, answers, loadings, partAt, share, dress, tap } = open()
  await dress()
  const list = () => (share() as { list_arr: object[] }).list_arr
  // The copy of `answers` keeps the usual function, which the next line replaces.
  const [before, { getFootAttrs }] = [list(), { ...answers }]
  // This request never ends by itself, so only the cancellation can end the loading.
  answers.getFootAttrs = () => new Promise(() => {})
  await tap(() => editor.parts.setPart(partAt('gb')))
  expect(editor.parts.current!.named).toBe('gb')
  // The newest entry of `loadings` belongs to the part that was just tapped. Its `cancel` does
  // what the back key does.
  await tap(() => loadings.at(-1)!.cancel!())
  // The part that was open before is current again. If `gb` stayed current, the next tap would
  // count as a second tap on an open part and remove the high side.
  expect([editor.parts.current!.named, loadings]).toEqual(['dc', []])
  answers.getFootAttrs = getFootAttrs!
  await tap(() => editor.parts.setPart(partAt('gb')))
  expect(editor.parts.current!.path.color!.items).not.toEqual([])
  // The high side is still in the shared list, so the second tap loaded the part and didn't remove
  // it.
  expect(list()).toEqual(before)
})

test('a part stays open if one of its colors is tapped while its prices are loading', async () => {
  let isSilent = false
  // Once `isSilent` is set, preparing a list never ends. Before that, it ends at once.
  const prepareOptionList = () => (isSilent ? new Promise<never>(() => {}) : Promise.resolve(() => {}))
  const { editor, partAt, dress, tap } = open('foot_2', { prepareOptionList })
  await dress()
  // Opens the high side once and returns to the bottom, so that the colors of `gb` are already
  // there when it is opened again and can be tapped during the wait.
  for (const named of ['gb', 'dc']) await tap(() => editor.parts.setPart(partAt(named)))
  isSilent = true
  await tap(() => editor.parts.setPart(partAt('gb')))
  // The wait for the prices is still running here. The tap must neither be lost nor lead back to
  // the bottom.
  await tap(() => editor.parts.setColor(1))
  expect(editor.parts.current!.named).toBe('gb')
  expect(editor.parts.markOf('color')).toBe(1)
})

test('a scheme is shared as the server sent it', async () => {
  const { editor, share, tap } = open()
  await tap(editor.car.start)
  // Without a plan, `share` returns the message for staff in place of a record.
  expect(share()).toBe('请选择方案')
  await tap(editor.plans.open)
  // Comparing the text also checks the order of the keys and finds additional ones, which
  // `toEqual` would partly let pass. The list has to be the `colorGroup` of the scheme without any
  // change.
  expect(JSON.stringify(share())).toBe(
    JSON.stringify({
      detail_img: { front: 'http://127.0.0.1:8081/seats1.png', back: 'http://127.0.0.1:8081/floor1.jpg' },
      back_img: 'http://127.0.0.1:8081/7/甲1-base.png',
      front_img: 'http://127.0.0.1:8081/7/甲1-top.png',
      list_arr: scheme(1).colorGroup,
      plan_title: '皮 方案1',
      plan_id: 1,
      price: 100,
      price_arr: 60,
      type: 'plan',
      columnAuth: 'jd',
      userInfo: { id: 1 },
      product_id: 7,
      pm: false,
    }),
  )
})

test('changed parts stay while loading another plan or car color fails', async () => {
  const { editor, answers, toasts, shopPrices, share, tap, dress } = open('foot_2')
  await dress()
  // The parts were only opened.
  expect([editor.plans.markedScheme, share()]).toMatchObject([0, { type: 'plan' }])
  await tap(() => editor.parts.setColor(1))
  // No scheme is marked any more, because the look differs from all of them as soon as one part
  // has changed.
  expect(editor.plans.markedScheme).toBe(-1)
  // Without schemes the second plan can't be applied. That gives the only message below, and
  // `plan_id` stays 1.
  answers.getFootColors = () => []
  await tap(() => editor.plans.setPlan(1))
  // This tap does succeed: the shared photo becomes `floor2.jpg`, while the changed parts stay as
  // they are.
  await tap(() => editor.car.setOriginalColor(1))
  expect(toasts).toEqual(['该方案暂无配色'])
  // The price passed in `shop` is used as the total, 500, while the entries of the list keep their
  // own prices such as 999.
  expect(share({ shop: { price: '500', id: 9 } })).toMatchObject({
    type: 'diy',
    plan_id: 1,
    price: '500',
    price_ids: '33',
    detail_img: { back: expect.stringContaining('floor2.jpg') },
    list_arr: [
      { attr_name3: 'dc', attr_name5: 'hei', attr_name7: 'ling', price: '999' },
      { attr_name3: 'mc' },
      { attr_name3: 'pk' },
      { attr_name3: 'gb' },
    ],
  })
  // Prices are looked up when the parts are read. The new price of texture 241 therefore appears
  // in the next line without another tap.
  shopPrices.set(241, { price: '1200', id: 33 })
  expect(editor.parts.partsWithPrices()![0]!.listEntry).toMatchObject({ attr_id7: 241, price: '1200' })
  // The other texture has other colors, so none of them is marked.
  answers.getFootAttrs = () => ({ data: [503, 504].map((id) => ({ id, named: `${id}` })) })
  // Choosing another texture loads its colors, here 503 and 504, but leaves the applied part
  // alone.
  await tap(() => editor.parts.setLevel('option', 1))
  expect([editor.parts.current!.path.color?.items.length, editor.parts.markOf('color')]).toEqual([2, -1])
  // It isn't applied before a color is chosen, so the price is still that of the first texture.
  expect(editor.parts.partsWithPrices()![0]!.listEntry).toMatchObject({ attr_id7: 241, price: '1200' })
})

test('a color that was replaced by another tap is never shown, even if its picture loads later', async () => {
  const { editor, share, tap, dress } = open()
  await dress()
  const before = JSON.stringify([share(), editor.layers])
  let release = () => {}
  // Holds back only the picture of the second color, so the first one can overtake it.
  cdn.late = { of: '-hei.png', until: new Promise((resolve) => (release = resolve)) }
  await tap(() => editor.parts.setColor(1))
  await tap(() => editor.parts.setColor(0))
  // The late picture arrives after the other color was applied, and its result has to be dropped.
  await tap(release)
  expect(JSON.stringify([share(), editor.layers])).toBe(before)
})

test('another car starts without a plan', async () => {
  const { editor, answers, share, tap } = open('foot_2')
  // The second car has its colors in reverse order, so its first color is the one with
  // `floor2.jpg`. `toReversed` returns a copy and leaves the shared `car` unchanged for other
  // tests.
  answers.getFootData = () => [car, { ...car, id: 8, interior: car.interior.toReversed() }]
  await tap(editor.car.start)
  await tap(editor.plans.open)
  await tap(() => editor.setCar(1))
  // Only the photo is left. The mats of the first car must not be drawn in the second one.
  expect(editor.layers.map(({ src }) => src)).toEqual(['floor2.jpg', 'seats2.png'])
  await tap(editor.plans.open)
  expect(share()).toMatchObject({ product_id: 8, type: 'plan' })
})

test('parts of flat mats keep the material and texture of the scheme, and only change their color', async () => {
  // The first tab has no plans at all, so the flat ones have to be found in the second tab.
  const tabs = [{ title: '360' }, { title: '平面', plans: [plan(3), plan(4)] }]
  const { editor, answers, requests, share, tap, dress } = open('foot', { kind: 'pmjd', tabs })
  answers.getFootData = () => [{ ...car, id: 20 }]
  await dress()
  await tap(() => editor.parts.setColor(1))
  // The only request is the one for the colors. Materials and textures of flat mats aren't loaded,
  // as they can't be chosen.
  expect(requests.filter(([name]) => name === 'getFootAttrs')).toHaveLength(1)
  // Only `attr_name5`, the color, has changed. The title is that of the plan alone, because flat
  // mats have no series to put before it.
  expect(share()).toMatchObject({
    pm: true,
    type: 'diy',
    plan_title: '方案3',
    list_arr: [{ attr_name3: 'dc', attr_name4: 'pi', attr_name5: 'hei', attr_name7: 'ling' }, {}, {}, {}],
  })
})

test('file names of layers contain the chosen attributes, with special characters encoded', async () => {
  const { editor, tap, dress, partAt } = open()
  await dress()
  // The color `米 色` contains a space and characters outside ASCII, so it has to be encoded in the
  // address.
  expect(editor.parts.list![1]!.layer).toContain('-mc-mrys-pi-ycw-%E7%B1%B3%20%E8%89%B2.png')
  for (const part of ['mc', 'pk', 'gb']) await tap(() => editor.parts.setPart(partAt(part)))
  // Lists one picture per part, in the order in which the parts were opened. The inlay has its own
  // pattern `jiaogen` where the others have `mrys`, and the bottom has the texture `ling` where
  // the others have `ycw`.
  expect(cdn.checked).toEqual([
    'jd-suv-che-p1-zj-dc-mrys-pi-ling-米 色.png',
    'jd-suv-che-p1-zj-mc-mrys-pi-ycw-米 色.png',
    'jd-suv-che-p1-zj-pk-jiaogen-pi-ycw-米 色.png',
    'jd-suv-che-p1-zj-gb-mrys-pi-ycw-米 色.png',
  ])
})

test('a top material without inlay removes the inlay from picture, list and price, and a suitable one offers it again', async () => {
  const { editor, answers, share, tap, dress, partAt } = open()
  await dress()
  await tap(() => editor.parts.setPart(partAt('mc')))
  // Only material 14, the second option of the top, can't be combined with an inlay. The answer
  // has to be set before the tap, which sends the request.
  answers.showBlock = ({ material }) => (material === 14 ? 0 : 1)
  await tap(() => editor.parts.setLevel('option', 1))
  const inlay = () => editor.parts.list![partAt('pk')]!
  // The part stays in `list`, so the indexes of the others don't move, but it has neither a layer
  // nor an entry to share.
  expect(inlay()).toMatchObject({ isOffered: false, layer: undefined, listEntry: undefined })
  expect(share()).toMatchObject({
    front_img: [expect.stringContaining('-mc-')],
    list_arr: [{}, { attr_name3: 'mc', attr_id4: 14, price: 380 }, { attr_name3: 'gb' }],
  })
  // The first option is material 15, for which `showBlock` is 1 again. That only offers the inlay,
  // and the next tap puts it back.
  await tap(() => editor.parts.setLevel('option', 0))
  expect(inlay().isOffered).toBe(true)
  await tap(() => editor.parts.setPart(partAt('pk')))
  // The inlay returns with its earlier pattern 261.
  expect(inlay()).toMatchObject({
    layer: expect.stringContaining('-pk-jiaogen-'),
    listEntry: { attr_id6: 261 },
  })
  expect(editor.parts.price).toBe(300)
})

// The server can leave out the whole record or only the price in it. Both mean that there is no
// price, which isn't an error and gives no message.
test.each([null, { price: null }])('parts can be changed if the server has no price: %j', async (data) => {
  const { editor, answers, toasts, tap, dress } = open()
  answers.priceType = () => data
  await dress()
  await tap(() => editor.parts.setColor(1))
  expect([editor.parts.markOf('color'), editor.parts.price, toasts]).toEqual([1, undefined, []])
})

test('after a change of the top material, opening the inlay keeps its pattern and color as far as they are offered', async () => {
  const { editor, answers, tap, dress, partAt } = open()
  const usual = answers.getFootAttrs!
  // Read at each request, so a later assignment changes what the server offers from then on.
  let patterns = [261, 262, 263]
  answers.getFootAttrs = (params) =>
    params.need_attr_type === 6
      ? { data: patterns.map((id) => ({ id, named: `p${id}` })), attr_type_id: 6 }
      : usual(params)
  await dress()
  // Returns the end of the file name, made of pattern, material, texture and color, such as
  // `p262-pi-ycw-hei.png`.
  const inlay = () => editor.parts.list![partAt('pk')]!.layer!.split('-pk-')[1]
  // The inlay is closed while the top changes, so its choice has to survive until it is opened
  // again with newly loaded options.
  async function changeTopAndOpenInlay(material: number) {
    await tap(() => editor.parts.setPart(partAt('mc')))
    await tap(() => editor.parts.setLevel('option', material))
    await tap(() => editor.parts.setPart(partAt('pk')))
  }
  await tap(() => editor.parts.setPart(partAt('pk')))
  await tap(() => editor.parts.setLevel('option', 1))
  await tap(() => editor.parts.setColor(1))
  await changeTopAndOpenInlay(1)
  // Pattern 262 and color `hei` are both still offered, so both are kept and marked.
  expect([inlay(), editor.parts.markOf('option'), editor.parts.markOf('color')]).toEqual([
    'p262-pi-ycw-hei.png',
    1,
    1,
  ])
  // A tapped pattern starts with the scheme's color.
  await tap(() => editor.parts.setLevel('option', 2))
  expect(inlay()).toBe('p263-pi-ycw-%E7%B1%B3%20%E8%89%B2.png')

  await tap(() => editor.parts.setColor(1))
  // Pattern 263, the current one, is no longer offered, and 262 now comes first.
  patterns = [262, 261]
  await changeTopAndOpenInlay(0)
  // The choice falls back to 261 although it is second in the list, so the position doesn't
  // decide. The color goes back from `hei` as well.
  expect(inlay()).toBe('p261-pi-ycw-%E7%B1%B3%20%E8%89%B2.png')
})

test('layers that staff hid are visible again once the buttons are gone that would show them', async () => {
  const { editor, answers, tap, dress } = open()
  answers.getFootData = () => [car, { ...car, id: 8 }]
  const usual = answers.getFootColors!
  // Only plan 1 has a picture for the top layer. The empty path of the other plan leaves `front`
  // without a layer, which removes the buttons.
  answers.getFootColors = (params) =>
    (usual(params) as MatScheme[]).map((scheme) => ({
      ...scheme,
      productColor: [
        {
          product_id: 7,
          productColorImage: [
            { image_path: 'base.png', image_seat_path: params.plan_id === 1 ? 'top.png' : '' },
          ],
        },
      ],
    }))
  await dress()
  await tap(() => {
    editor.isSeatHidden = true
    editor.parts.isTopShown = false
  })
  // Lists the sources of the layers that are in the stack but hidden.
  const hidden = () => editor.layers.flatMap(({ src, hidden }) => (hidden ? [src] : []))
  expect(hidden()).toContain('seats1.png')
  await tap(() => editor.plans.setPlan(1))
  // The seats would stay hidden here with no button to show them, so both switches are reset along
  // with the buttons.
  expect([editor.hasHideButtons, hidden()]).toEqual([false, []])
  await tap(() => editor.plans.setPlan(0))
  // The buttons are back, but the layers stay visible: the switches were really reset, not just
  // ignored for a while.
  expect([editor.hasHideButtons, hidden()]).toEqual([true, []])

  // Another car has no plan at first, so the button of the top layer is gone.
  await tap(() => (editor.parts.isTopShown = false))
  await tap(() => editor.setCar(1))
  await tap(() => editor.plans.open())
  // Without a plan `hasHideButtons` is true, so it can't trigger the reset here. The top layer is
  // shown again because `plans.applied` was empty for a moment.
  expect([!!editor.plans.applied, hidden()]).toEqual([true, []])
})

test.each([
  [
    'without a response to `showHighSide`, a texture is not applied',
    'showHighSide',
    noResponse(),
    true,
    true,
  ],
  ['a refused `showHighSide` removes the high side', 'showHighSide', refusedResult('无权'), false, true],
  ['a texture whose colors are refused is not applied', 'getFootAttrs', refusedResult('无权'), true, false],
])('%s', async (_, name, failure, isAsBefore, hasColors) => {
  const { editor, failures, toasts, share, tap, dress } = open('foot_2')
  await dress()
  // The snapshot includes the marked option, because a texture that isn't applied must not be
  // marked either.
  const before = JSON.stringify([share(), editor.layers, editor.parts.markOf('option')])
  failures[name] = failure
  await tap(() => editor.parts.setLevel('option', 1))
  // In the last case there are no colors to tap, since their request was refused.
  if (hasColors) await tap(() => editor.parts.setColor(0))
  // Compares to a boolean, because the refused `showHighSide` is expected to change the look and
  // the other two cases are not.
  expect(JSON.stringify([share(), editor.layers, editor.parts.markOf('option')]) === before).toBe(isAsBefore)
  // A refusal counts as the answer that the high side doesn't fit the texture. With no response at
  // all nothing is known, so the high side stays.
  expect(editor.parts.list!.find(({ named }) => named === 'gb')!.isOffered).toBe(isAsBefore)
  // Staff get a message just in the cases where their tap had no effect.
  expect(toasts.length > 0).toBe(isAsBefore)
})

test('tapping the open part again hides an inlay but removes a high side, and so do their "none" options', async () => {
  const { editor, share, tap, dress, partAt } = open()
  await dress()
  // Parts without an entry are dropped from the names, so a removed part is absent here even
  // though it stays in `list`.
  const listed = () => editor.parts.partsWithPrices()!.flatMap(({ listEntry }) => listEntry?.attr_name3 ?? [])
  const isDrawn = (part: string) => editor.layers.some(({ src }) => src.includes(`-${part}-`))
  // Changes the bottom first, so that `share` returns the parts and not the scheme.
  await tap(() => editor.parts.setColor(1))
  await tap(() => editor.parts.setPart(partAt('pk')))
  await tap(() => editor.parts.setPart(partAt('pk')))
  // A hidden inlay is only left out of the drawing. It is still listed, and the shared pictures
  // checked below still contain it.
  expect([isDrawn('pk'), listed()]).toEqual([false, ['dc', 'mc', 'pk', 'gb']])
  expect(share()).toMatchObject({
    front_img: [expect.stringContaining('-mc'), expect.stringContaining('-pk-')],
  })
  // The second option of the inlay is "none", which takes it out of the list too.
  await tap(() => editor.parts.setLevel('option', 1))
  expect(listed()).toEqual(['dc', 'mc', 'gb'])
  await tap(() => editor.parts.setPart(partAt('gb')))
  await tap(() => editor.parts.setPart(partAt('gb')))
  // The high side has no hidden state: the second tap removes it from the drawing and the list at
  // once.
  expect([isDrawn('gb'), listed()]).toEqual([false, ['dc', 'mc']])
  // Nothing is left loading, and a removed part has no colors to choose from.
  expect([editor.parts.loadingAt('option'), editor.parts.current!.path.color]).toEqual([-1, undefined])
  // The other parts still show the names of their colors.
  expect(editor.parts.isColorNamed).toBe(true)
  // Choosing a real option is the way back for a removed part.
  await tap(() => editor.parts.setLevel('option', 0))
  expect([isDrawn('gb'), listed()]).toEqual([true, ['dc', 'mc', 'gb']])
})

test.each(['pk', 'gb'])(
  'if the list of %s failed, the next tap on the part loads it again and does not remove the part',
  async (part) => {
    const { editor, failures, tap, dress, partAt } = open()
    await dress()
    await tap(() => editor.parts.setColor(1))
    const before = JSON.stringify(editor.layers)
    failures.getFootAttrs = refusedResult('维护中')
    await tap(() => editor.parts.setPart(partAt(part)))
    // From here on the endpoint gives its usual answer again.
    delete failures.getFootAttrs
    await tap(() => editor.parts.setPart(partAt(part)))
    // The first tap left the part without a list, so the second one counts as opening it. The
    // scheme's color is marked and no layer has changed.
    expect([editor.parts.markOf('color'), JSON.stringify(editor.layers)]).toEqual([0, before])
  },
)

test('if the first chosen color has no picture, the scheme stays on screen until the next choice', async () => {
  const { editor, toasts, share, tap, dress } = open()
  // Has to be set before `dress`, which opens the bottom and already requests its picture.
  cdn.missing.add('-dc-')
  await dress()
  // A picture that doesn't exist has its own message, unlike a lost one, which is reported as a
  // network error.
  expect(toasts).toEqual(['该颜色暂无效果图'])
  expect(share()).toMatchObject({ type: 'plan' })
  expect(editor.layers.map(({ src }) => src)).toContain('7/甲1-base.png')
  cdn.missing.clear()
  await tap(() => editor.parts.setColor(1))
  expect(share()).toMatchObject({
    type: 'diy',
    back_img: [expect.stringContaining('-ling-hei.png'), expect.stringContaining('-gb-')],
  })
})

test('if pictures of parts are lost, the scheme stays, and the next tap loads them again', async () => {
  const { editor, toasts, tap } = open()
  await tap(editor.car.start)
  await tap(editor.plans.open)
  // Matches the pictures of parts but not those of the scheme, which are already on screen.
  cdn.lost.add('uploads/images/product')
  await tap(editor.parts.enter)
  // Without its pictures the list of parts isn't set at all, so the same tap can start over below.
  expect([editor.parts.list, toasts]).toEqual([undefined, [NETWORK_ERROR]])
  cdn.lost.clear()
  await tap(editor.parts.enter)
  expect(editor.parts.list).toBeDefined()
})

test('if the picture of a color is lost, the look stays and a message is shown, unless another color was tapped', async () => {
  const { editor, toasts, share, tap, dress } = open()
  await dress()
  const look = () => JSON.stringify([share(), editor.layers, editor.parts.markOf('color')])
  const before = look()
  // The picture of the second color can't be loaded, though it may exist. The earlier color
  // therefore stays applied and marked.
  cdn.lost.add('-hei.png')
  await tap(() => editor.parts.setColor(1))
  expect([look(), toasts]).toEqual([before, [NETWORK_ERROR]])
  let release = () => {}
  // The picture is still lost, but now it fails only after `release`, when the first color has
  // been tapped.
  cdn.late = { of: '-hei.png', until: new Promise((resolve) => (release = resolve)) }
  await tap(() => editor.parts.setColor(1))
  await tap(() => editor.parts.setColor(0))
  await tap(release)
  // There is still just one message, from the first attempt. The failure of a replaced color is of
  // no interest to staff.
  expect([look(), toasts]).toEqual([before, [NETWORK_ERROR]])
  cdn.lost.clear()
  await tap(() => editor.parts.setColor(1))
  expect(share()).toMatchObject({ back_img: [expect.stringContaining('-hei.png'), expect.anything()] })
})

test('options that load late belong to the part that requested them, and opening that part loads the rest', async () => {
  const { editor, answers, tap, dress, partAt } = open()
  await dress()
  const usual = answers.getFootAttrs!
  let answer = () => {}
  // Each request waits until `answer` is called, which then answers with the parameters of that
  // request.
  answers.getFootAttrs = (params) => new Promise((resolve) => (answer = () => resolve(usual(params))))
  await tap(() => editor.parts.setPart(partAt('mc')))
  // Only the request of the top is held back. The inlay opened next loads at once.
  answers.getFootAttrs = usual
  await tap(() => editor.parts.setPart(partAt('pk')))
  await tap(answer)
  // The options of the top, 15 and 14, arrived while the inlay was open and must not replace its
  // own.
  expect(editor.parts.current).toMatchObject({
    named: 'pk',
    path: { option: { items: [{ id: 261 }, { id: 210 }] } },
  })
  // The late answer brought only the options of the top. Opening it again also loads the colors,
  // which were still missing.
  await tap(() => editor.parts.setPart(partAt('mc')))
  expect(editor.parts.current).toMatchObject({
    named: 'mc',
    path: { option: { items: [{ id: 15 }, { id: 14 }] }, color: { index: 0 } },
  })
})

// Each case lists the requests in the order they are sent: first the options, then the colors,
// with type 4 for materials, 7 for textures, 6 for patterns and 5 for colors. `foot` asks for
// materials and textures of the bottom, so it sends 4, 7 and 5, while `foot_2` starts with 7. The
// editions also differ in the fields they send: 210 is the `pattern` of the bottom, but the
// `style` of the high side in `foot_cut`.
test.each<[EditionName, string, RequestBody[]]>([
  [
    'foot',
    'dc',
    [
      { body: 234, current_id: 234, need_attr_type: 4, pattern: 210, texture: 241 },
      { body: 234, current_id: 15, need_attr_type: 7, pattern: 210, material: 15 },
      { body: 234, current_id: 241, need_attr_type: 5, pattern: 210, material: 15, texture: 241 },
    ],
  ],
  [
    'foot_2',
    'dc',
    [
      { body: 234, current_id: 210, need_attr_type: 7, pattern: 210, material: 15 },
      { body: 234, current_id: 241, need_attr_type: 5, pattern: 210, material: 15, texture: 241 },
    ],
  ],
  [
    'foot_2',
    'mc',
    [
      { body: 233, current_id: 233, need_attr_type: 4 },
      { body: 233, current_id: 231, need_attr_type: 5, material: 15 },
    ],
  ],
  [
    'foot_xu',
    'pk',
    [
      { body: 209, current_id: 15, need_attr_type: 6, material: 15 },
      { body: 209, current_id: 231, need_attr_type: 5, material: 15, texture: 231 },
    ],
  ],
  [
    'foot_cut',
    'gb',
    [
      { body: 232, current_id: 232, need_attr_type: 4 },
      { body: 232, current_id: 231, need_attr_type: 5, style: 210, material: 15, texture: 231 },
    ],
  ],
])('the requests of %s for the options and colors of the part %s', async (of, part, expected) => {
  const { editor, requests, tap, dress, partAt } = open(of)
  await dress()
  // `dress` already opens the bottom, so its requests are the ones to check for `dc`. For another
  // part they are cleared first.
  if (part !== 'dc') {
    requests.length = 0
    await tap(() => editor.parts.setPart(partAt(part)))
  }
  // The cases leave out plan, product and view, which are the same in every request and are added
  // here.
  expect(requests.flatMap(([name, body]) => (name === 'getFootAttrs' ? [body] : []))).toEqual(
    expected.map((body) => ({ plan_id: 1, product_id: 7, view: 116, ...body })),
  )
})
