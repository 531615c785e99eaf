/*
 * Drives the interior editor through a harness and compares what staff would see with what was
 * drawn, sent, toasted, asked and opened. A test acts through `harness.editor`, lets pending work
 * end with `settle`, and then reads the harness's records, such as `drawn`, `sent` and
 * `openedPages`. A function put into `harness.next` under the name of an endpoint or drawing step
 * replaces the answer of the next such call; once it is used up, a second try gets the normal
 * answer, and many tests rely on that. A `held()` step keeps a call waiting until `release()`,
 * which makes it possible to act in the middle of a load. Harness data changes during a test, so
 * tests and rounds that need a fresh start create a harness of their own.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { watch } from 'vue'
import { restartIdleTimeouts } from '@/base/idleTimeout'
import type { Layer, LayeredLook } from '@/engine/panorama/types'
import { type VrShareContent, vrShareContent } from '@/features/share/content'
import { noResponse, toApiResult } from '@/net/apiResult'
import type { UserColor } from '../../../server/endpoints/interior'
import { interiorEditions, type InteriorEdition } from './editions'
import { withoutSystems } from './rules'
import { SHARE_POSE } from './share'
import { held, settle, createInteriorHarness } from '../../../tests/editorHarness'
import type { HueColor, HueGroupItem, MyPlan, PlanHue, VrPlanTop } from './types'

// The clock has to be mocked before a harness exists, so that timers started by the editor run on
// it and waits of several seconds cost no real time. `void` keeps the hook from returning the `vi`
// object, because Vitest can act on what a `beforeEach` hook returns.
beforeEach(() => void vi.useFakeTimers())

type Harness = ReturnType<typeof createInteriorHarness>
/**
 * Both levels are spread into new objects. Setting `zones` on the menus of `interiorEditions.main`
 * itself would give the zones menu to the tests that use the main edition too.
 */
const withZones: InteriorEdition = {
  ...interiorEditions.main,
  menus: { ...interiorEditions.main.menus, zones: 'is_hue' },
}

/**
 * Resolves when the first plan has been loaded, so its caller starts with a picture on screen. A
 * test that changes an answer of the first load can't use it: it has to create the harness itself
 * and fill `next` before it calls `start()`.
 */
async function opened(options?: Parameters<typeof createInteriorHarness>[0]) {
  const harness = createInteriorHarness(options)
  await harness.editor.start()
  return harness
}
/** Folder of the tiles that were loaded last: plan, scheme, viewpoint. */
const tiles = ({ drawn }: Harness) =>
  drawn
    .filter(({ step }) => step === 'start' || step === 'swap')
    .map((call) => /(\d+\/\d+\/\d+)\/cube_$/.exec((call.with as { img_path: string }).img_path)?.[1])
    .at(-1)
/** Keys of the layers that got new pictures. */
const changedLayers = ({ drawn }: Harness) =>
  drawn.flatMap((call) => (call.step === 'swapLayers' ? (call.with as Layer[]).map(({ key }) => key) : []))
/**
 * The result of `act` is deliberately not awaited. With a held step its promise stays open until
 * `release()`, so awaiting it would block the test before it gets there. `settle` lets everything
 * finish that isn't held.
 */
const tap = async (act: () => unknown) => {
  void act()
  await settle()
}
/**
 * Gives undefined if no such call was sent, which one test uses to show that nothing was stored.
 * With several calls of the same name, the last one counts.
 */
const lastBody = ({ sent }: Harness, name: string) => sent.filter((call) => call.name === name).at(-1)?.body
/**
 * Without a matching call, `String(undefined)` is the text "undefined", which `JSON.parse`
 * rejects, so the test fails loudly instead of comparing an empty value. Shares of a plain scheme
 * have their content in `createShare`; for looks made in the zones or parts menu the tests read it
 * from `editShare`.
 */
const content = (harness: Harness, name = 'createShare') =>
  JSON.parse(String(lastBody(harness, name)?.content)) as VrShareContent

