import { beforeEach, expect, test, vi } from 'vitest'
import type { ExteriorEditor } from '@/features/exterior/editor'
import type { BestColor } from '@/features/interior/types'
import type { ExteriorShareContent } from '@/features/share/content'
import { held, settle, testDesk } from '../../../tests/editorHarness'
import { combinedEditions } from './editions'
import { useCombinedShare } from './share'

beforeEach(() => void vi.useFakeTimers())

/** A car whose inside staff have seen, and whose outside is photographed at once. */
async function opened(
  name: keyof typeof combinedEditions,
  prepare: (harness: ReturnType<typeof testDesk>) => void = () => {},
) {
  const { interior, lists } = combinedEditions[name]
  const shown = { side: 'inside' as 'inside' | 'outside' }
  const host = {
    toExterior: () => (shown.side = 'outside'),
    ...(lists.ofPlan && { planList: { productId: '1', view: lists.view, pose: lists.pose } }),
  }
  const harness = testDesk({ edition: interior, host })
  prepare(harness)
  await harness.editor.start()
  const exterior = {
    photograph: async () => ({ merge_img: 'outside.jpg' }),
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
    productId: '1',
    interiorId: () => '101',
    account: () => harness.shop.account.info,
    openAppPage: (route, query) => void harness.handedOver.push({ route, query: Object.fromEntries(query) }),
  })
  const content = () => JSON.parse(harness.handedOver.at(-1)!.query.content!) as ExteriorShareContent
  return { ...harness, goShare, shown, content }
}

const own = { position: { x: 1, y: -1, z: 1 }, fov: 70 }
/** Staff look at the last row, in a direction of their own. */
async function lookAround(name: keyof typeof combinedEditions) {
  const harness = await opened(name)
  harness.editor.tree.chooseViewpoint(2)
  await settle()
  await harness.engine.pose(own)
  return harness
}

test.each([
  ['main', "driver's seat", 0],
  ['shlg', 'second row', 1],
] as const)(
  'the list of %s shows the %s, and staff find the inside as they left it',
  async (name, _, view) => {
    const { editor, goShare, shown, content, pictured, engine, seen } = await lookAround(name)
    shown.side = 'outside'
    await goShare(1)
    const { list_cover, content_interior } = content()
    const picture = pictured(String(list_cover!.interior_path))!
    expect(picture.look!.img_path).toMatch(new RegExp(`/${view}/cube_$`))
    expect(picture.pose).toEqual(combinedEditions[name].lists.pose)
    expect(content_interior!.image_path).toMatch(new RegExp(`/${view}/$`))
    expect([editor.tree.viewpoint, seen.look!.img_path, await engine.readPose()]).toEqual([
      2,
      expect.stringMatching(/\/2\/cube_$/),
      own,
    ])
    expect(shown.side).toBe('outside')
  },
)

test('the list of a plan leaves the inside as staff see it, too', async () => {
  const { editor, engine, handedOver, pictured, seen } = await lookAround('chyu')
  await editor.sharePlanList(1)
  const { merge_img } = JSON.parse(handedOver[0]!.query.planContent!) as { merge_img: string }
  expect(pictured(merge_img)!.look!.img_path).toMatch(/\/0\/cube_$/)
  expect([editor.tree.viewpoint, seen.look!.img_path]).toEqual([2, expect.stringMatching(/\/2\/cube_$/)])
  expect(await engine.readPose()).toEqual(own)
})

test('colour zones are photographed as they are', async () => {
  const { editor, goShare, content, pictured, seen } = await lookAround('main')
  await editor.openMenu('zones')
  editor.zones.chooseColor(3)
  await settle()
  const look = structuredClone(seen.look)
  await goShare(1)
  expect([pictured(String(content().list_cover!.interior_path))!.look, seen.look]).toEqual([look, look])
})

test.each(['main', 'shlg'] as const)(
  'on %s the back key ends a list, staff have their view back at once, and nothing changes what they do next',
  async (name) => {
    for (const step of ['swap', 'loadVisibleTiles', 'base64ToImage']) {
      const { editor, goShare, engine, seen, next, pressBack, covers, handedOver } = await lookAround(name)
      const slow = held()
      next[step] = slow.step
      void goShare(1)
      await settle()
      pressBack()
      await settle(0)
      expect([editor.tree.viewpoint, seen.look!.img_path, await engine.readPose(), covers]).toEqual([
        2,
        expect.stringMatching(/\/2\/cube_$/),
        own,
        [],
      ])
      await editor.openMenu('zones')
      editor.zones.chooseColor(3)
      await settle()
      const look = structuredClone(seen.look)
      slow.release()
      await settle()
      expect([editor.frame.menu, seen.look, handedOver]).toEqual(['zones', look, []])
    }
  },
)

