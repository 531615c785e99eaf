/*
 * Tests sharing both halves together by running `useCombinedShare` on an interior editor from the
 * harness and a faked exterior. `open` builds this pair, while `openRotated` and
 * `openAfterCancelledList` bring it into states that a list has to restore. The tests replace
 * single steps through `next`, stop a step with `held()` until it is released, and let pending
 * work continue with `settle`. Results are read from the opened pages, the stored shares and the
 * look on the canvas.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ExteriorEditor } from '@/features/exterior/editor'
import type { BestColor, VrParts } from '@/features/interior/types'
import type { ExteriorShareContent, PlanListContent } from '@/features/share/content'
import { noResponse, refusedResult } from '@/net/apiResult'
import { SEPARATE_INTERIOR } from '../../../server/shop/cars'
import { held, settle, createInteriorHarness } from '../../../tests/editorHarness'
import { combinedEditions } from './editions'
import { useCombinedShare } from './share'

// After a failed upload a list waits two seconds for its message. With fake timers the tests get
// past this with `settle(3000)` instead of really waiting.
beforeEach(() => void vi.useFakeTimers())

const productId = String(SEPARATE_INTERIOR.exterior)

/** Opens a combined editor whose interior was opened. The snapshot of the exterior is fake. */
async function open(
  name: keyof typeof combinedEditions,
  prepare: (harness: ReturnType<typeof createInteriorHarness>) => void = () => {},
) {
  const { interior, lists } = combinedEditions[name]
  // One mutable object, so that `toExterior`, `side` and `show` agree on the visible half and
  // tests can set it directly.
  const shown = { side: 'inside' as 'inside' | 'outside' }
  const host = {
    toExterior: () => (shown.side = 'outside'),
    ...(lists.hasPlanList && { planList: { productId, view: lists.view, pose: lists.pose } }),
  }
  const harness = createInteriorHarness({ productId: SEPARATE_INTERIOR.interior, edition: interior, host })
  // Must run before `start`, otherwise the replaced answers would come too late for the first
  // loading.
  prepare(harness)
  await harness.editor.start()
  // Contains just the members that `goShare` reads, hence the cast. If sharing starts to use
  // another member of the exterior editor, it has to be added here.
  const exterior = {
    takeSnapshot: async () => ({ merge_img: 'outside.jpg' }),
    logo: false,
    planId: () => 5,
    scenes: { index: 0 },
  } as unknown as ExteriorEditor
  const { goShare } = useCombinedShare({
    lists,
    ask: harness.ask,
    ui: harness.ui,
    exterior,
    interior: () => harness.editor,
    side: () => shown.side,
    async show(side) {
      shown.side = side
    },
    firstView: interior.views.first ?? 0,
    productId,
    interiorId: () => String(SEPARATE_INTERIOR.interior),
    account: () => harness.shop.account.info,
    openAppPage: (route, query) => void harness.openedPages.push({ route, query: Object.fromEntries(query) }),
  })
  // Reads the page opened last and works for lists, whose link carries the content itself. A
  // poster's link names a share id instead, so poster tests read the stored share.
  const content = () => JSON.parse(harness.openedPages.at(-1)!.query.content!) as ExteriorShareContent
  return { ...harness, goShare, shown, content }
}

const pose = { position: { x: 1, y: -1, z: 1 }, fov: 70 }
/** Selects the viewpoint in the last row and rotates the camera. */
async function openRotated(name: keyof typeof combinedEditions) {
  const harness = await open(name)
  harness.editor.tree.chooseViewpoint(2)
  // Choosing a viewpoint loads pictures in the background. They have to be in place before the
  // camera is rotated, so that the pose belongs to viewpoint 2.
  await settle()
  await harness.engine.pose(pose)
  return harness
}

// The number is the viewpoint that the list picture has to show: 0 for main, 1 for shlg. Staff
// have selected viewpoint 2, so a picture taken without switching would end in /2/cube_ and fail.
test.each([
  ['main', "driver's seat", 0],
  ['shlg', 'second row', 1],
] as const)(
  'the list of %s shows the %s, and the interior view is restored afterwards',
  async (name, _, view) => {
    const { editor, goShare, shown, content, contentOf, engine, state } = await openRotated(name)
    // The list has to show the interior for its picture and the exterior for the snapshot, so the
    // last check proves that it switched back.
    shown.side = 'outside'
    await goShare(1)
    const { list_cover, list_image_path, content_interior } = content()
    const picture = contentOf(String(list_cover!.interior_path))!
    expect(picture.look!.img_path).toMatch(new RegExp(`/${view}/cube_$`))
    expect(picture.pose).toEqual(combinedEditions[name].lists.pose)
    expect(list_image_path).toContain('1040101')
    expect(content_interior!.image_path).toMatch(new RegExp(`/${view}/$`))
    expect([editor.tree.viewpoint, state.look!.img_path, await engine.readPose()]).toEqual([
      2,
      expect.stringMatching(/\/2\/cube_$/),
      pose,
    ])
    expect(shown.side).toBe('outside')
  },
)