describe('plans, schemes and viewpoints', () => {
  test('the page opens with the first scheme of the first plan', async () => {
    const harness = await opened()
    // The folder is plan, scheme, viewpoint. Scheme ids are the plan's id followed by a number
    // that starts at 1, while the editor counts from 0: scheme index 0 of plan 10101 is 1010101,
    // and index 3 is 1010104. The viewpoint in the folder is the index itself.
    expect(tiles(harness)).toBe('10101/1010101/0')
    expect(harness.loadings).toEqual([])
    expect(harness.toasts).toEqual([])
  })

  // Of the two choices made before, the scheme is dropped and the viewpoint kept. Scheme index 3
  // and viewpoint 1 in plan 10101 therefore become scheme index 0 and viewpoint 1 in plan 10102,
  // which gives the folder 10102/1010201/1.
  test('choosing another plan shows its first scheme from the current viewpoint', async () => {
    const harness = await opened()
    const { tree } = harness.editor
    await tap(() => tree.chooseScheme(3))
    await tap(() => tree.chooseViewpoint(1))
    expect(tiles(harness)).toBe('10101/1010104/1')
    harness.editor.pageState.isTrayOpen = true
    await tap(() => tree.choosePlan(1))
    expect(tiles(harness)).toBe('10102/1010201/1')
    // The tool bar closes, because it hides the viewpoints and the color's name.
    expect(harness.editor.pageState.isTrayOpen).toBe(false)
    expect(tree).toMatchObject({ schemeIndex: 0, viewpoint: 1 })
  })

  test('if two plans are tapped in a row, the second one opens, whichever response arrives first', async () => {
    const harness = await opened()
    const { tree } = harness.editor
    // Two separate held steps are needed to control the order of the answers. `next` is filled
    // again between the taps, so that the first request waits for `first` and the second one for
    // `second`.
    const [first, second] = [held(), held()]
    harness.next.getVrPartsAndOthers = first.step
    void tree.choosePlan(1)
    harness.next.getVrPartsAndOthers = second.step
    void tree.chooseSeries(1)
    first.release()
    await settle()
    // The answer to the outdated tap has arrived by now. It must neither show its plan nor end the
    // loading, since the plan tapped last is still on its way. The position already points to that
    // one: series 1, plan 0.
    expect(tree).toMatchObject({ position: { series: 1, plan: 0 }, isPlanLoading: true })
    second.release()
    await settle()
    expect(tree.current?.plan.id).toBe(10103)
    expect(tree.schemes.map(({ id }) => id)).toEqual([1010301, 1010302, 1010303])
    expect(tiles(harness)).toBe('10103/1010301/0')
    expect(tree.isPlanLoading).toBe(false)
  })

  test('plan, price and scheme change only when the new plan has its picture', async () => {
    const harness = await opened()
    const { tree } = harness.editor
    await tap(() => tree.chooseScheme(3))
    // Four values that have to change together. While plan 1 loads they are [0, 1, 18800, 3]: plan
    // 0 stays marked with its price and scheme, and 1 is the plan being loaded. Afterwards they
    // are [1, -1, 15800, 0], where -1 means that no plan is loading.
    const marks = () => [tree.markedPlan, tree.loadingPlan, tree.current!.plan.price, tree.schemeIndex]
    const slow = held()
    harness.next.swap = slow.step
    void tree.choosePlan(1)
    await settle()
    // Viewpoints can't be chosen while a plan is loading.
    tree.chooseViewpoint(2)
    // The ignored tap on viewpoint 2 leaves no trace in these values. It shows further down
    // instead, where the new plan's folder ends in viewpoint 0.
    expect(marks()).toEqual([0, 1, 18800, 3])
    slow.release()
    await settle()
    expect(marks()).toEqual([1, -1, 15800, 0])
    expect(tiles(harness)).toBe('10102/1010201/0')

    // The way back to plan 0 fails at its picture. Plan 1 is still on screen, so the failure is
    // reported by a toast and `tree.failure` stays undefined; that field is for a page that has no
    // picture to show.
    harness.next.swap = () => 'failed'
    await tap(() => tree.choosePlan(0))
    expect(marks()).toEqual([1, -1, 15800, 0])
    expect([harness.toasts, tree.failure, harness.loadings]).toEqual([['图片加载失败'], undefined, []])
  })

  test('if the first plan of a tab fails to load, the tab shows its other plans, and the plan on screen stays selected', async () => {
    const harness = await opened()
    const { tree } = harness.editor
    await tap(() => tree.choosePlan(1))
    await tap(() => tree.chooseScheme(1))
    harness.next.swap = () => 'failed'
    await tap(() => tree.chooseTab(1))
    // The tab does change to 1 although its first plan failed. No plan is marked in it (-1),
    // because the plan on screen belongs to tab 0, and the list must still be filled so that staff
    // can tap another plan.
    expect([tree.position.top, tree.markedPlan, tree.plans.length > 0]).toEqual([1, -1, true])
    expect([tree.current!.plan.id, tree.schemeIndex]).toEqual([10102, 1])
    // Emptied so that the next check sees just what the return to tab 0 draws. Plan 10102 never
    // left the screen, so nothing may be drawn, and its old marks, plan 1 and scheme 1, come back.
    harness.drawn.length = 0
    await tap(() => tree.chooseTab(0))
    expect([tree.markedPlan, tree.schemeIndex, harness.drawn]).toEqual([1, 1, []])
  })

  // Loading a plan can be interrupted at its parts, its color schemes or its picture, and each of
  // these waits gets a run. The scheme and viewpoint are moved away from 0 first; otherwise a
  // reset to the first scheme would go unnoticed.
  test.each(['getVrPartsAndOthers', 'getVrColors', 'swap'])(
    'the back key ends the loading of another plan, also while it waits for %s, and the look stays',
    async (step) => {
      const harness = await opened()
      const { tree } = harness.editor
      await tap(() => tree.chooseScheme(3))
      await tap(() => tree.chooseViewpoint(1))
      const marks = () => [tree.markedPlan, tree.loadingPlan, tree.schemeIndex, tree.viewpoint]
      // Both ways to start a load run in the same harness, one after the other. The second round
      // thus also checks that the first cancelled load left nothing behind that blocks or changes
      // a new one.
      for (const act of [() => tree.choosePlan(1), () => tree.chooseTab(1)]) {
        const slow = held()
        harness.next[step] = slow.step
        await tap(act)
        // Makes sure that the held step really was reached. If it wasn't, the back key would have
        // no loading to end, and the checks below could pass without testing anything.
        expect(tree.isPlanLoading).toBe(true)
        harness.pressBack()
        await settle()
        // The answer is released after the back key on purpose: a late answer to a cancelled load
        // must not bring the other plan onto the screen or raise a message.
        slow.release()
        await settle()
        expect([harness.loadings, harness.dialogs, harness.toasts]).toEqual([[], [], []])
        // The other tab stays open. It doesn't contain the plan on screen.
        expect(marks()).toEqual([tree.position.top === 0 ? 0 : -1, -1, 3, 1])
        expect(harness.state.look!.img_path).toContain('/10101/1010104/1/')
      }
      // Tab 1 is still open here, but the picture belongs to plan 10101 of tab 0. The share has to
      // follow the picture, not the open tab.
      await harness.editor.share(0)
      expect(content(harness)).toMatchObject({ image_path: expect.stringContaining('/10101/1010104/') })
      // A plan whose loading was cancelled can be tapped again. This time nothing is held, so the
      // tab's first plan becomes marked and current.
      await tap(() => tree.choosePlan(0))
      expect([tree.markedPlan, tree.current!.position.top]).toEqual([0, 1])
    },
  )

  test('a retry loads the plan that was tapped last', async () => {
    const harness = createInteriorHarness()
    const { editor, next } = harness
    // `start` is handed over without its editor, so it has to work without `this`. The first round
    // makes the page's first plan fail, the second one plan 1, and both leave the page without a
    // picture.
    for (const act of [editor.start, () => editor.tree.choosePlan(1)]) {
      next.getVrPartsAndOthers = () => false
      await tap(act)
    }
    expect([editor.tree.current, editor.tree.failure]).toEqual([undefined, { reason: 'refused' }])
    // `start()` doubles as the retry. It must go on with plan 1, the last tap, and not begin again
    // with the first plan, so the folder starts with 10102.
    await editor.start()
    expect(tiles(harness)).toBe('10102/1010201/0')
  })

  // The held step is never released, because the load is ended by the function that is returned.
  // Pressing the back key has to wait until the test has started the load, hence a function
  // instead of a direct call.
  const cancelled = (harness: Harness) => {
    harness.next.getVrColors = held().step
    return () => harness.pressBack()
  }
  // A refused load ends by itself, so there is nothing to do afterwards. The empty function lets
  // the test treat both cases alike.
  const failed = (harness: Harness) => {
    harness.next.getVrColors = () => false
    return () => {}
  }
  test.each([
    ['was cancelled', cancelled],
    ['failed to load', failed],
  ])(
    'after another plan %s, a scheme without pictures is selected, and a retry shows its plan',
    async (_, prepare) => {
      // Scheme 5 of this product has no pictures, so after it is chosen the view is empty and a
      // retry is possible. The question is which plan that retry picks: the one whose scheme was
      // chosen last, or the other plan that was tapped earlier and never appeared.
      const harness = await opened({ productId: 191 })
      const { editor, toasts } = harness
      const { tree } = editor
      for (const act of [() => tree.choosePlan(1), () => tree.chooseTab(1)]) {
        const end = prepare(harness)
        await tap(act)
        await tap(end)
        await tap(() => tree.chooseScheme(5))
        // The tap on scheme 5 and perhaps the failed plan have left toasts. They are removed so
        // that the message expected below can come from the retry alone.
        toasts.length = 0
        await editor.start()
        expect([tree.current!.plan.id, tree.schemeIndex, toasts]).toEqual([19101, 5, ['暂无效果图']])
        // Goes back to a scheme with pictures, so that the second round also tries its other plan
        // while there is a picture to keep.
        await tap(() => tree.chooseScheme(1))
      }
      // Without a picture to keep, a plan that fails is loaded by the retry.
      await tap(() => tree.chooseScheme(5))
      // Here the view is empty when the plan fails. Unlike in the loop, the failed plan is then
      // what staff are waiting for, so the retry opens tab 1 and marks its first plan.
      harness.next.getVrColors = () => false
      await tap(() => tree.chooseTab(1))
      await editor.start()
      expect([tree.current!.position.top, tree.markedPlan]).toEqual([1, 0])
    },
  )

  test('the title of the car is known before its first picture arrives', async () => {
    const harness = createInteriorHarness()
    const schemes = held()
    // Holds the load between the list of plans and the first picture and never lets it go on.
    // `current` must still be undefined at that point, while `product` is already known.
    harness.next.getVrColors = schemes.step
    void harness.editor.start()
    await settle()
    expect([harness.editor.tree.current, harness.editor.tree.product?.title]).toEqual([
      undefined,
      'S7 2026款',
    ])
  })

  test('choosing another plan cancels a pending tap on a scheme', async () => {
    const harness = await opened()
    // Not awaited, so this tap is still pending when the plan is chosen. If it survived, a scheme
    // index meant for plan 10101 could be applied after the change of plan; the expected folder
    // has the first scheme of plan 10102.
    harness.editor.tree.chooseScheme(3)
    await tap(() => harness.editor.tree.choosePlan(1))
    expect(tiles(harness)).toBe('10102/1010201/0')
  })

  test('a scheme without pictures clears the view, and the next scheme is shown again', async () => {
    const harness = await opened({ productId: 191 })
    const { tree } = harness.editor
    await tap(() => tree.chooseViewpoint(1))
    await tap(() => tree.chooseScheme(5))
    expect(harness.toasts).toEqual(['暂无效果图'])
    // An empty scheme releases the view instead of keeping the last picture, which would show
    // colors that aren't selected. The next scheme must therefore begin with `start` and not with
    // `swap`, as there is nothing left to swap.
    expect(harness.drawn.at(-1)?.step).toBe('release')
    expect(tree.failure).toEqual({ emptyMessage: '暂无效果图' })
    await tap(() => tree.chooseScheme(1))
    expect(harness.drawn.at(-1)?.step).toBe('start')
    expect(tree.failure).toBeUndefined()
    // Viewpoint 1 was chosen before the view was cleared. After the restart the view is at
    // viewpoint 0 again, and the tree's index has to agree with the folder.
    expect(tiles(harness)).toBe('19101/1910102/0')
    expect(tree.viewpoint).toBe(0)
  })

  // After a failed first picture the viewpoint 0 counts as selected although nothing is shown. A
  // tap on it must not be dismissed as a repeated choice, or the tap would do nothing while the
  // page stays empty.
  test.each<[string, (editor: Harness['editor']) => unknown]>([
    ['a retry', (editor) => editor.start()],
    ['a tap on the selected viewpoint', ({ tree }) => tree.chooseViewpoint(0)],
  ])('if the first picture fails to load, %s loads it again', async (_, again) => {
    const harness = createInteriorHarness()
    // This `start` is the drawing step of the panorama, not the editor's method of the same name.
    // All data arrives in this test; just the picture fails. The color's name must then stay
    // empty, because no color is on screen.
    harness.next.start = () => 'failed'
    await harness.editor.start()
    const { tree } = harness.editor
    expect([tree.failure, harness.editor.colorTitle]).toEqual([{ reason: 'refused' }, undefined])
    await tap(() => again(harness.editor))
    expect(tiles(harness)).toBe('10101/1010101/0')
    expect([tree.failure, harness.editor.colorTitle]).toEqual([undefined, tree.scheme!.title])
  })

  test('the compare view closes when its picture is removed', async () => {
    const harness = await opened()
    const { tree, tools, panorama } = harness.editor
    await tools.toggleCompare()
    expect(panorama.isComparing).toBe(true)
    await tap(() => tree.chooseScheme(5))
    expect(panorama.isComparing).toBe(false)
    // Without a picture there is nothing to compare, so the toggle stays off and says why. That is
    // the second of the two equal toasts below; the first came from choosing scheme 5.
    await tools.toggleCompare()
    expect(panorama.isComparing).toBe(false)
    expect(harness.toasts).toEqual(['暂无效果图', '暂无效果图'])
  })

  /** The viewpoints that the compare view showed. null: it was closed. */
  const compared = ({ drawn }: Harness) =>
    drawn.flatMap(({ step, with: original }) =>
      step === 'compare'
        ? [original && Number(/interior\/101(\d)\/0/.exec(original as string)?.[1]) - 1]
        : [],
    )
  // The tap on the viewpoint isn't awaited, so the compare button has to wait for it. The first
  // drawn step, the opening picture, is cut off; then `swap` must come before `compare`, or the
  // original interior would be shown from the old viewpoint.
  test('the compare view shows a viewpoint that was tapped just before', async () => {
    const harness = await opened()
    harness.editor.tree.chooseViewpoint(1)
    await harness.editor.tools.toggleCompare()
    await settle()
    expect(harness.drawn.slice(1).map(({ step }) => step)).toEqual(['swap', 'compare'])
    expect(harness.editor).toMatchObject({ tree: { viewpoint: 1 }, panorama: { isComparing: true } })
  })

  test('the compare view shows the original interior from the viewpoint of the look', async () => {
    const harness = await opened({ edition: withZones })
    const { tree, tools, panorama } = harness.editor
    // `compared` turns the last digit of the folder back into an index: folder 1013 gives 3 - 1 =
    // 2, the viewpoint chosen here. A step that closes the view has null as its picture and stays
    // null in the list.
    await tap(() => tree.chooseViewpoint(2))
    await tools.toggleCompare()
    // The compare view closes for the snapshot, then it opens again.
    await harness.editor.share(1)
    expect(compared(harness)).toEqual([2, null, 2])
    // Scheme 2 gets a list of just two views, so viewpoint index 2 lies past its end. Choosing
    // that scheme must not close the compare view or draw it anew, so the record below is still
    // the one from the share.
    Object.assign(tree.schemes[2]!.productColor![0]!, {
      productColorImage: [{ view_title: '主驾' }, { view_title: '尾箱' }],
    })
    await tap(() => tree.chooseScheme(2))
    expect(compared(harness)).toEqual([2, null, 2])
    await tap(() => tree.chooseScheme(1))
    harness.drawn.length = 0
    // Zones, parts and saved looks are always shown from the first viewpoint.
    await harness.editor.openMenu('zones')
    // Opening the zones closes the compare view, since it was showing viewpoint 2 and the zones
    // are seen from viewpoint 0. Turning it on again adds 0 to the record.
    expect([compared(harness), panorama.isComparing]).toEqual([[null], false])
    await tools.toggleCompare()
    expect(compared(harness)).toEqual([null, 0])
  })

  test('a scheme is selected and its name shown when its picture has loaded', async () => {
    const harness = await opened()
    const slow = held()
    harness.next.swap = slow.step
    await tap(() => harness.editor.tree.chooseScheme(2))
    // The first value is the selected scheme, the second the one that was tapped and is still
    // loading. They go from [0, 2] to [2, -1], so a tap is visible at once while the selection
    // waits for the picture.
    const marks = () => [harness.editor.tree.schemeIndex, harness.editor.taps.pendingIndex('scheme')]
    // Read while the picture is still held, so this is the name of the old scheme. If the name
    // changed with the tap, it would be equal to the later one and the last check would fail.
    const name = harness.editor.colorTitle
    expect(marks()).toEqual([0, 2])
    slow.release()
    await settle()
    expect(marks()).toEqual([2, -1])
    expect(harness.editor.colorTitle).not.toBe(name)
  })

  test('if a scheme fails to load, the scheme on screen stays selected', async () => {
    const harness = await opened()
    harness.next.swap = () => 'failed'
    await tap(() => harness.editor.tree.chooseScheme(2))
    expect(harness.toasts).toEqual(['图片加载失败'])
    expect(harness.editor.tree.schemeIndex).toBe(0)
    expect(harness.editor.panorama.shown).toBe('tiles')
  })

  test.each([
    ['parts', 'getVrPartsAndOthers'],
    ['schemes', 'getVrColors'],
  ])('if the server refuses the %s of a plan, the plan on screen stays selected', async (_, endpoint) => {
    const harness = await opened()
    // In these answers code 1 stands for success and code 0 for a refusal, whose `msg` is shown as
    // the toast. After either refusal, a tap on a scheme must still act on plan 10101, which is on
    // screen.
    harness.next[endpoint] = () => ({ code: 0, msg: '方案已下架', data: null })
    await tap(() => harness.editor.tree.choosePlan(1))
    expect(harness.toasts).toEqual(['方案已下架'])
    expect(harness.editor.tree).toMatchObject({ markedPlan: 0, isPlanLoading: false })
    await tap(() => harness.editor.tree.chooseScheme(1))
    expect(tiles(harness)).toBe('10101/1010102/0')
  })

  test('a business van opens with the plan from its launch address, also if another series has no plans', async () => {
    const harness = createInteriorHarness({ productId: 111, vanPlanId: '11107' })
    // An override receives the normal answer as a function. The test can thus change one detail
    // and keep the remaining data, instead of writing a whole answer.
    harness.next.getVrPlan = async (real) => {
      const answer = (await real()) as { data: VrPlanTop[] }
      // The added series has null instead of a list of plans. The search for the plan has to get
      // past it; the id also comes as the text '11107' and has to match the number 11107.
      answer.data[0]!.child!.push({ title: '新品', plans: null })
      return answer
    }
    await harness.editor.start()
    expect(harness.editor.tree.current?.plan.id).toBe(11107)
    expect(harness.editor.menus[0]?.title).toBe('最佳配色')
  })

  test.each([
    [
      'no plans',
      { code: 1, msg: '', data: [] },
      '该车型暂无方案数据',
      { emptyMessage: '该车型暂无方案数据' },
    ],
    ['refused', { code: 0, msg: '账号已停用', data: null }, '账号已停用', { reason: 'refused' }],
    // The page itself shows this message, so there is no toast.
    ['no response', false, undefined, { reason: 'lost' }],
  ])('if the plans can’t be loaded, the page says why: %s', async (_, answer, text, failure) => {
    const harness = createInteriorHarness()
    // Three different ends of the same request: an empty list, a refusal with a message and no
    // response. `failure` tells the page which one it was, and the loading has to end in each
    // case.
    harness.next.getVrPlan = () => answer
    await harness.editor.start()
    expect(harness.toasts).toEqual(text ? [text] : [])
    expect(harness.editor.tree.failure).toEqual(failure)
    expect(harness.loadings).toEqual([])
  })

  test('a tab without series shows a message, and the picture stays', async () => {
    const harness = createInteriorHarness()
    harness.next.getVrPlan = async (real) => {
      const answer = (await real()) as { data: VrPlanTop[] }
      return {
        ...answer,
        data: [answer.data[0], { id: 9, title: '新品', show: true, child: [] }, { id: 8, child: [] }],
      }
    }
    await harness.editor.start()
    // The answer has three entries, but the one with id 8 has no `show` and must not become a tab.
    // The entry with id 9 does, although its list of series is empty.
    expect(harness.editor.tree.tabs).toHaveLength(2)
    await tap(() => harness.editor.tree.chooseTab(1))
    expect(harness.toasts).toEqual(['该分类暂无数据'])
    expect(harness.editor.tree.plans).toEqual([])
    // The empty tab is open now, with no plans in it. The schemes still belong to plan 10101, so
    // tapping one has to work as before.
    await tap(() => harness.editor.tree.chooseScheme(1))
    expect(tiles(harness)).toBe('10101/1010102/0')
  })
})

