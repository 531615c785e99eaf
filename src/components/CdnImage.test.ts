// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import CdnImage from './CdnImage.vue'

// Expected totals add up over the test because `requests` is never emptied: 3 for the first path,
// 6 after the "online" event and 9 after the new path.
test('a failed picture is requested three times, and three more times when the network returns', async () => {
  vi.useFakeTimers()
  const path = ref('leather.jpg')
  const root = document.createElement('div')
  const app = createApp({ render: () => h(CdnImage, { path: path.value }) })
  app.mount(root)

  /** Each request creates a new image element. */
  const requests = new Set<Element>()
  // Lets the network fail for `ms` of fake time, in steps of one second. An image element gets its
  // error event once, when it is first seen, so the size of the set is the number of requests so
  // far.
  async function failFor(ms: number) {
    for (let passed = 0; passed < ms; passed += 1000) {
      const image = root.querySelector('img')!
      if (!requests.has(image)) image.dispatchEvent(new Event('error'))
      requests.add(image)
      await vi.advanceTimersByTimeAsync(1000)
    }
    return requests.size
  }
  // The retry delay `PICTURE_RETRY_MS` is 8 seconds, so after 7 seconds the first request is still
  // the only one.
  expect(await failFor(7000)).toBe(1)
  expect(await failFor(60_000)).toBe(3)
  window.dispatchEvent(new Event('online'))
  await nextTick()
  expect(await failFor(60_000)).toBe(6)

  path.value = 'suede.jpg'
  await nextTick()
  expect(await failFor(60_000)).toBe(9)

  // The failure of wood.jpg is just 3 seconds old when the path changes again. A retry that is
  // still waiting for it must not replace the image of cork.jpg, which has not failed.
  path.value = 'wood.jpg'
  await nextTick()
  await failFor(3000)
  path.value = 'cork.jpg'
  await nextTick()
  const cork = root.querySelector('img')!
  await vi.advanceTimersByTimeAsync(60_000)
  expect(root.querySelector('img')).toBe(cork)

  // This failure gives the component a reason to wait for a retry, and unmounting must leave no
  // timer behind.
  cork.dispatchEvent(new Event('error'))
  app.unmount()
  expect(vi.getTimerCount()).toBe(0)
  vi.useRealTimers()
})
