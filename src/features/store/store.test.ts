/*
 * Tests the picture id helpers and the paging of `useOrders` against a fake `ask`. List requests
 * wait in a queue and are answered one at a time by `release`, so a test decides which response
 * arrives before which user action. Cancellations are answered at once and shrink `stored`, which
 * shifts the later pages. Before each test, eight orders with status 2 are restored and the
 * recorded calls are cleared.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { idsOf, photosOf, withAvatar } from './pictures'
import type { ProductOrder } from './types'
import { useOrders } from './useOrders'

/**
 * `vi.mock` factories are moved above the imports, so a plain const would not be initialised when
 * they use it.
 */
const { ask, showToast } = vi.hoisted(() => ({ ask: vi.fn(), showToast: vi.fn() }))
vi.mock('@/app', () => ({ ask, api: {} }))
vi.mock('@/kit', () => ({ showToast }))

test('ids without pictures are kept when the avatar is replaced, but not in a list of photos', () => {
  const shop = { photos: '12,34', photos_url: '' }
  const photos = photosOf(shop, 'avatar')
  expect(idsOf(photos)).toBe('12,34')
  // The avatar takes the first place: 12 becomes 78, and 34 stays.
  expect(idsOf(withAvatar(photos, { id: 78, src: 'new.jpg' }))).toBe('78,34')
  expect(idsOf(photosOf(shop))).toBe('')
})

test.each([
  ['no picture', { photos: '', photos_url: '' }, [], '78'],
  ['one', { photos: '12', photos_url: 'a.jpg' }, ['a.jpg'], '78'],
  ['one path for several ids', { photos: '12,34', photos_url: 'a.jpg' }, ['a.jpg'], '78,34'],
  [
    'a list',
    { photos: '12,34,56', photos_url: ['a.jpg', 'b.jpg', 'c.jpg'] },
    ['a.jpg', 'b.jpg', 'c.jpg'],
    '78,34,56',
  ],
])('a shop with %s keeps the ids of its photos, also with a new avatar', (_, shop, sources, replaced) => {
  const photos = photosOf(shop)
  expect(photos.map(({ src }) => src)).toEqual(sources)
  expect(idsOf(photos)).toBe(shop.photos)
  expect(idsOf(withAvatar(photos, { id: 78, src: 'new.jpg' }))).toBe(replaced)
})

/** Orders of the fake server, which sends pages of three. Each response is held back until `release` is called. */
let stored: ProductOrder[]
let waiting: (() => Promise<void>)[]
/**
 * `setImmediate` fires after the pending promise callbacks, so the continuation in `loadPage` has
 * run by then.
 */
const settled = () => new Promise<void>((resolve) => setImmediate(resolve))
const release = async () => {
  // Answers the oldest request. Throws if none is waiting, so it also proves that a request was
  // sent.
  await waiting.shift()!()
  await settled()
}
const order = (no: number, status = 2): ProductOrder => ({
  order_no: String(no),
  status,
  price: 0,
  cover_url: '',
  create_time_text: '',
})
const askedPages = () =>
  ask.mock.calls.filter(([name]) => name === 'orderPlist').map(([, body]) => `${body.status}/${body.page}`)
const numbers = (orders: ReturnType<typeof useOrders>) =>
  orders.list.data.map(({ order_no }) => order_no).join()

beforeEach(() => {
  stored = [1, 2, 3, 4, 5, 6, 7, 8].map((no) => order(no))
  waiting = []
  showToast.mockClear()
  ask
    .mockReset()
    .mockImplementation((name: string, body: { order_no: string; page: number; status: number }) => {
      if (name === 'orderCancel') {
        stored = stored.filter(({ order_no }) => order_no !== body.order_no)
        return Promise.resolve({ ok: true, msg: '', data: null })
      }
      // The page is cut when it is requested, not when it is released, so a held response can be
      // outdated. Eight orders give pages of 3, 3 and 2.
      const found = stored.filter(({ status }) => status === body.status)
      const list = {
        data: found.slice((body.page - 1) * 3, body.page * 3),
        last_page: Math.max(1, Math.ceil(found.length / 3)),
      }
      return new Promise((resolve) =>
        waiting.push(async () => resolve({ ok: true, msg: '', data: { list } })),
      )
    })
})

async function opened() {
  const orders = useOrders()
  orders.show()
  await release()
  return orders
}

test('a failed page is requested again by the next scroll, and scrolling while loading sends no request', async () => {
  const orders = await opened()
  ask.mockResolvedValueOnce({ ok: false, reason: 'refused', msg: '稍后再试', isReported: false })
  orders.reachEnd()
  // The one-time reply bypasses `waiting`, so there is nothing to release.
  await settled()
  expect(showToast).toHaveBeenCalledWith({ title: '稍后再试', durationMs: 2000 })
  orders.reachEnd()
  orders.reachEnd()
  await release()
  // The failure leaves `page` at 1, so page 2 is requested twice. The second scroll during loading
  // adds no entry.
  expect(askedPages()).toEqual(['2/1', '2/2', '2/2'])
  orders.reachEnd()
  await release()
  expect(numbers(orders)).toBe('1,2,3,4,5,6,7,8')
  orders.reachEnd()
  expect(showToast).toHaveBeenLastCalledWith({ title: '没有更多了~', durationMs: 2000 })
  expect(waiting).toHaveLength(0)
})

test('a refresh without a list in the response shows a message', async () => {
  const orders = await opened()
  ask.mockResolvedValueOnce({ ok: true, msg: '', data: null })
  await orders.refresh()
  expect(orders.isRefreshing).toBe(false)
  expect(showToast).toHaveBeenCalledWith({ title: '数据异常，请稍后再试', durationMs: 2000 })
})

test('orders that moved to an earlier page after a cancellation are loaded', async () => {
  const orders = await opened()
  await orders.cancel('1')
  await orders.cancel('3')
  // Two cancellations with a page size of 3 make ceil(2 / 3) = 1 loaded page to repeat. Page 1 now
  // holds 2, 4, 5 and page 2 holds 6, 7, 8, hence two responses for one scroll.
  orders.reachEnd()
  await release()
  await release()
  expect(numbers(orders)).toBe('2,4,5,6,7,8')
  expect(orders.hasMore()).toBe(false)
})

test('a response is added to the list that requested it, and ignored after a refresh', async () => {
  stored.push(order(9, 3))
  const orders = useOrders()
  orders.show(0)
  orders.show(1)
  await release()
  // The first response belongs to tab 0, while tab 1 is shown.
  expect(numbers(orders)).toBe('')
  await release()
  expect(numbers(orders)).toBe('9')
  orders.show(0)
  expect(numbers(orders)).toBe('1,2,3')

  orders.reachEnd()
  void orders.refresh()
  // Releases page 2 of the list that the refresh has replaced, so its orders land in the old
  // object.
  await release()
  expect(numbers(orders)).toBe('')
  expect(orders.isRefreshing).toBe(true)
  await release()
  expect(numbers(orders)).toBe('1,2,3')
  expect(orders.isRefreshing).toBe(false)
})