describe('color zones', () => {
  // The options come after the default edition, so a caller can replace it. When this resolves,
  // the zones are on screen and a color can be tapped.
  async function inZones(options = {}) {
    const harness = await opened({ edition: withZones, ...options })
    await harness.editor.openMenu('zones')
    return harness
  }
  const itemsOf = (harness: Harness, zone: number) =>
    harness.editor.look.zoneItems.find((entry) => entry.zone === zone)?.items.map((item) => item.attr_name5)

  test('the other seats get the color of the second row, in the picture and in the list', async () => {
    const harness = await inZones()
    const { zones } = harness.editor
    // Zones are looked up by type, because their position in the list isn't what this test is
    // about. Type 9 is the second row, and type 8 stands for the other seats that follow it.
    const seats = zones.list.findIndex((zone) => zone.hue_type_id === 9)
    zones.choose(seats)
    // The system has to be opened before the color, as the color's index counts within the open
    // system. Color 1 of system 2 is chixiahong here.
    zones.chooseSystem(2)
    await tap(() => zones.chooseColor(1))
    // One tap replaces two layers, the chosen zone's first. The list of items is compared as well,
    // because a share is made from it and must name the same colors as the picture.
    expect(changedLayers(harness)).toEqual(['hue_imgs9', 'hue_imgs8'])
    expect(new Set(itemsOf(harness, 9))).toEqual(new Set(['chixiahong']))
    expect(new Set(itemsOf(harness, 8))).toEqual(new Set(['chixiahong']))
    expect(zones.tiles.map(({ title }) => title)).not.toContain('前后排座椅')
  })

  /** Opens the zones. `change` can edit the server's record of each color first. */
  async function inChangedZones(change: (color: HueColor) => void) {
    const harness = await opened({ edition: withZones })
    // The zones are fetched when the menu opens, so this has to be in place before `openMenu`.
    harness.next.getPlanHue2 = async (real) => {
      const answer = (await real()) as { data: { list: PlanHue[] } }
      // The changes are made in place, and then the unchanged `answer` object is returned. That
      // works because `withoutSystems` hands out the very color objects of the answer, whether or
      // not they are grouped by system; if it returned copies, the edits would be lost.
      for (const zone of answer.data.list) (withoutSystems(zone).data as HueColor[]).forEach(change)
      return answer
    }
    await harness.editor.openMenu('zones')
    return harness
  }

  test('if a color has no pictures for the other seats, only the second row gets it', async () => {
    const harness = await inChangedZones((color) => {
      // Only the record of this color in zone type 8 loses its pictures; the second row still has
      // them. The other seats must then keep both their items and their chosen color, which
      // `others` reads before and after the tap.
      if (color.hue_type_id === 8 && color.title === '赤霞红')
        Object.assign(color, { cube_zip: 0, is_cube: 0 })
    })
    const { zones } = harness.editor
    const others = () => [itemsOf(harness, 8), zones.chosenColors.find((color) => color.hue_type_id === 8)]
    const before = others()
    zones.choose(zones.list.findIndex((zone) => zone.hue_type_id === 9))
    zones.chooseSystem(2)
    await tap(() => zones.chooseColor(1))
    expect(changedLayers(harness)).toEqual(['hue_imgs9'])
    expect([new Set(itemsOf(harness, 9)), zones.colorTitle]).toEqual([new Set(['chixiahong']), '赤霞红'])
    expect(others()).toEqual(before)
  })

  test('if the scheme has no color for the other seats, only the second row gets a color', async () => {
    const harness = await opened({ edition: withZones })
    const { tree, zones } = harness.editor
    const { hue } = tree.scheme!
    // The array is changed in place, because the tree holds a reference to it. The filtered list
    // is worked out before `splice` removes anything, since arguments are evaluated first. It must
    // happen before the menu opens, as the zones start with the colors of the scheme.
    hue.splice(0, hue.length, ...hue.filter(({ hue_type_id }) => hue_type_id !== 8))
    await harness.editor.openMenu('zones')
    zones.choose(zones.list.findIndex((zone) => zone.hue_type_id === 9))
    zones.chooseSystem(2)
    await tap(() => zones.chooseColor(1))
    expect(changedLayers(harness)).toEqual(['hue_imgs9'])
    expect([zones.colorTitle, new Set(itemsOf(harness, 9))]).toEqual(['赤霞红', new Set(['chixiahong'])])
    // Zone type 8 has no color from the start, and the tap on the second row must not give it one.
    // `itemsOf` finds no entry for it at all, hence undefined and not an empty list.
    expect([zones.chosenColors.map(({ hue_type_id }) => hue_type_id), itemsOf(harness, 8)]).toEqual([
      expect.not.arrayContaining([8]),
      undefined,
    ])
  })

  test('a color without a list of items can be applied and shared', async () => {
    const harness = await inChangedZones((color) => {
      // A color without a list adds no items to the share, but the rest of the list must remain.
      // That is why the test looks for the children of another part and for the absence of this
      // color's code, yueyinghui.
      if (color.title === '月影灰') Object.assign(color, { hueGroup: null })
    })
    await tap(() => harness.editor.zones.chooseColor(3))
    await harness.editor.share(0)
    expect(harness.toasts).toEqual([])
    const parts = content(harness, 'editShare').list_arr
    expect(parts.find(({ named }) => named === 'jd')!.child!.length).toBeGreaterThan(0)
    expect(JSON.stringify(parts)).not.toContain('yueyinghui')
  })

  test('a color that fails to load changes nothing', async () => {
    const harness = await inZones()
    const before = harness.editor.look.zoneItems
    // The request for the new layers fails, so the picture keeps the old color. The list has to
    // stay as it was too, or a share would name a color that isn't on screen.
    harness.next.swapLayers = () => false
    await tap(() => harness.editor.zones.chooseColor(2))
    expect(harness.editor.look.zoneItems).toEqual(before)
    expect(harness.loadings).toEqual([])
  })

  test('each share lists the colors that were on screen when it was made', async () => {
    const harness = await inZones()
    const colors = () =>
      content(harness, 'editShare').list_arr.flatMap((part) => part.child!.map((item) => item.attr_name5))
    // Sharing first with the scheme's colors and then after a change shows that the list is built
    // anew for a share. A list kept from the first one would lack the code of color 3.
    await harness.editor.share(0)
    expect(colors()).not.toContain('yueyinghui')
    await tap(() => harness.editor.zones.chooseColor(3))
    await harness.editor.share(0)
    expect(colors()).toContain('yueyinghui')
    expect(content(harness, 'editShare')).toMatchObject({ type: 'hueColor' })
  })

  test('leaving recolored zones for another look needs confirmation', async () => {
    const harness = await inZones()
    const { editor, next, dialogs } = harness
    await tap(() => editor.zones.chooseColor(3))
    // Declines the first question. The second attempt to leave is confirmed, as the override has
    // been used up by then.
    next.question = () => false
    await editor.openMenu('plans')
    expect(dialogs).toEqual(['离开后当前定制效果将消失，是否离开'])
    expect(editor).toMatchObject({ pageState: { menu: 'zones' }, panorama: { shown: 'zones' } })
    expect(itemsOf(harness, 1)).toContain('yueyinghui')

    await editor.openMenu('plans')
    // Leaving drops the recoloring, so the zones open with the scheme's colors. Two dialogs in
    // total, one declined and one confirmed, prove that the last change of menu asked nothing.
    await editor.openMenu('zones')
    // The zones have the scheme's colors again, so there is nothing to confirm.
    await editor.openMenu('saved')
    expect(dialogs).toHaveLength(2)
  })

  test('if the plan has no zones, the zones menu shows a message and the panorama stays', async () => {
    const harness = await opened({ edition: withZones })
    // A successful answer with an empty list, not a refusal. The message therefore comes from the
    // editor, and the tiles of the plan must not be cleared for a look that can't be built.
    harness.next.getPlanHue2 = () => ({ code: 1, msg: '', data: [] })
    await harness.editor.openMenu('zones')
    expect(harness.toasts).toEqual(['暂无区域搭配数据'])
    expect(harness.editor.panorama.shown).toBe('tiles')
    expect(harness.loadings).toEqual([])
  })
})

