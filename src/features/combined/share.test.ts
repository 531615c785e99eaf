import { beforeEach, expect, test, vi } from 'vitest'
import type { ExteriorEditor } from '@/features/exterior/editor'
import type { BestColor } from '@/features/interior/types'
import type { ExteriorShareContent } from '@/features/share/content'
import { held, settle, testDesk } from '../../../tests/editorDesk'
import { editions } from './editions'
import { useCombinedShare } from './share'

beforeEach(() => void vi.useFakeTimers())

/** A car whose inside staff have seen, and whose outside is photographed at once. */
async function opened(
  name: keyof typeof editions,
  prepare: (desk: ReturnType<typeof testDesk>) => void = () => {},
) {
  const { interior, lists } = editions[name]
  const shown = { side: 'inside' as 'inside' | 'outside' }
  const host = {
    toExterior: () => (shown.side = 'outside'),
    ...(lists.ofPlan && { planList: { productId: '1', pose: lists.pose } }),
  }
  const desk = testDesk({ edition: interior, host })
  prepare(desk)
  await desk.editor.start()
  const exterior = {
    photograph: async () => ({ merge_img: 'outside.jpg' }),
    logo: false,
    planId: () => 5,
    scenes: { index: 0 },
  } as unknown as ExteriorEditor
  const { goShare } = useCombinedShare({
    lists,
    ask: desk.ask,
    ui: desk.ui,
    exterior,
    interior: () => desk.editor,
    side: () => shown.side,
    async show(side) {
      shown.side = side
    },
    firstView: interior.views.first ?? 0,
    productId: '1',
    interiorId: () => '101',
    account: () => desk.shop.account.info,
    handOver: (route, pairs) => void desk.handedOver.push({ route, query: Object.fromEntries(pairs) }),
  })
  const content = () => JSON.parse(desk.handedOver.at(-1)!.query.content!) as ExteriorShareContent
  return { ...desk, goShare, shown, content }
}

test('a list shows the second row, and staff find the inside as they left it', async () => {
  const { editor, goShare, shown, content, pictured, engine, seen } = await opened('shlg')
  editor.tree.chooseViewpoint(2)
  await settle()
  const own = { position: { x: 1, y: -1, z: 1 }, fov: 70 }
  await engine.pose(own)
  shown.side = 'outside'
  await goShare(1)
  const { list_cover, content_interior } = content()
  expect(pictured(String(list_cover!.interior_path))!.look!.img_path).toMatch(/\/1\/cube_$/)
  expect(content_interior!.image_path).toMatch(/\/1\/$/)
  expect([editor.tree.viewpoint, seen.look!.img_path, await engine.readPose()]).toEqual([
    2,
    expect.stringMatching(/\/2\/cube_$/),
    own,
  ])
  expect(shown.side).toBe('outside')
})

test('the list of a plan leaves the inside as staff see it, too', async () => {
  const { editor, engine, handedOver } = await opened('chyu')
  const own = { position: { x: 1, y: -1, z: 1 }, fov: 70 }
  await engine.pose(own)
  await editor.handInventory(1)
  expect([handedOver.length, await engine.readPose()]).toEqual([1, own])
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