test('the list of a plan restores the interior view afterwards', async () => {
  const { editor, engine, openedPages, contentOf, state } = await openRotated('chyu')
  // This list is started by the interior editor itself and not by `goShare`, so restoring the view
  // needs a test of its own here.
  await editor.sharePlanList(1)
  const { merge_img, price } = JSON.parse(openedPages[0]!.query.planContent!) as PlanListContent
  expect(price).toBe(18800)
  expect(contentOf(merge_img as string)!.look!.img_path).toMatch(/\/0\/cube_$/)
  expect([editor.tree.viewpoint, state.look!.img_path]).toEqual([2, expect.stringMatching(/\/2\/cube_$/)])
  expect(await engine.readPose()).toEqual(pose)
})

test('a plan’s lists are those of the car, and the share names both products', async () => {
  const { editor, goShare, sent, openedPages } = await open('chyu')
  await editor.tree.chooseTab(1)
  await editor.openPlanLists()
  expect(editor.planLists.isOpen).toBe(true)
  await goShare(0)
  // The share is stored under the exterior's product, 101. The link names the interior's product,
  // 104, as well, because the share page gets both ids from its query.
  expect(sent.findLast(({ name }) => name === 'createShare')!.body).toMatchObject({ product_id: '101' })
  expect(openedPages[0]!.query).toMatchObject({ product_id: '101', product_id_interior: '104' })
})

test.each(['shlg', 'chyuOld'] as const)(
  'on %s changed zones are shared without a list of parts, and as the original scheme if the upload fails',
  async (name) => {
    const { editor, goShare, next, toasts, shop } = await open(name, ({ next }) => {
      // No part of the look is in this list, so its parts can't be listed.
      next.getVrPartsAndOthers = async (real) => {
        // Keeps the rest of the real answer and empties `parts` alone, so the look can still be
        // loaded and shared.
        const answer = (await real()) as { data: VrParts }
        return { ...answer, data: { ...answer.data, parts: [] } }
      }
    })
    // Opening the zones menu is enough to change the type of the look from bestColor to hueColor;
    // no color has to be chosen.
    await editor.openMenu('zones')
    const stored = async () => {
      // Not awaited at once: the clock is fake, so a timer inside the share would never fire
      // unless `settle` moves the time first.
      const sharing = goShare(0)
      await settle(3000)
      await sharing
      const { content } = shop.collection<{ id: number; content: string }>('shares').all().at(-1)!
      return (JSON.parse(content) as ExteriorShareContent).content_interior
    }
    expect(await stored()).toMatchObject({ type: 'hueColor', list_arr: [] })
    expect(toasts).toEqual([])
    next.sendLook = () => false
    // `toEqual` also proves that `list_arr` and `cube_zip` are absent. This is the placeholder
    // stored before the upload; the upload failed, so `replace` never put the changed look in its
    // place.
    expect(await stored()).toEqual({
      type: 'bestColor',
      image_path: expect.stringMatching(/\/1040101\/\d\/$/) as string,
    })
  },
)

