/*
 * Runs useShareRoad with its server, drawing and kit replaced by mocks that pass short strings
 * along, so that a stored share shows which look and price it was made of. Uploads land in
 * `pictures` and created shares in `sent`; mocks and tests share both, and they are emptied before
 * each test. Each test starts a share, changes something while a promise is still held back, then
 * releases it and checks what was stored.
 */
import { beforeEach, expect, test, vi } from 'vitest'

/** What the server was given, and pictures that are held back. */
const { sent, pictures, kit, late } = vi.hoisted(() => ({
  sent: [] as unknown[],
  pictures: [] as string[],
  kit: { showToast: vi.fn(), showLoading: () => () => {}, hideLoading: () => {} },
  late: { until: undefined as Promise<void> | undefined },
}))
vi.mock('@/kit', () => ({
  getSystemInfoSync: () => ({ system: 'Android 14' }),
  navigateTo: vi.fn(),
  pageOverlays: () => kit,
}))
vi.mock('@/features/order/useOrderFlow', () => ({ useOrderFlow: () => undefined }))
vi.mock('./mergedPicture', () => ({
  async mergePictures({ back_img }: { back_img: string }) {
    // Undefined lets the merge go on at once; a test that sets a promise here holds the share
    // before its upload.
    await late.until
    return back_img
  },
}))
vi.mock('../app/pictures', () => ({ loadPicture: async (address: string) => address }))
vi.mock('../app/marks', () => ({ drawMarks: async () => 'list' }))
vi.mock('./listLayout', () => ({ canvasSizeFor: () => 'normal', layOutEditorList: () => ({}) }))
vi.mock('../app/appShares', () => {
  const note = <T>(value: T) => Promise.resolve({ ok: true, value })
  return {
    shares: {
      uploadPicture(picture: string) {
        pictures.push(picture)
        return note(`${picture}.jpg`)
      },
      scanCode: () => note('code'),
      replace: () => note(true),
      create({ content }: { content: { merge_img: string; price: number } }) {
        sent.push([content.merge_img, content.price])
        // The length after the push serves as the id, so shares get 1, 2 and so on.
        return note(sent.length)
      },
    },
  }
})

import { effectScope } from 'vue'
import type { EditorShareContent } from '../content'
import { useShareRoad } from './useShareRoad'

/** An editor whose look costs something that has to be asked for. */
function open(price: () => Promise<number>) {
  const look = { name: 'beige' }
  const page = effectScope()
  const road = page.run(() =>
    useShareRoad(
      { kitType: 1, generation: 2, order: 'none' },
      {
        isReady: async () => true,
        async record() {
          // The name is read before the price is awaited, so a dress change during the wait can't
          // mix a new look with the old price.
          const record = { back_img: look.name, plan_id: 1, product_id: 7 }
          return { ok: true, record: { ...record, price: await price() } as EditorShareContent }
        },
      },
    ),
  )!
  function dress(name: string) {
    look.name = name
    road.reset()
  }
  return { road, page, dress }
}
beforeEach(() => {
  sent.length = pictures.length = 0
  late.until = undefined
})

test('a share is made of one moment, however often it is tapped and whatever changes meanwhile', async () => {
  let answer = (_: number) => {}
  const { road, dress } = open(() => new Promise((resolve) => (answer = resolve)))
  const first = road.start('share')
  // This second tap has to settle while the price is still open: `answer` is called only further
  // down, so waiting for it here would hang the test.
  await road.start('share')
  expect(road.isMaking.value).toBe(true)
  dress('black')
  answer(100)
  await first
  expect([sent, road.view.scanCode]).toEqual([[['beige.jpg', 100]], 'code'])
  const second = road.start('share')
  // The new price may not have been asked for yet. Until then `answer` is the first share's
  // resolver, which is already settled and ignores the call, so this repeats until the second
  // share is stored.
  await vi.waitFor(() => (answer(200), expect(sent).toHaveLength(2)))
  await second
  expect(sent[1]).toEqual(['black.jpg', 200])
})

test.each([
  ['the back key', ({ road }: ReturnType<typeof open>) => road.back()],
  ['leaving the page', ({ page }: ReturnType<typeof open>) => page.stop()],
])('%s ends a share: nothing is stored any more, and nothing said', async (_, end) => {
  let come = () => {}
  late.until = new Promise((resolve) => (come = resolve))
  const opened = open(async () => 100)
  const share = opened.road.start('share')
  // A timer fires after the pending promise callbacks, which lets the share get as far as the
  // held-back merge before it is ended.
  await new Promise((resolve) => setTimeout(resolve))
  end(opened)
  expect(opened.road.isMaking.value).toBe(false)
  // Released only after the end, so that a share that still went on would show up in the lists
  // below.
  come()
  await share
  expect([pictures, sent, opened.road.view.scanCode, kit.showToast.mock.calls]).toEqual([[], [], '', []])
})