describe('parts menu', () => {
  async function inParts(options = {}) {
    const harness = await opened(options)
    await harness.editor.openMenu('parts')
    return harness
  }
  // Positions are looked up by code, so the tests don't depend on the order in which the parts are
  // listed.
  const partAt = (harness: Harness, named: string) =>
    harness.editor.parts.list.findIndex((part) => part.named === named)
  /** Opens a part and one of its sub-parts. */
  async function open(harness: Harness, part: string, subPart: string) {
    const { parts } = harness.editor
    await tap(() => parts.choosePart(partAt(harness, part)))
    // A function, so that the index is worked out when the sub-part is tapped. By then the tap on
    // the part has replaced the list; an index read earlier would belong to the part that was open
    // before.
    const child = () => parts.subParts.items.findIndex(({ named }) => named === subPart)
    await tap(() => parts.chooseSubPart(child()))
  }
  // Makes the taps in the order in which the lists depend on each other: a material brings its
  // systems, and a system its colors. The switch of system isn't awaited, so it has to take effect
  // at once for the color's index to count in the new system.
  const choose = async (harness: Harness, material: string, system = 0, color = 0) => {
    const { parts } = harness.editor
    await tap(() => parts.chooseMaterial(parts.materials.items.findIndex(({ named }) => named === material)))
    if (parts.system !== system) parts.chooseSystem(system)
    await tap(() => parts.chooseColor(color))
  }
  // The cast hides that `find` can return undefined. With a wrong code, reading a field throws or
  // the comparison fails, so a mistake in a test doesn't pass silently.
  const item = (harness: Harness, part: string, subPart: string) =>
    harness.editor.look.items.find((i) => i.type_named === part && i.attr_name3 === subPart) as HueGroupItem

  test('the menu opens with all layers over the original interior, and nothing is selected', async () => {
    const harness = await inParts()
    // A layered look consists of a base picture and layers on top of it. The base is folder 1011,
    // the original interior from viewpoint 0, so a layer that is absent would show the original
    // material in its place.
    const { base, layers } = harness.drawn.at(-1)?.with as LayeredLook
    expect(base).toContain('/101/interior/1011/0/cube_')
    expect(layers.map(({ key }) => key)).toContain('zd_qz')
    // The first part is open, but -1 for sub-part and material means that staff haven't picked
    // either. Nothing has been changed yet at this point.
    expect(harness.editor.parts).toMatchObject({ part: 0, subParts: { index: -1 }, materials: { index: -1 } })
    expect(harness.editor.parts.list.length).toBeGreaterThan(4)
    expect(harness.loadings).toEqual([])
  })

  test('a new color changes the layer, the list and the high-resolution picture', async () => {
    const harness = await inParts()
    await open(harness, 'zd', 'qz')
    await choose(harness, 'fanmaopi', 2, 1)
    expect(item(harness, 'zd', 'qz')).toMatchObject({ attr_name4: 'fanmaopi', attr_name5: 'chixiahong' })
    expect(harness.editor.parts.colorTitle).toBe('赤霞红')
    await harness.editor.tools.preview('6k')
    const { layers } = harness.drawn.at(-1)?.with as LayeredLook
    // The layer in high resolution is named after sub-part, material and color, so the end of its
    // path shows that the preview is composed from the current items and not from the scheme.
    expect(layers.find(({ key }) => key === 'zd_qz')?.prefix).toMatch(/-zj-qz-fanmaopi-chixiahong\/cube$/)
  })

  test('a color that fails to load changes neither selection nor list', async () => {
    const harness = await inParts()
    await open(harness, 'zd', 'qz')
    await choose(harness, 'fanmaopi', 2, 1)
    const before = [item(harness, 'zd', 'qz'), harness.editor.parts.color]
    harness.next.swapLayers = () => false
    // The failing color has to leave the selection on color 1 of the open system, the one that is
    // applied. Otherwise the list would mark a color that isn't in the picture.
    await tap(() => harness.editor.parts.chooseColor(0))
    expect([item(harness, 'zd', 'qz'), harness.editor.parts.color]).toEqual(before)
    expect(harness.loadings).toEqual([])
  })

  test('two parts with the same sub-part have separate colors', async () => {
    const harness = await inParts()
    // Both parts have a sub-part with the code sb. Items and layers have to be told apart by part
    // and sub-part together; with the sub-part alone, coloring mb would recolor ybt too.
    const before = item(harness, 'ybt', 'sb')
    await open(harness, 'mb', 'sb')
    await choose(harness, 'nappa', 1, 0)
    expect(item(harness, 'mb', 'sb')).toMatchObject({ attr_name4: 'nappa', attr_name5: 'jiaotangzong' })
    expect(item(harness, 'ybt', 'sb')).toEqual(before)
  })

  test('the back of the steering wheel gets the color of its front until staff color the back', async () => {
    const harness = await inParts()
    // Gives the colors of front and back, in this order. As long as the back follows the front,
    // the two are equal.
    const faces = () => ['am', 'bm'].map((face) => item(harness, 'bt', face).attr_name5)
    await open(harness, 'bt', 'am')
    await choose(harness, 'mlnappa', 1, 0)
    expect(changedLayers(harness)).toEqual(['bt_am', 'bt_bm'])
    expect(faces()).toEqual(['jiaotangzong', 'jiaotangzong'])

    await tap(() => harness.editor.parts.chooseSubPart(1))
    // The back offers just the material of the front, so that the wheel doesn't end up in two
    // materials by choice.
    expect(harness.editor.parts.materials.items.map(({ named }) => named)).toEqual(['mlnappa'])
    await tap(() => harness.editor.parts.chooseColor(2))
    await tap(() => harness.editor.parts.chooseSubPart(0))
    await tap(() => harness.editor.parts.chooseColor(3))
    // The back was given color 2, mokazong, by staff, so color 3 of the front leaves it alone.
    expect(faces()).toEqual(['hupozong', 'mokazong'])

    await choose(harness, 'nappa', 0, 1)
    // A new material for the front ends that independence: the back can't stay in mlnappa when the
    // front becomes nappa, so both get color 1 of system 0.
    expect(faces()).toEqual(['shimohui', 'shimohui'])
  })

  test('if the CDN has no picture of the back of the steering wheel in a color, only the front gets it, and the back follows the next color', async () => {
    const harness = await inParts()
    const faces = () => ['am', 'bm'].map((face) => item(harness, 'bt', face).attr_name5)
    // Reads the color from the path of the layer on screen. The pattern takes the last run of word
    // characters before `/cube`, and a hyphen ends such a run: `-fanmaopi-chixiahong/cube` gives
    // chixiahong. Comparing it with `faces` shows that list and picture agree.
    const shown = () =>
      ['am', 'bm'].map((face) => /\w+(?=\/cube$)/.exec(harness.state.look!.layers[`bt_${face}`]!)![0])
    await open(harness, 'bt', 'am')
    const back = faces()[1]!
    // Answers that the picture of the back doesn't exist, for one color. The back then keeps its
    // old color in list and picture. That doesn't count as a choice by staff, so the next color
    // with a picture is applied to both faces again.
    harness.next.findLayer = () => false
    await choose(harness, 'mlnappa', 1, 0)
    expect([faces(), shown()]).toEqual([
      ['jiaotangzong', back],
      ['jiaotangzong', back],
    ])
    // The picture in high resolution shows the same.
    await harness.editor.tools.preview('6k')
    expect(shown()).toEqual(['jiaotangzong', back])
    await harness.editor.back()
    await tap(() => harness.editor.parts.chooseColor(2))
    expect([faces(), shown()]).toEqual([
      ['mokazong', 'mokazong'],
      ['mokazong', 'mokazong'],
    ])
  })

  test.each(['main', 'bottomBar'] as const)(
    'if the CDN has no picture of the back of the steering wheel in a material, the back still offers its own one: %s',
    async (edition) => {
      const harness = await inParts({ edition: interiorEditions[edition] })
      const { parts } = harness.editor
      const offered = () => parts.materials.items.map(({ named }) => named)
      await open(harness, 'bt', 'am')
      const back = item(harness, 'bt', 'bm')
      expect(back.attr_name4).toBe('mlnappa')
      const chooseNappa = () => parts.chooseMaterial(offered().indexOf('nappa'))
      harness.next.findLayer = () => false
      await tap(chooseNappa)
      // The main edition applies a material when one of its colors is tapped, while the edition
      // with the bottom bar applies it at once. Both have to reach the same state: nappa on the
      // front and an unchanged back.
      if (edition === 'main') await tap(() => parts.chooseColor(1))
      expect([item(harness, 'bt', 'am').attr_name4, item(harness, 'bt', 'bm')]).toEqual(['nappa', back])

      await tap(() => parts.chooseSubPart(1))
      // The back is still in mlnappa, which the front no longer has. If just the front's material
      // were offered, the back's own one would not be in the list and nothing could be marked as
      // selected. The order doesn't matter, hence the sorting.
      expect(offered().sort()).toEqual(['mlnappa', 'nappa'])
      expect(parts.materials.items[parts.materials.index]!.named).toBe('mlnappa')
      expect(parts.colors[parts.color]!.named).toBe(back.attr_name5)
      // Picks a color other than the selected one, so that the tap has to change something. It
      // shows that the back can still be colored in its own material.
      await tap(() => parts.chooseColor(parts.color === 0 ? 1 : 0))
      expect(item(harness, 'bt', 'bm').attr_name5).not.toBe(back.attr_name5)

      // With the front face's material, only that one is offered again.
      await tap(chooseNappa)
      await tap(() => parts.chooseColor(1))
      await tap(() => parts.chooseSubPart(1))
      expect(offered()).toEqual(['nappa'])
    },
  )

  test('in another plan, the back of the steering wheel gets the color of its front again', async () => {
    const harness = await inParts()
    await open(harness, 'bt', 'bm')
    // Staff color the back themselves, which stops it from following the front. That must hold for
    // this look alone: after leaving it and opening the parts of another plan, the front leads
    // again.
    await choose(harness, 'mlnappa', 1, 2)
    await harness.editor.back()
    await tap(() => harness.editor.tree.choosePlan(1))
    await harness.editor.openMenu('parts')
    await open(harness, 'bt', 'am')
    const { parts } = harness.editor
    // Keep the material, so that only the color changes.
    const own = parts.materials.items.findIndex(({ id }) => id === item(harness, 'bt', 'am').attr_id4)
    await tap(() => parts.chooseMaterial(own))
    // Any color but the current one will do, as the test compares the two faces with each other
    // and not with a fixed code. The last two changed layers must be front and back.
    await tap(() => parts.chooseColor(parts.color === 0 ? 1 : 0))
    expect(changedLayers(harness).slice(-2)).toEqual(['bt_am', 'bt_bm'])
    expect(item(harness, 'bt', 'bm').attr_name5).toBe(item(harness, 'bt', 'am').attr_name5)
  })

  test('a material without colors opens, but isn’t applied, on pages that apply a material at once', async () => {
    const harness = await inParts({ edition: interiorEditions.bottomBar })
    const { parts } = harness.editor
    const to = parts.materials.index === 0 ? 1 : 0
    // The answer is a success whose one entry has null instead of colors. This edition would apply
    // the first color right away, so it has to cope with there being none.
    harness.next.getVrAttrs = () => ({ code: 1, msg: '', data: { data: [{ id: 1, title: '', data: null }] } })
    // An error on the way could end up in the console without changing the state, so the log is
    // watched as well. The spy records the calls and still lets them through.
    const errors = vi.spyOn(console, 'error')
    await tap(() => parts.chooseMaterial(to))
    expect(errors).not.toHaveBeenCalled()
    expect([parts.materials.index, parts.colors]).toEqual([to, []])
  })

  test('the material of a floor mat’s bottom is stored at the texture level', async () => {
    const harness = await inParts()
    await open(harness, 'jd', 'dc')
    await choose(harness, 'lizhiwen')
    // For this sub-part the material goes into `attr_name7` and `attr_name4` stays empty. Code
    // that reads the material from one field alone would miss it, or would find the wrong level in
    // a share.
    expect(item(harness, 'jd', 'dc')).toMatchObject({ attr_name7: 'lizhiwen', attr_name4: '' })
  })

  test('a level between sub-part and material is skipped with its first entry, for every account', async () => {
    const harness = await inParts({ accountId: 122 })
    // The list must hold materials directly after the sub-part was tapped, with no extra tap for
    // the level in between. The harness gets another account id to show that this doesn't depend
    // on the account.
    await open(harness, 'zd', 'qx')
    expect(harness.editor.parts.materials.items.map(({ named }) => named)).toEqual([
      'nappa',
      'chaoxian',
      'fanmaopi',
      'chongkong',
    ])
  })

  test('a tap is never applied to a part or color system that opens after it', async () => {
    const harness = await inParts()
    const { parts } = harness.editor
    // Not awaited, so the list on screen still belongs to the old part when the next tap comes.
    // Sub-part index 0 was meant for that list, and applying it to part mb would open something
    // that nobody tapped; the index therefore stays -1.
    parts.choosePart(partAt(harness, 'mb'))
    // This tap belongs to the part that was open before.
    await tap(() => parts.chooseSubPart(0))
    expect([parts.open?.part.named, parts.subParts.index]).toEqual(['mb', -1])

    await open(harness, 'zd', 'qz')
    await choose(harness, 'fanmaopi', 2)
    // This tap is valid when it is made, and the system changes right after it. The color has to
    // be taken from system 2, where index 1 is chixiahong, although system 0 is open by the time
    // the picture arrives.
    parts.chooseColor(1)
    await tap(() => parts.chooseSystem(0))
    expect(item(harness, 'zd', 'qz').attr_name5).toBe('chixiahong')
    expect(parts.system).toBe(0)
  })

  test('the last color is offered for the next sub-part and applied with one tap', async () => {
    const harness = await inParts()
    await open(harness, 'zd', 'qz')
    await choose(harness, 'fanmaopi', 2, 1)
    await open(harness, 'ybt', 'sb')
    // Both are taken out of `parts` once and used after other parts were opened. `lastColor` thus
    // has to be the same reactive object throughout, and `applyLastColor` has to work without
    // `this`.
    const { lastColor, applyLastColor } = harness.editor.parts
    expect(lastColor).toMatchObject({
      isShown: true,
      offered: { part: { title: '座椅' }, color: { title: '赤霞红' } },
    })
    await tap(applyLastColor)
    expect(item(harness, 'ybt', 'sb')).toMatchObject({ attr_name4: 'fanmaopi', attr_name5: 'chixiahong' })

    await open(harness, 'jd', 'mc')
    // The offer isn't shown for every sub-part: for this one it disappears, although a last color
    // exists.
    expect(lastColor.isShown).toBe(false)
  })

  test('if the sub-part doesn’t have the last color, a message appears and other colors can be chosen', async () => {
    const harness = await inParts()
    await open(harness, 'ybt', 'sp')
    await choose(harness, 'tanxian', 0, 0)
    await open(harness, 'zd', 'qz')
    // The last color is in tanxian, which this sub-part doesn't have. The attempt ends with a
    // message, and the choices after it show that the part isn't left in a half-open state.
    await tap(harness.editor.parts.applyLastColor)
    expect(harness.toasts).toEqual(['当前部位没有对应款式和颜色'])
    await choose(harness, 'nappa', 0, 1)
    expect(item(harness, 'zd', 'qz').attr_name5).toBe('shimohui')
  })

  test('the look is shown even if the first part has no sub-parts', async () => {
    const harness = await opened()
    // The parts themselves have no data, but the layers come from the zones of the scheme. The
    // panorama must therefore change to the parts look in spite of the message.
    harness.next.getVrAttrs = () => ({ code: 1, msg: '', data: { data: [] } })
    await harness.editor.openMenu('parts')
    expect(harness.toasts).toEqual(['该分类暂无部位数据'])
    expect(harness.editor.panorama.shown).toBe('parts')
  })

  test('a timeout that was reported is not followed by a message about missing data', async () => {
    const harness = await opened()
    // `isReported` says that the user has been told about the timeout already. A second message
    // about missing data would be wrong as well, since nobody knows whether there is data.
    harness.next.getVrAttrs = () => noResponse({ isReported: true })
    await harness.editor.openMenu('parts')
    expect(harness.toasts).toEqual([])
  })

  test('the menu opens with a scheme that was tapped just before', async () => {
    const harness = await opened()
    harness.editor.tree.chooseScheme(1)
    await harness.editor.openMenu('parts')
    expect(harness.editor.tree.schemeIndex).toBe(1)
    const { hue } = harness.editor.tree.scheme!
    // The zones start with the colors of the scheme that was tapped last. Both lists are sorted,
    // because the order of the zones isn't part of the rule; the default sort compares numbers as
    // text, which does no harm when both sides use it.
    const colors = harness.editor.zones.chosenColors.map(({ hue_id }) => hue_id)
    expect(colors.sort()).toEqual(hue.map(({ hue_id }) => hue_id).sort())
  })

  test('if the zones fail to load, the previous menu stays open', async () => {
    const harness = await opened()
    // A refusal here leaves the menu on the plans, so that staff don't face an empty parts menu.
    // The second call gets the normal answer and opens it.
    harness.next.getPlanHue2 = () => ({ code: 0, msg: '色区维护中', data: null })
    await harness.editor.openMenu('parts')
    expect(harness.toasts).toEqual(['色区维护中'])
    expect(harness.editor.pageState.menu).toBe('plans')
    await harness.editor.openMenu('parts')
    expect(harness.editor.pageState.menu).toBe('parts')
  })

  test.each(['getPlanHue2', 'showLayers', 'layers'])(
    'the back key ends the loading of the menu, also while it waits for %s, and the scheme stays',
    async (step) => {
      const harness = await opened({ edition: withZones })
      const { editor, next } = harness
      await tap(() => editor.tree.chooseScheme(1))
      await tap(() => editor.tree.chooseViewpoint(2))
      // Both menus are tried in one harness, so the second round starts from what the first
      // cancelled load left behind. Scheme 1 and viewpoint 2 make a reset to the first picture
      // noticeable.
      for (const menu of ['zones', 'parts'] as const) {
        const slow = held()
        next[step] = slow.step
        await tap(() => editor.openMenu(menu))
        // The menu changes with the tap, before its data is there, and true means that the back
        // key was used up by the loading. A false would let the key leave the page or trigger
        // another action.
        expect([editor.pageState.menu, harness.pressBack()]).toEqual([menu, true])
        await settle()
        slow.release()
        await settle()
        expect([harness.loadings, harness.dialogs, harness.toasts]).toEqual([[], [], []])
        expect([editor.pageState.menu, editor.panorama.shown]).toEqual(['plans', 'tiles'])
        expect([editor.tree.schemeIndex, editor.tree.viewpoint]).toEqual([1, 2])
        expect(harness.state.look!.img_path).toContain('/10101/1010102/2/')
      }
      await editor.openMenu('parts')
      expect([editor.panorama.shown, editor.parts.list.length > 4]).toEqual(['parts', true])
    },
  )

  test('if the materials fail to load, the sub-part can be tapped again', async () => {
    const harness = await inParts()
    harness.next.getVrAttrs = () => false
    await tap(() => harness.editor.parts.chooseSubPart(0))
    // The failed sub-part must not stay marked. If index 0 were kept, the second tap could be
    // taken for a repeated choice and the materials would never load.
    expect([harness.editor.parts.subParts.index, harness.loadings]).toEqual([-1, []])
    await tap(() => harness.editor.parts.chooseSubPart(0))
    expect(harness.editor.parts.materials.items).not.toEqual([])
  })

  test('the back key ends the loading of a part or sub-part, and the open one stays', async () => {
    const harness = await inParts()
    await open(harness, 'zd', 'qz')
    const { parts } = harness.editor
    // This constant hides the helper `opened` in the whole test body, so the helper can't be
    // called here. It keeps the open part and sub-part, which must be the same after both
    // cancelled loads.
    const opened = parts.open
    for (const act of [() => parts.choosePart(partAt(harness, 'bt')), () => parts.chooseSubPart(1)]) {
      const slow = held()
      harness.next.getVrAttrs = slow.step
      await tap(act)
      expect(harness.pressBack()).toBe(true)
      slow.release()
      await settle()
      expect([harness.loadings, harness.dialogs, parts.open]).toEqual([[], [], opened])
    }
  })

  test('going back to the plans needs confirmation, then shows the unchanged scheme', async () => {
    const harness = await inParts()
    await open(harness, 'zd', 'qz')
    await choose(harness, 'fanmaopi', 2, 1)
    // The compare view is on when staff go back. One step back has to close it, ask for
    // confirmation and return to the plans, without using up the key press on the compare view
    // alone.
    await harness.editor.tools.toggleCompare()
    await harness.editor.back()
    expect(harness.editor.panorama.isComparing).toBe(false)
    expect(harness.dialogs).toEqual(['返回DIY定制效果将消失，是否返回'])
    expect(tiles(harness)).toBe('10101/1010101/0')
    expect(harness.editor.pageState.menu).toBe('plans')
    expect(harness.editor.look.applied).toEqual([])
    // The signal would be aborted if the page had been closed. Going back from a menu has to stay
    // within the page.
    expect(harness.ui.pageClosed.aborted).toBe(false)
    await harness.editor.openMenu('parts')
    // The applied colors are gone, not just hidden: the sub-part has the scheme's own color again
    // when the menu is opened a second time.
    expect(item(harness, 'zd', 'qz').attr_name5).toBe('jiaotangzong')
  })

  test('the high-resolution picture has the colors on screen, and is shared in its size', async () => {
    const harness = await inParts()
    await open(harness, 'bt', 'am')
    await choose(harness, 'mlnappa', 1, 0)
    await harness.editor.tools.preview('8k')
    expect(harness.editor.pageState.menu).toBe('preview')
    expect(JSON.stringify(harness.drawn.at(-1))).toMatch(/-bm-mlnappa-jiaotangzong/)
    await harness.editor.share(0)
    const packed = harness.drawn.find(({ step }) => step === 'packLook')
    // The share is packed in the size of the preview that is open, here 8k, so that the shared
    // picture is as sharp as the one on screen.
    expect(packed!.with).toEqual({ folder: expect.stringMatching(/^\d+\/\d+\/0\/$/), size: '8k' })
    // Not awaited, because the menu has to change back to the parts at once.
    void harness.editor.back()
    expect(harness.editor.pageState.menu).toBe('parts')
  })

  test('if the high-resolution picture fails to load, the parts menu stays open', async () => {
    const harness = await inParts()
    // If the preview stayed open without its picture, staff would look at an unfinished screen.
    // The parts menu and its look must remain usable.
    harness.next.composeHd = () => false
    await harness.editor.tools.preview('6k')
    expect(harness.editor.pageState.menu).toBe('parts')
  })
})