test('if the interior’s pictures can’t be uploaded, staff are asked before a poster opens, and lists open anyway', async () => {
  const { editor, goShare, shown, next, pressBack, dialogs, toasts, openedPages } = await open('main')
  await editor.openMenu('zones')
  const question = '客户看到的内饰可能是方案原来的配色，是否继续分享'
  next.sendLook = () => refusedResult('空间不足')
  next.question = () => false
  await goShare(0)
  // Staff declined, so no page opens and the interior is visible again, although the share had
  // already switched to the exterior for its snapshot.
  expect([dialogs, openedPages, shown.side]).toEqual([[`空间不足\n${question}`], [], 'inside'])

  // The refusal of `sendLook` has been used up, so the upload works and saving the share fails
  // instead. This error was already reported, so its message is empty and the dialog starts with
  // the question.
  next.editShare = () => noResponse({ isReported: true })
  await goShare(0)
  expect([dialogs.slice(1), openedPages.length, toasts]).toEqual([[question], 1, []])

  next.sendLook = () => refusedResult('空间不足')
  const list = goShare(1)
  await settle(3000)
  await list
  // Still two dialogs: a list shows the error as a toast and opens after the delay without asking.
  expect([dialogs.length, openedPages.length, toasts]).toEqual([2, 2, ['空间不足']])

  // After an ended session or the back key there is no question.
  next.sendLook = () => refusedResult('请先登录', -1)
  await goShare(0)
  for (const step of ['sendLook', 'editShare']) {
    const upload = held()
    // Waits until the test releases the step and then reports a refusal, so the failure arrives
    // after the back key. Such a late failure must neither ask nor open a page.
    next[step] = async (real) => (await upload.step(real, {}), refusedResult('空间不足'))
    void goShare(0)
    await settle()
    pressBack()
    upload.release()
    await settle()
  }
  expect([dialogs.length, openedPages.length]).toEqual([2, 2])
})

test('the viewpoint stays when a scheme without pictures was selected in between', async () => {
  const { interior } = combinedEditions.main
  const { editor, state } = createInteriorHarness({ productId: 191, edition: interior })
  const { tree } = editor
  await editor.start()
  tree.chooseViewpoint(1)
  await settle()
  const isComplete = ({ productColor }: BestColor) => !!productColor![0]!.is_cube
  // First selects a scheme that has no cube pictures, then goes back to scheme 0. Viewpoint 1 has
  // to survive the scheme that can't show it.
  for (const scheme of [tree.schemes.findIndex((entry) => !isComplete(entry)), 0]) {
    tree.chooseScheme(scheme)
    await settle()
  }
  expect([tree.viewpoint, state.look!.img_path]).toEqual([1, expect.stringMatching(/\/1\/cube_$/)])
})

test('the interior picture contains the colors of the zones', async () => {
  const { editor, goShare, content, contentOf, state } = await openRotated('main')
  await editor.openMenu('zones')
  editor.zones.chooseColor(3)
  await settle()
  // A copy, because comparing `state.look` with itself would hide changes made in place while the
  // list is created.
  const look = structuredClone(state.look)
  await goShare(1)
  expect([contentOf(String(content().list_cover!.interior_path))!.look, state.look]).toEqual([look, look])
})

test.each(['main', 'shlg'] as const)(
  'on %s the back key cancels a list, restores the view at once, and later taps keep their effect',
  async (name) => {
    // Stops the list at three different points: while the look is swapped, while its tiles load,
    // and while the picture is converted. Cancelling has to restore the same view from each of
    // them.
    for (const step of ['swap', 'loadVisibleTiles', 'base64ToImage']) {
      const { editor, goShare, engine, state, next, pressBack, loadings, openedPages } =
        await openRotated(name)
      const slow = held()
      next[step] = slow.step
      void goShare(1)
      await settle()
      pressBack()
      // No time passes here, so the view must return without waiting for a timer or for the step
      // that is still held.
      await settle(0)
      expect([editor.tree.viewpoint, state.look!.img_path, await engine.readPose(), loadings]).toEqual([
        2,
        expect.stringMatching(/\/2\/cube_$/),
        pose,
        [],
      ])
      await editor.openMenu('zones')
      editor.zones.chooseColor(3)
      await settle()
      const look = structuredClone(state.look)
      // The cancelled list continues only now, after staff chose a new color. It must not put back
      // the older look, close the menu or open its page.
      slow.release()
      await settle()
      expect([editor.pageState.menu, state.look, openedPages]).toEqual(['zones', look, []])
    }
  },
)

/** The back key has cancelled a list, and the previous view is still loading. */
async function openAfterCancelledList() {
  const harness = await openRotated('main')
  const [picture, previousView] = [held(), held()]
  // Holds the list after it has switched to its own viewpoint, so that there is a view to restore
  // when the back key is pressed.
  harness.next.loadVisibleTiles = picture.step
  void harness.goShare(1)
  await settle()
  // Set after the list's own swap and before the back key, so it catches the swap that restores
  // the view of staff.
  harness.next.swap = previousView.step
  harness.pressBack()
  await settle()
  return { ...harness, previousView }
}

