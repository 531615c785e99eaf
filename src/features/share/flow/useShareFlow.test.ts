/*
 * Runs `useShareFlow` against mocked pictures, captures and server calls, and checks what it
 * stores and shows when taps, cancellation and failures meet pending work. The name of the look
 * travels through the mocks: it becomes the merged picture, then the uploaded address, then
 * `merge_img` of the created share, so the recorded shares tell which look was used. Tests hold a
 * price, picture or capture open to act at that moment. The mocks share hoisted state, which has
 * to be emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'

/** Records the requests, and controls when pictures and captures are ready. */
const { createdShares, uploads, kit, heldPicture, server, finishCapture } = vi.hoisted(() => ({
  createdShares: [] as unknown[],
  uploads: [] as string[],
  kit: { showToast: vi.fn(), showLoading: () => () => {}, hideLoading: () => {} },
  heldPicture: { promise: undefined as Promise<void> | undefined },
  /** If set, uploads fail with it. */
  server: { failure: undefined as ApiFailure | undefined },
  /** One function per started capture of a list; it finishes the capture. */
  finishCapture: [] as ((address: string) => void)[],
}))
vi.mock('@/kit', () => ({
  getSystemInfoSync: () => ({ system: 'Android 14' }),
  navigateTo: vi.fn(),
  pageOverlays: () => kit,
}))
vi.mock('@/features/order/useOrderFlow', () => ({ useOrderFlow: () => undefined }))
vi.mock('./mergedPicture', () => ({
  async mergePictures({ back_img }: { back_img: string }) {
    await heldPicture.promise
    return back_img
  },
}))
vi.mock('../app/pictures', () => ({ loadImage: async (address: string) => address }))
vi.mock('../app/capture', () => ({
  LIST_CAPTURE: {},
  // The signal is ignored, so a cancelled capture stays pending until the test finishes it.
  captureAndUpload: () => new Promise<string>((resolve) => finishCapture.push(resolve)),
}))
vi.mock('../app/drawCommands', () => ({ drawListPicture: async () => 'list' }))
vi.mock('./listLayout', () => ({ canvasSizeFor: () => 'normal', layOutEditorList: () => ({}) }))
vi.mock('../app/appShares', () => {
  const success = <T>(value: T) => Promise.resolve({ ok: true, data: value })
  return {
    shares: {
      uploadPicture(picture: string) {
        // Recorded before a failure is returned, so refused uploads count too.
        uploads.push(picture)
        return server.failure ? Promise.resolve(server.failure) : success(`${picture}.jpg`)
      },
      storePicture: () => success('code.png'),
      scanCode: () => success('code'),
      replace: () => success(true),
      create({ content }: { content: { merge_img: string; price: number } }) {
        createdShares.push([content.merge_img, content.price])
        return success(createdShares.length)
      },
    },
  }
})

import { effectScope } from 'vue'
import { type ApiFailure, noResponse, refusedResult } from '@/net/apiResult'
import type { EditorShareContent } from '../content'
import { useShareFlow } from './useShareFlow'

/** Opens the share flow of an editor that has to request the price of its look. */
function openShareFlow(price: () => Promise<number>, generation: 1 | 2 = 2) {
  const look = { name: 'beige' }
  const page = effectScope()
  // `onScopeDispose` in the flow needs an active scope to register with. Stopping this scope
  // stands in for leaving the page.
  const flow = page.run(() =>
    useShareFlow(
      { kitType: 1, generation, order: 'none' },
      {
        isReady: async () => true,
        async record() {
          // The name is read before the price is awaited, so a later `changeLook` can't alter this
          // record.
          const record = { back_img: look.name, plan_id: 1, product_id: 7 }
          return { ok: true, record: { ...record, price: await price() } as EditorShareContent }
        },
      },
    ),
  )!
  function changeLook(name: string) {
    look.name = name
    flow.reset()
  }
  return { flow, page, changeLook }
}
beforeEach(() => {
  // Emptied in place, because the mocks keep using these same arrays.
  createdShares.length = uploads.length = 0
  heldPicture.promise = server.failure = undefined
  finishCapture.length = 0
  kit.showToast.mockClear()
})

test('two quick taps create one share, with the look at the time of the first tap', async () => {
  let returnPrice = (_: number) => {}
  const { flow, changeLook } = openShareFlow(() => new Promise((resolve) => (returnPrice = resolve)))
  const first = flow.start('share')
  await flow.start('share')
  expect(flow.isRunning.value).toBe(true)
  changeLook('black')
  returnPrice(100)
  await first
  // Generation 2 stores the share for its list and again for its scan code, yet only one may be
  // created.
  expect([createdShares, flow.view.scanCode]).toEqual([[['beige.jpg', 100]], 'code'])
  const second = flow.start('share')
  // Each retry calls the latest resolver. Until the second price is requested, that is still the
  // settled first one, and calling it again does nothing.
  await vi.waitFor(() => (returnPrice(200), expect(createdShares).toHaveLength(2)))
  await second
  // 'beige.jpg' here would mean that the picture stored for the old look was reused after the
  // reset.
  expect(createdShares[1]).toEqual(['black.jpg', 200])
})

test.each([
  ['the back key', ({ flow }: ReturnType<typeof openShareFlow>) => flow.back()],
  ['leaving the page', ({ page }: ReturnType<typeof openShareFlow>) => page.stop()],
])('%s cancels a share: nothing is stored and no message appears', async (_, cancel) => {
  let mergePicture = () => {}
  heldPicture.promise = new Promise((resolve) => (mergePicture = resolve))
  const opened = openShareFlow(async () => 100)
  const share = opened.flow.start('share')
  // Lets the share run on until it waits for the held picture, so that the cancellation has to be
  // noticed after merging.
  await new Promise((resolve) => setTimeout(resolve))
  cancel(opened)
  expect(opened.flow.isRunning.value).toBe(false)
  mergePicture()
  await share
  expect([uploads, createdShares, opened.flow.view.scanCode, kit.showToast.mock.calls]).toEqual([
    [],
    [],
    '',
    [],
  ])
})

test.each([
  ['already shown by the API client', noResponse({ isReported: true }), []],
  ['no response', noResponse(), ['生成失败，请重新生成']],
  ['refused by the server', refusedResult('空间不足'), ['空间不足']],
])('a failed share shows its error message once: %s', async (_, failure, toasts) => {
  server.failure = failure
  const { flow } = openShareFlow(async () => 100)
  await flow.start('share')
  expect(kit.showToast.mock.calls.map(([{ title }]) => title)).toEqual(toasts)
  expect([flow.isRunning.value, flow.view.scanCode]).toEqual([false, ''])
})

test("a cancelled list doesn't remove the hidden list of the next one", async () => {
  const { flow } = openShareFlow(async () => 100, 1)
  const first = flow.start('list')
  await vi.waitFor(() => expect(finishCapture).toHaveLength(1))
  flow.back()
  void flow.start('list')
  await vi.waitFor(() => expect(finishCapture).toHaveLength(2))
  // The first capture ends while the second list is already in place. Its cleanup compares the
  // list objects and must leave the newer one alone.
  finishCapture[0]!('first.jpg')
  await first
  expect(flow.view.hiddenList).toBeDefined()
  finishCapture[1]!('second.jpg')
  await vi.waitFor(() => expect(flow.view.hiddenList).toBeUndefined())
})