/** The back key has ended a list, and the view before it still loads. */
async function endedList() {
  const harness = await lookAround('main')
  const [picture, back] = [held(), held()]
  harness.next.loadVisibleTiles = picture.step
  void harness.goShare(1)
  await settle()
  harness.next.swap = back.step
  harness.pressBack()
  await settle()
  return { ...harness, back }
}

test.each<[string, (harness: Awaited<ReturnType<typeof opened>>) => unknown, string, number]>([
  ['another scheme', ({ editor }) => editor.tree.chooseScheme(1), '1010102', 2],
  ['the viewpoint of the list', ({ editor }) => editor.tree.chooseViewpoint(0), '1010101', 0],
])(
  'a tap on %s counts although the view before the list has not come back yet',
  async (_, tap, scheme, viewpoint) => {
    const harness = await endedList()
    const { editor, seen, back } = harness
    void tap(harness)
    await settle()
    back.release()
    await settle()
    expect(seen.look!.img_path).toContain(`/${scheme}/${viewpoint}/`)
    expect([editor.tree.scheme!.id, editor.tree.viewpoint]).toEqual([Number(scheme), viewpoint])
  },
)

test('a second list, made before the view has come back, shows the same as the first', async () => {
  const { editor, next, seen, goShare, content, pictured, back } = await endedList()
  const second = held()
  next.loadVisibleTiles = second.step
  void goShare(1)
  await settle()
  back.release()
  await settle()
  second.release()
  await settle()
  expect(pictured(String(content().list_cover!.interior_path))!.look!.img_path).toMatch(/\/0\/cube_$/)
  expect([editor.tree.viewpoint, seen.look!.img_path]).toEqual([2, expect.stringMatching(/\/2\/cube_$/)])
})

test('without the pictures of its viewpoint there is no list, and staff stay where they were', async () => {
  const { editor, goShare, next, seen, drawn, toasts, covers, handedOver } = await lookAround('main')
  drawn.length = 0
  next.swap = () => 'failed'
  await goShare(1)
  expect([toasts, covers, handedOver]).toEqual([['图片加载失败'], [], []])
  expect(drawn.map(({ step }) => step)).toEqual(['swap'])
  expect([editor.tree.viewpoint, seen.look!.img_path]).toEqual([2, expect.stringMatching(/\/2\/cube_$/)])
})

test('a car that was photographed from one place opens, is listed and shared from there', async () => {
  const { editor, goShare, content, toasts } = await opened('shlg', ({ next }) => {
    next.getVrColors = async (real) => {
      const answer = (await real()) as { data: BestColor[] }
      for (const { productColor } of answer.data) productColor![0]!.productColorImage.length = 1
      return answer
    }
  })
  expect([editor.panorama.shown, editor.tree.viewpoint, toasts]).toEqual(['tiles', 0, []])
  await goShare(1)
  expect(content().list_cover!.interior_path).toBeTruthy()
  expect(content().content_interior!.image_path).toMatch(/\/0\/$/)
})

test('the back key ends a share, and staff go on where they were', async () => {
  const { editor, goShare, shown, next, pressBack, covers, handedOver, shop } = await opened('main')
  await editor.openMenu('zones')
  for (const step of ['base64ToImage', 'createShare', 'packLook', 'sendLook']) {
    const slow = held()
    next[step] = slow.step
    shown.side = 'inside'
    void goShare(1)
    await settle()
    pressBack()
    expect(shown.side).toBe('inside')
    await settle()
    expect(covers).toEqual([])
    slow.release()
    await settle()
    expect([shown.side, covers, handedOver]).toEqual(['inside', [], []])
  }
  await goShare(0)
  expect(handedOver).toHaveLength(1)
  const stored = shop.collection<{ id: number; content: string }>('shares').all().at(-1)!
  expect(JSON.parse(stored.content)).toMatchObject({ content_interior: { type: 'hueColor' } })
})