// Each row has the tap, then the scheme and viewpoint expected afterwards. In the second row staff
// tap viewpoint 0, which the cancelled list used too; it still has to win over the pending return
// to viewpoint 2.
test.each<[string, (harness: Awaited<ReturnType<typeof open>>) => unknown, string, number]>([
  ['another scheme', ({ editor }) => editor.tree.chooseScheme(1), '1040102', 2],
  ['the viewpoint of the list', ({ editor }) => editor.tree.chooseViewpoint(0), '1040101', 0],
])(
  'a tap on %s is applied although the previous view is still loading after a list',
  async (_, tap, scheme, viewpoint) => {
    const harness = await openAfterCancelledList()
    const { editor, state, previousView } = harness
    // Not awaited, because the tap may have to wait for the loading that is released two steps
    // later.
    void tap(harness)
    await settle()
    previousView.release()
    await settle()
    expect(state.look!.img_path).toContain(`/${scheme}/${viewpoint}/`)
    expect([editor.tree.scheme!.id, editor.tree.viewpoint]).toEqual([Number(scheme), viewpoint])
  },
)

test('a second list that starts before the view is restored shows the same as the first', async () => {
  const { editor, next, state, goShare, content, contentOf, previousView } = await openAfterCancelledList()
  const second = held()
  next.loadVisibleTiles = second.step
  void goShare(1)
  await settle()
  previousView.release()
  await settle()
  second.release()
  await settle()
  expect(contentOf(String(content().list_cover!.interior_path))!.look!.img_path).toMatch(/\/0\/cube_$/)
  // The second list starts while the view of the first is still being undone. It has to return to
  // viewpoint 2, which staff chose, and not to viewpoint 0, which the first list had set.
  expect([editor.tree.viewpoint, state.look!.img_path]).toEqual([2, expect.stringMatching(/\/2\/cube_$/)])
})

test('if the pictures of its viewpoint fail to load, there is no list and the view stays', async () => {
  const { editor, goShare, next, state, drawn, toasts, loadings, openedPages } = await openRotated('main')
  // Forgets the steps drawn while opening, so that the check below sees those of the list alone.
  drawn.length = 0
  next.swap = () => 'failed'
  await goShare(1)
  expect([toasts, loadings, openedPages]).toEqual([['图片加载失败'], [], []])
  // A single swap, the failed one. The view never changed, so there must be no second swap to
  // restore it.
  expect(drawn.map(({ step }) => step)).toEqual(['swap'])
  expect([editor.tree.viewpoint, state.look!.img_path]).toEqual([2, expect.stringMatching(/\/2\/cube_$/)])
})

test('a car with a single viewpoint uses it for opening, list and share', async () => {
  const { editor, goShare, content, toasts } = await open('shlg', ({ next }) => {
    next.getVrColors = async (real) => {
      const answer = (await real()) as { data: BestColor[] }
      // Cuts each scheme's pictures down to one. The lists of shlg normally use viewpoint 1, which
      // no longer exists, so viewpoint 0 has to take its place.
      for (const { productColor } of answer.data) productColor![0]!.productColorImage.length = 1
      return answer
    }
  })
  expect([editor.panorama.shown, editor.tree.viewpoint, toasts]).toEqual(['tiles', 0, []])
  await goShare(1)
  expect(content().list_cover!.interior_path).toBeTruthy()
  expect(content().content_interior!.image_path).toMatch(/\/0\/$/)
})

test('the back key cancels a share and shows the previous half again', async () => {
  const { editor, goShare, shown, next, pressBack, loadings, openedPages, shop } = await open('main')
  // Gives the interior a changed look. Without it the share would skip packing and uploading, and
  // the last two steps of the loop would never be reached.
  await editor.openMenu('zones')
  for (const step of ['base64ToImage', 'createShare', 'packLook', 'sendLook']) {
    const slow = held()
    next[step] = slow.step
    shown.side = 'inside'
    void goShare(1)
    await settle()
    pressBack()
    // Checked before `settle`: the half is restored by the abort itself, not when the held step
    // ends.
    expect(shown.side).toBe('inside')
    await settle()
    expect(loadings).toEqual([])
    slow.release()
    await settle()
    expect([shown.side, loadings, openedPages]).toEqual(['inside', [], []])
  }
  // After four cancelled shares a normal one still has to work, and its stored record contains the
  // changed look, not the placeholder.
  await goShare(0)
  expect(openedPages).toHaveLength(1)
  const stored = shop.collection<{ id: number; content: string }>('shares').all().at(-1)!
  expect(JSON.parse(stored.content)).toMatchObject({ content_interior: { type: 'hueColor' } })
})
