/*
 * Plays sequences of taps on the cover editor and checks what it then shows, shares and reports.
 * `open` creates an editor with fake server answers and pictures; tests replace `answers`, add
 * `failures` or hold back pictures through `cdn` to force a certain order of events. Most follow
 * the same path, since each step needs the one before: start the car, open the plans, enter the
 * parts. The share record and the layers serve as evidence of the look that is applied.
 */
import { beforeEach, expect, test, vi } from 'vitest'

vi.mock('@/features/editor2d/pictures', () => import('../../../tests/fakeImages'))

import type { Scheme } from '@/features/editor2d/types'
import { NETWORK_ERROR, refusedResult } from '@/net/apiResult'
import { createCoverHarness as open, plan, scheme } from '../../../tests/coverHarness'
import { cdn } from '../../../tests/fakeImages'

// Delays pass only when the fake clock is advanced, not in real time.
beforeEach(() => void vi.useFakeTimers())

test('changed parts stay in the list when the car gets another original color', async () => {
  const { editor, share, tap } = open('seat')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  await tap(editor.parts.enter)
  // Index 1 is the color with id 2. It applies to the opened part, here the first one, so only zt
  // is expected to change.
  await tap(() => editor.parts.setColor(1))
  await tap(() => editor.car.setOriginalColor(1))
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

// The second value of each case is a piece of the picture's address. It selects the pictures that
// are held back, and also tells whether the parts must be opened first.
test.each<[string, string, (editor: ReturnType<typeof open>['editor'], index: number) => unknown]>([
  ['scheme', '乙-back', ({ plans }, index) => plans.setScheme(index)],
  ['car color', 'car11', ({ car }, index) => car.setOriginalColor(index)],
  ['part’s color', '-c2', ({ parts }, index) => parts.setColor(index)],
])(
  'a %s that was replaced by another tap is never shown, even if its pictures load later',
  async (_, of, choose) => {
    const { editor, share, tap } = open('seat')
    await tap(editor.car.start)
    await tap(editor.plans.open)
    if (of === '-c2') await tap(editor.parts.enter)
    await tap(() => choose(editor, 0))
    // The look with choice 0 is the reference: after choice 1 and a return to 0 it must be the
    // same again.
    const before = JSON.stringify([share(), editor.layers])
    let release = () => {}
    cdn.late = { of, until: new Promise((resolve) => (release = resolve)) }
    await tap(() => choose(editor, 1))
    await tap(() => choose(editor, 0))
    // The pictures of choice 1 arrive only now, after choice 0 was tapped again, and must not
    // replace it.
    await tap(release)
    expect(JSON.stringify([share(), editor.layers])).toBe(before)
  },
)

test('a color that was just tapped is applied before another part opens or the look is shared', async () => {
  const { editor, share, tap } = open('seat')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  await tap(editor.parts.enter)
  // Not awaited on purpose of the test: the color is still pending when the next part is tapped.
  editor.parts.setColor(1)
  await tap(() => editor.parts.setPart(1))
  expect(editor.parts.index).toBe(1)
  editor.parts.setColor(1)
  // Waits for the pending color of the second part, so the share that follows already contains it.
  expect(await editor.settled()).toBe(true)
  // The first two parts have the tapped color with id 2, and the third keeps id 1.
  expect(share()).toMatchObject({ list_arr: [{ attr_id5: 2 }, { attr_id5: 2 }, { attr_id5: 1 }, {}] })
})

test('another shape starts without a plan, even if a response for the previous shape arrives later', async () => {
  const { editor, answers, share, tap } = open('seat')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  expect(share()).toMatchObject({ type: 'plan', plan_title: '皮 方案1', color_title: '甲', price: 101 })
  await tap(() => editor.car.setOriginalColor(1))
  let answer = (_: Scheme[]) => {}
  // The answer is held back until `answer` is called, which happens after the shape has changed.
  answers.getSeatColors = () => new Promise<Scheme[]>((resolve) => (answer = resolve))
  await tap(() => editor.plans.setPlan(1))
  await tap(() => editor.car.setShape(1))
  await tap(() => answer([scheme('迟')]))
  expect(share()).toBe('请选择方案')
  // Shape 2 appears in its original color 0, although color 1 was chosen for the previous shape.
  expect(editor.layers.map(({ src }) => src)).toEqual(['car20.jpg', 'seats20.png'])
})

test('opening the parts waits for the plan that is loading', async () => {
  const { editor, answers, toasts, share, tap } = open('seat')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  let answer = (_: Scheme[]) => {}
  answers.getSeatColors = () => new Promise<Scheme[]>((resolve) => (answer = resolve))
  await tap(() => editor.plans.setPlan(1))
  await tap(editor.parts.enter)
  // While plan 1 loads it is only pending: plan 0 stays marked, and no message tells staff that
  // the parts can't be opened yet.
  expect([toasts, editor.plans.markedPlan, editor.taps.pendingIndex('plan')]).toEqual([[], 0, 1])
  expect(share()).toMatchObject({ type: 'plan', plan_title: '皮 方案1', color_title: '甲' })
  await tap(() => answer([scheme('乙')]))
  // One answer completes both taps: the new plan is applied first, then its parts are opened.
  expect(share()).toMatchObject({ type: 'diy', plan_title: '皮 方案2', color_title: '乙' })
})

test('tapping the same scheme again removes the changed parts from picture and share', async () => {
  const { editor, share, tap } = open('wheel')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  await tap(editor.parts.enter)
  // A wheel has no seat rows, so the pictures of its parts are all in `back_img`.
  expect(share()).toMatchObject({ type: 'diy', front_img: [] })
  expect(editor.plans.markedScheme).toBe(0)
  await tap(() => editor.parts.setColor(1))
  // With a changed color the look no longer equals a scheme, so none is marked and no title is
  // shown.
  expect([editor.plans.markedScheme, editor.plans.schemeTitle]).toEqual([-1, undefined])
  // Index 0 was the scheme before the change too, so the tap must not be ignored as a repetition.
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
  const categories = [
    { title: '皮', plans: [plan(1), plan(2)] },
    { title: '冰丝', plans: null },
  ]
  const { editor, answers, failures, toasts, share, tap } = open('seat', { categories })
  await tap(editor.car.start)
  failures.getSeatPlans = refusedResult('维护中')
  await tap(editor.plans.open)
  delete failures.getSeatPlans
  await tap(editor.plans.open)
  // This category has null plans, so the editor stays in category 0.
  await tap(() => editor.plans.setCategory(1))
  expect(editor.plans.categoryIndex).toBe(0)
  failures.getSeatColors = refusedResult('无权查看')
  answers.getSeatColors = () => []
  // The first tap is refused. The failure is then removed, so the second gets an empty list of
  // schemes. Both must leave the look of the first plan in place.
  for (let taps = 0; taps < 2; taps++) {
    await tap(() => editor.plans.setPlan(1))
    expect(share()).toMatchObject({ plan_title: '皮 方案1' })
    delete failures.getSeatColors
  }
  // The first scheme has no pictures, so the tap on the plan can't apply it and the old look
  // remains.
  answers.getSeatColors = () => [scheme('预告', { productColor: [] }), scheme('丙')]
  await tap(() => editor.plans.setPlan(1))
  expect(share()).toMatchObject({ plan_title: '皮 方案1' })
  // The other schemes of that plan are listed, although the first one failed.
  await tap(() => editor.plans.setScheme(1))
  expect(share()).toMatchObject({ plan_title: '皮 方案2', color_title: '丙' })
  // Each of the five failed taps leaves exactly one message, in the order of the taps.
  expect(toasts).toEqual(['维护中', '该分类暂无数据', '无权查看', '该方案暂无配色', '该颜色暂无数据'])
})

test('a tap on a shape shows it even if the reloaded list of shapes is refused or has another order', async () => {
  const { editor, answers, failures, onRefused, toasts, tap } = open('wheel')
  await tap(editor.car.start)
  const [first, second] = editor.car.shapes
  failures.getSteeringWheel = refusedResult('维护中')
  // Tapping a wheel's shape loads the list of shapes again. If that is refused, the earlier list
  // still serves: the tapped shape is shown with a message, and `onRefused` isn't called.
  await tap(() => editor.car.setShape(1))
  expect([editor.car.shape, toasts, onRefused.mock.calls]).toEqual([second, ['维护中'], []])
  delete failures.getSteeringWheel
  answers.getSteeringWheel = () => [second, first]
  await tap(() => editor.car.setShape(0))
  // The tap meant index 0 of the old list. The reloaded list is reversed, so the same shape is now
  // found at index 1.
  expect([editor.car.shape, editor.car.shapeIndex]).toEqual([first, 1])
})

test('a color without a picture shows a message, and the next color shows its name again', async () => {
  const { editor, share, toasts, tap } = open('seat')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  await tap(editor.parts.enter)
  // Only the back row lacks its picture in color 2; the front row has one.
  cdn.missing.add('-hp-zt-pi-c2')
  await tap(() => editor.parts.setColor(1))
  expect([toasts, editor.parts.isColorNamed]).toEqual([['该颜色暂无效果图'], false])
  // The color is applied all the same, with an empty picture in the back row. Compare lost
  // pictures, which leave the look unchanged.
  expect(share()).toMatchObject({
    back_img: ['/static/images/nullBg.png', expect.anything(), expect.anything(), expect.anything()],
    front_img: [
      expect.stringContaining('-qp-zt-pi-c2.png'),
      expect.anything(),
      expect.anything(),
      expect.anything(),
    ],
  })
  await tap(() => editor.parts.setColor(0))
  expect(editor.parts.isColorNamed).toBe(true)
})

test('the colors of a part are loaded again if they were refused when the menu opened', async () => {
  const { editor, failures, tap } = open('seat')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  failures.getSeatAttrs = refusedResult('维护中')
  await tap(editor.parts.enter)
  expect(editor.parts.hasNoColors).toBe(true)
  delete failures.getSeatAttrs
  // Entering again while the menu is already open must repeat the refused request.
  await tap(editor.parts.enter)
  expect([editor.parts.hasNoColors, editor.parts.current?.colors.length]).toEqual([false, 2])
})

test('if pictures of parts are lost, the look stays, and the next tap loads them again', async () => {
  const { editor, share, toasts, tap } = open('seat')
  await tap(editor.car.start)
  await tap(editor.plans.open)
  cdn.lost.add('hp-zt-')
  await tap(editor.parts.enter)
  // `splice(0)` also empties the messages, so the later check sees only the new one.
  expect([editor.parts.list, toasts.splice(0)]).toEqual([undefined, [NETWORK_ERROR]])
  cdn.lost.clear()
  await tap(editor.parts.enter)
  const before = JSON.stringify([share(), editor.layers])
  // One lost picture in the back row is enough to keep the whole color from being applied, so both
  // rows stay in the same color.
  cdn.lost.add('-hp-zt-pi-c2')
  await tap(() => editor.parts.setColor(1))
  expect([toasts, JSON.stringify([share(), editor.layers])]).toEqual([[NETWORK_ERROR], before])
  cdn.lost.clear()
  await tap(() => editor.parts.setColor(1))
  expect(share()).toMatchObject({ list_arr: [{ attr_id5: 2 }, {}, {}, {}] })
})
