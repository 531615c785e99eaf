import { beforeEach, expect, test, vi } from 'vitest'

/** What the server was given, and pictures that are held back. */
const { sent, pictures, kit, late, server, captures } = vi.hoisted(() => ({
  sent: [] as unknown[],
  pictures: [] as string[],
  kit: { showToast: vi.fn(), showLoading: () => () => {}, hideLoading: () => {} },
  late: { until: undefined as Promise<void> | undefined },
  /** Answers the next upload in place of its picture's address. */
  server: { failure: undefined as ApiFailure | undefined },
  /** Each call finishes a capture of a list. */
  captures: [] as ((address: string) => void)[],
}))
vi.mock('@/kit', () => ({
  getSystemInfoSync: () => ({ system: 'Android 14' }),
  navigateTo: vi.fn(),
  pageOverlays: () => kit,
}))
vi.mock('@/features/order/useOrderFlow', () => ({ useOrderFlow: () => undefined }))
vi.mock('./mergedPicture', () => ({
  async mergePictures({ back_img }: { back_img: string }) {
    await late.until
    return back_img
  },
}))
vi.mock('../app/pictures', () => ({ loadPicture: async (address: string) => address }))
vi.mock('../app/capture', () => ({
  LIST_CAPTURE: {},
  storeCapture: () => new Promise<string>((resolve) => captures.push(resolve)),
}))
vi.mock('../app/drawCommands', () => ({ drawListPicture: async () => 'list' }))
vi.mock('./listLayout', () => ({ canvasSizeFor: () => 'normal', layOutEditorList: () => ({}) }))
vi.mock('../app/appShares', () => {
  const note = <T>(value: T) => Promise.resolve({ ok: true, data: value })
  return {
    shares: {
      uploadPicture(picture: string) {
        pictures.push(picture)
        return server.failure ? Promise.resolve(server.failure) : note(`${picture}.jpg`)
      },
      storePicture: () => note('code.png'),
      scanCode: () => note('code'),
      replace: () => note(true),
      create({ content }: { content: { merge_img: string; price: number } }) {
        sent.push([content.merge_img, content.price])
        return note(sent.length)
      },
    },
  }
})

import { effectScope } from 'vue'
import { type ApiFailure, noResponse, refusedResult } from '@/net/apiResult'
import type { EditorShareContent } from '../content'
import { useShareFlow } from './useShareFlow'

/** An editor whose look costs something that has to be asked for. */
function open(price: () => Promise<number>, generation: 1 | 2 = 2) {
  const look = { name: 'beige' }
  const page = effectScope()
  const road = page.run(() =>
    useShareFlow(
      { kitType: 1, generation, order: 'none' },
      {
        isReady: async () => true,
        async record() {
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
  late.until = server.failure = undefined
  captures.length = 0
  kit.showToast.mockClear()
})

test('a share is made of one moment, however often it is tapped and whatever changes meanwhile', async () => {
  let answer = (_: number) => {}
  const { road, dress } = open(() => new Promise((resolve) => (answer = resolve)))
  const first = road.start('share')
  await road.start('share')
  expect(road.isRunning.value).toBe(true)
  dress('black')
  answer(100)
  await first
  expect([sent, road.view.scanCode]).toEqual([[['beige.jpg', 100]], 'code'])
  const second = road.start('share')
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
  await new Promise((resolve) => setTimeout(resolve))
  end(opened)
  expect(opened.road.isRunning.value).toBe(false)
  come()
  await share
  expect([pictures, sent, opened.road.view.scanCode, kit.showToast.mock.calls]).toEqual([[], [], '', []])
})

test.each([
  ['the client has told them', noResponse({ isReported: true }), []],
  ['no answer came', noResponse(), ['生成失败，请重新生成']],
  ['the server refused it', refusedResult('空间不足'), ['空间不足']],
])('staff read once why a share failed: %s', async (_, failure, told) => {
  server.failure = failure
  const { road } = open(async () => 100)
  await road.start('share')
  expect(kit.showToast.mock.calls.map(([{ title }]) => title)).toEqual(told)
  expect([road.isRunning.value, road.view.scanCode]).toEqual([false, ''])
})

test('a list that was ended leaves the next one its sheet', async () => {
  const { road } = open(async () => 100, 1)
  const first = road.start('list')
  await vi.waitFor(() => expect(captures).toHaveLength(1))
  road.back()
  void road.start('list')
  await vi.waitFor(() => expect(captures).toHaveLength(2))
  captures[0]!('first.jpg')
  await first
  expect(road.view.sheet).toBeDefined()
  captures[1]!('second.jpg')
  await vi.waitFor(() => expect(road.view.sheet).toBeUndefined())
})