describe('sharing', () => {
  test('sharing a scheme stores it and opens the share page with the same content', async () => {
    const harness = await opened()
    // These characters have a meaning in a URL or in JSON. The name must come out of the page's
    // query unchanged, which shows that it is encoded on the way there.
    const company = '一&二=三+100%#"坊"'
    harness.shop.account.info = { ...harness.shop.account.info, company, phone: '13900000102' }
    // Share another plan first: its zones must not be used for the second one.
    await harness.editor.share(0)
    await tap(() => harness.editor.tree.choosePlan(1))
    await tap(() => harness.editor.tree.chooseScheme(1))
    await harness.editor.share(0)
    expect(harness.state.pose).toEqual(SHARE_POSE)
    // Index 1 is the second share. The first share of plan 10101 is there to reveal data that is
    // carried over, so price, title and folder below must all belong to plan 10102 and scheme
    // index 1.
    const { route, query } = harness.openedPages[1]!
    expect(route).toBe('/pages/v2/share')
    expect(query).toMatchObject({
      share_id: String(harness.shop.collection('shares').all()[1]!.id),
      shareType: '0',
      company,
      phone: '13900000102',
      plan_title: '全车定制 疾风 运动双拼',
      price: '15800',
    })
    const shared = JSON.parse(query.content!) as VrShareContent
    expect(shared).toMatchObject({ type: 'bestColor', cube_zip: 0, price: 15800 })
    expect(shared.image_path).toMatch(/\/101\/10102\/1010202\/$/)
    expect(shared.list_arr.find(({ named }) => named === 'zd')?.child).toHaveLength(4)
    expect(harness.loadings).toEqual([])
  })

  test('a scheme that was tapped just before is shared; if it fails to load, nothing is shared', async () => {
    const harness = await opened()
    const { tree } = harness.editor
    // Neither tap on a scheme is awaited, so `share` has to wait for the picture by itself. The
    // first ends with scheme index 2, folder 1010103; the second fails to load, and sharing the
    // old scheme instead would send something that staff didn't choose.
    tree.chooseScheme(2)
    await harness.editor.share(0)
    expect(content(harness).image_path).toContain('/1010103/')
    harness.next.swap = () => 'failed'
    tree.chooseScheme(1)
    await harness.editor.share(0)
    expect(harness.openedPages).toHaveLength(1)
    expect(harness.toasts).toEqual(['图片加载失败'])
  })

  test('after a tap on a plan without schemes, the plan on screen is still shared', async () => {
    const harness = await opened()
    // A success with an empty list. The plan can't be shown, so title, price and folder of the
    // share must still be those of plan 10101 at 18800.
    harness.next.getVrColors = () => ({ code: 1, msg: '', data: [] })
    await tap(() => harness.editor.tree.choosePlan(1))
    expect([harness.toasts, harness.editor.tree.markedPlan]).toEqual([['该方案暂无配色'], 0])
    await harness.editor.share(0)
    expect(content(harness)).toMatchObject({
      image_path: expect.stringContaining('/10101/1010101/'),
      plan_title: expect.stringContaining('星幕'),
      price: 18800,
    })
  })

  test('the list of a scheme without pictures is shared without a snapshot', async () => {
    const harness = await opened({ productId: 191 })
    await tap(() => harness.editor.tree.chooseScheme(5))
    await harness.editor.share(1)
    // A list can be shared without a picture, as it comes from the scheme's data. `merge_img` is
    // then false, and no snapshot may be taken of the empty view.
    const { merge_img, list_arr } = content(harness)
    expect([merge_img, list_arr.length > 0]).toEqual([false, true])
    expect(harness.drawn.map(({ step }) => step)).not.toContain('snapshot')
  })

  test('sharing a list closes the compare view for the snapshot, then opens it again', async () => {
    const harness = await opened()
    const { panorama, tools } = harness.editor
    await tools.toggleCompare()
    harness.drawn.length = 0
    const changes: boolean[] = []
    // The synchronous flush reports a change the moment it happens. With the default one,
    // switching off and on again within one turn could cancel out and go unnoticed, so the empty
    // `changes` would prove less.
    watch(
      () => panorama.isComparing,
      (isOn) => changes.push(isOn),
      { flush: 'sync' },
    )
    await harness.editor.share(1)
    // A step whose picture is null appears as null, which here is the closing of the compare view.
    // The order closed, snapshot, opened again keeps the original interior out of the picture that
    // is shared.
    expect(harness.drawn.map(({ step, with: what }) => what && step)).toEqual([null, 'snapshot', 'compare'])
    expect(panorama.isComparing).toBe(true)
    // Otherwise the back key would close the compare view before a dialog that was opened over it.
    expect(changes).toEqual([])
    expect(harness.openedPages).toHaveLength(1)
  })

  test.each<[string, (harness: Harness) => unknown]>([
    ['share', ({ editor }) => editor.share(0)],
    [
      'share of a plan’s list',
      async ({ editor }) => {
        await editor.openPlanLists()
        return editor.sharePlanList(1)
      },
    ],
  ])('the back key cancels a slow %s, and the page can be used as before', async (_, share) => {
    // Covers the wait for the tiles, for the upload of the snapshot and for the storing of the
    // share. A fresh harness for each round makes sure that the one opened page at the end comes
    // from the second try of that round.
    for (const step of ['loadVisibleTiles', 'base64ToImage', 'createShare']) {
      const harness = await opened()
      await tap(() => harness.editor.tree.chooseTab(1))
      await harness.editor.tools.toggleCompare()
      const slow = held()
      harness.next[step] = slow.step
      void share(harness)
      await settle()
      harness.pressBack()
      // Checked directly after the key, before anything else can run: the loading has to disappear
      // at once, without a question. The compare view is checked later, since it has to be
      // reopened after the cancelled snapshot.
      expect([harness.loadings, harness.dialogs]).toEqual([[], []])
      await settle()
      slow.release()
      await settle()
      expect([harness.openedPages, harness.loadings, harness.toasts]).toEqual([[], [], []])
      expect(harness.editor.panorama.isComparing).toBe(true)
      await share(harness)
      expect(harness.openedPages).toHaveLength(1)
    }
  })

  test('a scheme that was tapped just before determines the plan’s lists', async () => {
    const harness = await opened()
    await tap(() => harness.editor.tree.chooseTab(1))
    // Not awaited, so opening the lists has to wait for this scheme. The lists belong to a plan in
    // a certain color, and those of the scheme before would have a different title.
    harness.editor.tree.chooseScheme(1)
    await harness.editor.openPlanLists()
    expect(harness.editor.planLists.content).toContain('酒红翻毛')
  })

  test('for a plan without parts menu, the list button opens the shop’s lists, and a list can be ordered', async () => {
    const harness = await opened()
    await tap(() => harness.editor.tree.chooseTab(1))
    // The same button stores a share directly for a plan with a parts menu. For this plan it just
    // opens the dialog, so no `createShare` may have been sent yet.
    await harness.editor.share(1)
    expect(harness.editor.planLists.isOpen).toBe(true)
    expect(lastBody(harness, 'createShare')).toBeUndefined()
    harness.editor.planLists.choose(1)
    const chosen = harness.editor.planLists.lists[1]!
    await harness.editor.sharePlanList(2)
    const [{ route, query }] = harness.openedPages as [(typeof harness.openedPages)[0]]
    expect(route).toBe('/pages/v2/planShare')
    expect(query).toMatchObject({ shareType: '2' })
    expect(query).not.toHaveProperty('price')
    const shared = JSON.parse(query.content!) as VrShareContent
    expect(shared).toMatchObject({ type: 'planList', planColor: '石墨灰翻毛' })
    // The list travels URL-encoded inside the content, so it has to be decoded before it can be
    // compared with the text in the dialog.
    expect(decodeURIComponent(shared.planList!)).toBe(chosen.content)

    // The next plan has only one list, so the index of the chosen one is no longer valid.
    const [only] = harness.editor.planLists.lists
    // Index 1 was chosen before, and the new answer has one list. The index must go back to 0, or
    // `content` would read past the end.
    harness.next.getPlanList = () => ({ code: 1, msg: '', data: { list: [only] } })
    await harness.editor.openPlanLists()
    expect(harness.editor.planLists).toMatchObject({ index: 0, content: only!.content })

    // The next share must not contain any of it.
    await tap(() => harness.editor.tree.chooseTab(0))
    await harness.editor.share(0)
    const next = JSON.parse(harness.openedPages[1]!.query.content!) as VrShareContent
    // Compares the names of the fields, in order, with those of an empty content plus one more. A
    // leftover `planList` or `planColor` from the share before would show up as an extra key.
    expect(Object.keys(next)).toEqual([...Object.keys(vrShareContent()), 'brand_car_title'])
  })

  const inDiy = async () => {
    const harness = await opened()
    await harness.editor.openMenu('parts')
    return harness
  }
  const refusal = { code: 0, msg: '服务器繁忙', data: null }
  // The rows follow the order in which a look is shared. The last column is the number of stored
  // shares after the failure: 0 while the share hasn't been created, and 1 from then on, because
  // the later steps fail with the share already stored. An empty list of toasts means that the
  // editor adds no message of its own.
  test.each([
    ['picture refused', 'base64ToImage', () => refusal, ['服务器繁忙'], 0],
    ['share refused', 'createShare', () => refusal, ['服务器繁忙'], 0],
    ['look not packed', 'packLook', () => false, [], 1],
    ['archive refused', 'sendLook', () => toApiResult(refusal), ['服务器繁忙'], 1],
    ['no response to the archive', 'sendLook', () => noResponse(), ['网络异常，请稍后再试'], 1],
    ['upload timed out', 'sendLook', () => noResponse({ isReported: true }), [], 1],
    ['share not completed', 'editShare', () => refusal, ['服务器繁忙'], 1],
  ])('%s: no page opens, and the next try works', async (_, name, answer, toasts, shares) => {
    const harness = await inDiy()
    harness.next[name] = answer
    await harness.editor.share(1)
    expect(harness.toasts).toEqual(toasts)
    expect(harness.loadings).toEqual([])
    expect(harness.openedPages).toEqual([])
    expect(harness.shop.collection('shares').all()).toHaveLength(shares)
    // The override is used up, so this try runs normally. It would fail if the first one had left
    // its loading or its busy state behind.
    await harness.editor.share(1)
    expect(harness.openedPages).toHaveLength(1)
  })
})

describe('saved looks', () => {
  /** Opens the editor with a look that can be saved in a new plan. */
  async function readyToSave() {
    const harness = await opened()
    const { editor } = harness
    await editor.openMenu('parts')
    await editor.tools.preview('6k')
    const { savePanel } = editor
    savePanel.open()
    savePanel.names.plan = '张先生'
    // This first `save()` creates the plan, and the panel then asks for the color's name and card.
    // The helper stops right before the second `save()`, the one that stores the color, so that
    // tests can hold or break one of its steps.
    await savePanel.save()
    savePanel.names.color = '焦糖'
    savePanel.chooseCard(0)
    return harness
  }
  /** A look made part by part, saved as the first color of a new plan. */
  async function saved(intervene: (harness: Harness) => void = () => {}) {
    const harness = await readyToSave()
    // Runs after the plan was created and before the color is saved, so an override set here hits
    // the saving of the color and not the steps that lead up to it.
    intervene(harness)
    await harness.editor.savePanel.save()
    return harness
  }
  const colors = (harness: Harness) => harness.shop.collection<UserColor>('userColors').all()
  /** Creates a second, newer plan. */
  async function makePlan({ editor: { savePanel } }: Harness) {
    // After this the panel is at the color step with the new plan chosen. In the list of saved
    // plans the newer plan comes first, which is why the tests find the older one at index 1.
    savePanel.open()
    savePanel.names.plan = '李先生'
    await savePanel.save()
  }

  test('a look is saved in the chosen plan, shown with its own pictures, and deleted', async () => {
    const harness = await saved()
    expect(harness.toasts).toEqual(['方案新增成功', '已保存到我的方案'])
    const { myPlans, savePanel, tools } = harness.editor
    await makePlan(harness)
    savePanel.open()
    await savePanel.chooseTab('plans')
    // The plan created last isn't the one wanted, so it has to be chosen explicitly. Both colors
    // must end up with the same `plan_id`, and each with a share of its own.
    savePanel.choosePlan(savePanel.plans.findIndex(({ title }) => title === '张先生'))
    savePanel.names.color = '酒红'
    savePanel.chooseCard(1)
    await savePanel.save()
    const shares = harness.shop.collection('shares').all()
    const [first, second] = colors(harness)
    expect(colors(harness)).toMatchObject([
      { title: '焦糖', share_id: shares[0]!.id },
      { title: '酒红', share_id: shares[1]!.id, plan_id: first!.plan_id },
    ])

    await tools.leavePreview()
    await harness.editor.back()
    await harness.editor.openMenu('saved')
    await myPlans.choosePlan(1)
    await myPlans.chooseColor(1)
    const folder = `/share/101/${shares[1]!.id}/`
    // The folder contains the id of the second share, so the picture is the one stored for this
    // color and not one of the plan from which it was made.
    expect(harness.drawn.at(-1)?.with).toMatchObject({
      img_path: expect.stringContaining(`${folder}0/cube_`),
    })

    const color = myPlans.color!
    // Content that also carries a plan list, as if it had been mixed up with another plan. The two
    // extra fields must not reach the share page, while the type and price have to be right.
    const mistaken = {
      ...JSON.parse(color.shareInfo!.content),
      planList: '%3Ctable%3E',
      planColor: '别的方案',
    }
    Object.assign(color, { shareInfo: { content: JSON.stringify(mistaken) } })
    await harness.editor.share(0)
    // Sharing a saved look uses the share that was stored with it. The number stays at 2, and the
    // page gets the id of that share.
    expect(harness.shop.collection('shares').all()).toHaveLength(2)
    const { query } = harness.openedPages[0]!
    expect(query.share_id).toBe(String(shares[1]!.id))
    const shared = JSON.parse(query.content!)
    expect(shared).toMatchObject({ type: 'mycolor', price: 18800 })
    expect(shared.image_path).toContain(folder)
    expect(shared).not.toHaveProperty('planList')
    expect(shared).not.toHaveProperty('planColor')

    myPlans.toggleEditing()
    myPlans.mark('color', second!.id)
    await myPlans.deleteMarked()
    expect(colors(harness)).toEqual([first])
    // First a single color is deleted, then the whole plan that contained the other one. The plan
    // has to vanish from the server's data and from the editor's own list.
    myPlans.mark('plan', first!.plan_id)
    await myPlans.deleteMarked()
    expect(harness.shop.collection('userPlans').all()).toMatchObject([{ title: '李先生' }])
    expect(myPlans.plans.map(({ title }) => title)).toEqual(['李先生'])
  })

  test('saved zone colors can be left without confirmation', async () => {
    const harness = await opened({ edition: withZones })
    const { openMenu, zones, savePanel } = harness.editor
    await openMenu('zones')
    await tap(() => zones.chooseColor(3))
    await makePlan(harness)
    savePanel.names.color = '月影灰'
    savePanel.chooseCard(0)
    // Saving makes the recolored zones something that isn't lost on leaving. The same change of
    // color without a save asks for confirmation, as another test shows.
    await savePanel.save()
    await openMenu('saved')
    expect(harness.editor.myPlans.color?.title).toBe('月影灰')
    expect(harness.dialogs).toEqual([])
  })

  test('the share of a saved look contains a snapshot', async () => {
    const harness = await saved()
    expect(content(harness, 'editShare')).toMatchObject({ merge_img: expect.stringMatching(/^http.*jpg$/) })
  })

  const refused = (msg: string) => () => ({ code: 0, msg, data: null })
  // The rows follow the steps of a save. They have different sources for the text, the server's
  // `msg` or one of the editor's own, and to each of them the hint to tap the save button again is
  // added.
  test.each<[string, string, () => unknown, string]>([
    ['picture', 'base64ToImage', refused('图片过大'), '图片过大'],
    ['share', 'createShare', refused('分享次数已用完'), '分享次数已用完'],
    ['packing', 'packLook', () => false, '保存失败，数据缺失'],
    ['upload', 'sendLook', () => toApiResult({ code: 0, msg: '空间不足', data: null }), '空间不足'],
    ['update of the share', 'editShare', () => false, '保存失败，请检查网络'],
    ['link to the share', 'editUserPlanColor', refused('配色已锁定'), '配色已锁定'],
  ])(
    'if the %s fails, the half-saved color is deleted, and the next tap saves it',
    async (_, name, fail, message) => {
      const harness = await saved((d) => (d.next[name] = fail))
      expect(harness.toasts.at(-1)).toBe(`${message}，请点击“保存”重试`)
      // The color was already stored when the step failed, as its record is created first. An
      // empty list therefore means that it was deleted again. Without that, the next try would
      // leave two colors, one of them without a usable share.
      expect([colors(harness), harness.loadings]).toEqual([[], []])
      expect(harness.editor.savePanel).toMatchObject({ isOpen: true, names: { color: '焦糖' } })
      await harness.editor.savePanel.save()
      expect(colors(harness)).toMatchObject([{ title: '焦糖', share_id: expect.any(Number) }])
      expect(harness.editor.savePanel.isOpen).toBe(false)
    },
  )

  test.each([
    ['the network failed', false],
    ['the session had ended', { code: -1, msg: '请先登录', data: null }],
  ])(
    'a half-saved color that could not be deleted because %s is deleted before the next try',
    async (_, answer) => {
      const harness = await saved((d) => {
        // Lets the share fail and also the deletion that follows, so that the half-saved color
        // remains. The next save has to remember it and delete it first; the array comparison also
        // checks the length, so just one color may be left.
        d.next.createShare = d.next.deleteUserPlanColor = () => answer
      })
      expect(colors(harness)).toHaveLength(1)
      await harness.editor.savePanel.save()
      expect(colors(harness)).toMatchObject([{ title: '焦糖', share_id: expect.any(Number) }])
    },
  )

  test.each<[string, (harness: Harness) => unknown]>([
    ['press the back key', ({ pressBack }) => pressBack()],
    ['leave the page', ({ ui }) => ui.dispose()],
  ])('if staff %s while a look is being saved, the half-saved color is deleted', async (_, end) => {
    // Interrupts the save at its start, in the middle and at its last step. The harness is new for
    // each step, because closing the page can't be undone.
    for (const step of ['createUserPlanColor', 'createShare', 'packLook', 'editUserPlanColor']) {
      const slow = held()
      const harness = await readyToSave()
      const { savePanel } = harness.editor
      harness.next[step] = slow.step
      void savePanel.save()
      await settle()
      end(harness)
      await settle()
      // The answer arrives after staff have left. It must neither finish the save nor show a
      // message, which is why the single toast expected below is the one from creating the plan.
      slow.release()
      await settle()
      // A closed page never gets the id of the new color, so it can't delete it.
      const hasFailed = harness.ui.pageClosed.aborted && step === 'createUserPlanColor'
      expect([colors(harness).length, harness.loadings]).toEqual([hasFailed ? 1 : 0, []])
      expect(harness.toasts).toEqual(['方案新增成功'])
    }
  })

  test.each(['createUserPlanColor', 'createShare', 'packLook', 'editUserPlanColor'])(
    'a cancelled save that ends late doesn’t delete the color that is being saved then: %s',
    async (step) => {
      const [first, second] = [held(), held()]
      const harness = await readyToSave()
      const { savePanel } = harness.editor
      harness.next[step] = first.step
      void savePanel.save()
      await settle()
      harness.pressBack()
      // For the step `createShare` this replaces an override that the first save has already used
      // up, so both saves wait on their own. The second one is now held with its color already
      // created.
      harness.next.createShare = second.step
      void savePanel.save()
      await settle()
      // The cancelled save ends now and cleans up. It has to delete the color that it made itself;
      // if it looked for the color last created, it would remove the one that the second save is
      // still working on.
      first.release()
      await settle()
      second.release()
      await settle()
      expect(colors(harness)).toMatchObject([{ title: '焦糖', share_id: expect.any(Number) }])
      expect(harness.toasts).toEqual(['方案新增成功', '已保存到我的方案'])
    },
  )

  test('a saved color is selected when its picture has loaded, and is shared with its own list', async () => {
    const harness = await saved()
    const { editor } = harness
    await editor.tools.leavePreview()
    await editor.back()
    // The plan of this tab has its own lists, which the list button would open. The saved look was
    // made from another plan, so sharing its list must go straight to the share page with the
    // price 18800.
    await tap(() => editor.tree.chooseTab(1))
    const slow = held()
    harness.next.swap = slow.step
    void editor.openMenu('saved')
    await settle()
    // Menu and data are there, but the picture is held. Until it arrives nothing is marked or
    // named, and a share is turned down with a message, since the screen still shows the other
    // look.
    expect([editor.myPlans.colorIndex, editor.colorTitle]).toEqual([-1, undefined])
    await editor.share(0)
    expect([harness.openedPages, harness.toasts.at(-1)]).toEqual([[], '方案解压中，请点击右侧颜色重试'])
    slow.release()
    await settle()
    expect([editor.myPlans.colorIndex, editor.colorTitle]).toEqual([0, '焦糖'])
    await editor.share(1)
    expect(editor.planLists.isOpen).toBe(false)
    expect(JSON.parse(harness.openedPages[0]!.query.content!)).toMatchObject({
      type: 'mycolor',
      price: 18800,
    })
  })

  test('a saved color without a share shows a message', async () => {
    const harness = await saved()
    const [{ id }] = colors(harness) as [UserColor]
    // Changes the stored record directly, which gives the state of a color whose share was never
    // linked. There is no picture to load for it, so the menu explains this, and sharing opens no
    // page.
    harness.shop.collection<UserColor>('userColors').update(id, { share_id: null })
    await harness.editor.tools.leavePreview()
    await harness.editor.back()
    await harness.editor.openMenu('saved')
    expect(harness.toasts.at(-1)).toBe('数据保存失败，share_id为空')
    await harness.editor.share(0)
    expect([harness.openedPages, harness.loadings]).toEqual([[], []])
  })

  test('if the saved plans fail to load, the next tap loads them, and the one after that closes the panel', async () => {
    const harness = await saved()
    const { editor, next } = harness
    await editor.tools.leavePreview()
    await editor.back()
    next.getUserPlans = () => false
    // `tapMenu` is the tap on the menu's button, which can also close the panel. After a failed
    // load the next tap must load again instead of closing, because an empty panel is of no use;
    // the tap after that closes it.
    await tap(() => editor.tapMenu('saved'))
    expect([editor.myPlans.plans, editor.pageState.isPanelOpen]).toEqual([[], true])
    await tap(() => editor.tapMenu('saved'))
    expect([editor.myPlans.plans.length, editor.pageState.isPanelOpen]).toEqual([1, true])
    await tap(() => editor.tapMenu('saved'))
    expect(editor.pageState.isPanelOpen).toBe(false)
  })

  test('a double tap on the pin button counts once', async () => {
    const harness = await saved()
    const { myPlans } = harness.editor
    await makePlan(harness)
    await harness.editor.openMenu('saved')
    // Pinning moves the plan at index 1 to the top, so the two plans change places while the
    // finger is still there.
    await myPlans.togglePin(myPlans.plans[1]!)
    expect(myPlans.plans.map(({ title, sort }) => [title, !!sort])).toEqual([
      ['张先生', true],
      ['李先生', false],
    ])
    // The second tap of the double tap now hits the other plan, which has moved to index 1. It
    // must be ignored, or that plan would be pinned as well; its `sort` therefore stays 0.
    await myPlans.togglePin(myPlans.plans[1]!)
    expect(myPlans.plans[1]!.sort).toBe(0)
  })

  test('if the server refuses a new plan, no success message appears', async () => {
    const harness = await opened()
    await harness.editor.openMenu('parts')
    const { savePanel } = harness.editor
    savePanel.open()
    savePanel.names.plan = '张'
    // A name of one character is turned down by the editor itself. The second name goes to the
    // server, which refuses it, and the panel has to stay open with the name so that staff can
    // change it.
    await savePanel.save()
    savePanel.names.plan = '张先生'
    harness.next.createUserPlan = () => ({ code: 0, msg: '名称已存在', data: null })
    await savePanel.save()
    expect(harness.toasts).toEqual(['最少输入两个字', '名称已存在'])
    expect(savePanel).toMatchObject({ isOpen: true, step: 'newPlan', names: { plan: '张先生' } })
  })

  test('a new plan can be filled although the list of plans fails after it was created', async () => {
    const harness = await saved()
    const { savePanel } = harness.editor
    harness.next.getUserPlans = () => false
    await makePlan(harness)
    expect(harness.toasts.at(-1)).toBe('方案新增成功')
    // The plan exists although the list couldn't be fetched again. The editor adds it to the end
    // of the list it has, so it is chosen at index 1, and the color saved next must get the id of
    // the new plan.
    expect(savePanel).toMatchObject({ step: 'color', names: { plan: '' }, planIndex: 1 })
    expect(savePanel.plans.map(({ title }) => title)).toEqual(['张先生', '李先生'])
    savePanel.names.color = '月影灰'
    savePanel.chooseCard(0)
    await savePanel.save()
    const plans = harness.shop.collection<MyPlan>('userPlans').all()
    expect(colors(harness).at(-1)).toMatchObject({
      title: '月影灰',
      plan_id: plans.find(({ title }) => title === '李先生')!.id,
    })
  })

  test('the tab that was chosen last stays open when the plans arrive late', async () => {
    const { editor, next, sent } = await saved()
    const slow = held()
    next.getUserPlans = slow.step
    // The promise is kept so that the test can wait until the late answer has been dealt with.
    // Checking the step earlier would pass even if that answer switched the tab back.
    const asked = editor.savePanel.chooseTab('plans')
    void editor.savePanel.chooseTab('newPlan')
    slow.release()
    await asked
    // The request for the plans is still the last one sent, so the tab for a new plan needs no
    // data. The late answer must fill the list without moving the panel.
    expect(sent.at(-1)!.name).toBe('getUserPlans')
    expect(editor.savePanel.step).toBe('newPlan')
  })

  test('opening another plan clears the marks of colors to delete, and ending the editing clears all marks', async () => {
    const harness = await saved()
    const { myPlans } = harness.editor
    await makePlan(harness)
    await harness.editor.openMenu('saved')
    await myPlans.choosePlan(1)
    myPlans.toggleEditing()
    myPlans.mark('color', myPlans.colors[0]!.id)
    expect(myPlans.hasMarks).toBe(true)
    // A marked color would be out of sight after the change of plan, and the delete button would
    // still remove it. Marks of plans stay visible in the list, so those last until the editing
    // ends.
    await myPlans.choosePlan(0)
    expect(myPlans.hasMarks).toBe(false)
    myPlans.mark('plan', myPlans.plans[1]!.id)
    expect(myPlans.hasMarks).toBe(true)
    myPlans.toggleEditing()
    expect(myPlans.hasMarks).toBe(false)
  })

  test('a saved look that loads too long shows a message, unless another color was tapped meanwhile', async () => {
    const harness = await saved()
    await harness.editor.tools.leavePreview()
    await harness.editor.back()
    const slow = held()
    harness.next.swap = slow.step
    void harness.editor.openMenu('saved')
    // Part of the time limit passes without a message. The first load stays held, and the tap
    // below starts a new one that isn't held, so the limit of the first must be dropped with it
    // and not report a failure later.
    await settle(3000)
    harness.toasts.length = 0
    await tap(() => harness.editor.myPlans.chooseColor(0))
    await settle(5000)
    expect(harness.toasts).toEqual([])
    slow.release()

    harness.next.swap = held().step
    void harness.editor.myPlans.chooseColor(0)
    // The message only appears when no data arrives any more.
    await settle(3000)
    // Stands for data that arrives and starts the time limit again. 3000 + 3000 ms have then
    // passed without a message, because just 3000 ms count; the next 2000 ms bring the idle time
    // to 5000, and the message appears.
    restartIdleTimeouts()
    await settle(3000)
    expect(harness.toasts).toEqual([])
    await settle(2000)
    expect(harness.toasts).toEqual(['方案解压中，请点击右侧颜色重试'])
    expect(harness.loadings).toEqual([])
    // Data that arrives later doesn't repeat the message.
    restartIdleTimeouts()
    // The load has been given up, so a restart must not arm its limit a second time. Otherwise the
    // same toast would follow after another 5000 ms.
    await settle(5000)
    expect(harness.toasts).toHaveLength(1)
    // The picture on screen belongs to another look.
    await harness.editor.share(0)
    // The second toast is the answer to the share. The look that was chosen never appeared, so no
    // page may open with the picture of the one before it.
    expect([harness.toasts.length, harness.openedPages]).toEqual([2, []])
  })
})
