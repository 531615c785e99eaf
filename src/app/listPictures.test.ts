// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'

/**
 * The mock factories below run before this module's own code, so the state they share with the
 * tests has to be hoisted, too.
 */
const page = vi.hoisted(() => ({
  hide: () => {},
  show: () => {},
  network: (_connected: boolean) => {},
  isOffline: false,
  requested: [] as string[],
  missing: [] as string[],
  errors: [] as string[],
  responses: [] as (() => void)[],
}))
vi.mock('@/kit', () => ({
  // The hooks are kept in `page`, so that a test can hide or show the page or report a network
  // change itself.
  pageOverlays: () => ({}),
  onHide: (hook: () => void) => (page.hide = hook),
  onShow: (hook: () => void) => (page.show = hook),
  onNetworkStatusChange: (hook: typeof page.network) => ((page.network = hook), () => {}),
}))
vi.mock('@/app/files', () => {
  const fetchLocal = (url: string) => {
    const name = url.split('/').at(-1)!
    page.requested.push(name)
    // The promise stays pending until a test calls its entry in `responses`. `isOffline` and
    // `missing` are read only then, so they can still change after the request.
    return new Promise((resolve) =>
      page.responses.push(() => {
        const isMissing = page.missing.includes(name)
        const reason = isMissing ? 'missing' : 'lost'
        resolve(page.isOffline || isMissing ? { ok: false, reason } : { ok: true, path: `saved ${name}` })
      }),
    )
  }
  const showFileError = ({ reason }: { reason: string }) => void page.errors.push(reason)
  return { fetchLocal, showFileError }
})

import { useListPictures } from './listPictures'

/**
 * Resets the lists but not `isOffline`, so a test that goes offline has to set it back.
 */
function openCatalogue() {
  page.requested = []
  page.missing = []
  page.errors = []
  page.responses = []
  let pictures!: ReturnType<typeof useListPictures>
  createApp({ setup: () => ((pictures = useListPictures(3)), () => null) }).mount(
    document.createElement('div'),
  )
  return pictures
}
const finishNext = async () => {
  page.responses.shift()!()
  // A timer fires after the pending promise callbacks, so by then the result is stored and the
  // next download has started.
  await new Promise((resolve) => setTimeout(resolve))
}

test('the pictures requested last load first, and loading pauses while the page is covered', async () => {
  const pictures = openCatalogue()
  pictures.loadPictures(['a1', 'a2', 'a3', 'a4', 'a5', 'a6'])
  // a1 is already in flight and is skipped, a6 moves forward, and the queue becomes b1, a6, a5.
  pictures.loadPictures(['b1', 'a6', 'a1'])
  expect(page.requested).toEqual(['a1', 'a2', 'a3', 'a4'])
  await finishNext()
  expect(pictures.pictureOf('a1')).toBe('saved a1')
  expect(page.requested.slice(4)).toEqual(['b1'])

  page.hide()
  // a2 ends and leaves three downloads, but the free place isn't filled until the page is shown.
  await finishNext()
  expect(page.requested).toHaveLength(5)
  page.show()
  await finishNext()
  expect(page.requested.slice(5)).toEqual(['a6', 'a5'])
})

test('a picture that failed offline is loaded when the network returns', async () => {
  const pictures = openCatalogue()
  page.isOffline = true
  pictures.loadPictures(['a1'])
  await finishNext()
  expect(pictures.pictureOf('a1')).toBeUndefined()

  page.isOffline = false
  page.network(true)
  await finishNext()
  expect(pictures.pictureOf('a1')).toBe('saved a1')
})

test('a lost picture shows a message, a missing one only keeps its placeholder', async () => {
  const pictures = openCatalogue()
  page.missing = ['a1']
  pictures.loadPictures(['a1'])
  await finishNext()
  // Showing the page also clears the count of tries, so this second failure isn't quiet merely
  // because it is a repetition.
  page.show()
  await finishNext()
  expect(page.requested).toEqual(['a1', 'a1'])
  expect(page.errors).toEqual([])

  page.isOffline = true
  pictures.loadPictures(['a2'])
  await finishNext()
  expect(page.errors).toEqual(['lost'])
  page.isOffline = false
})

test('a failed picture is requested again after a delay', async () => {
  vi.useFakeTimers()
  const pictures = openCatalogue()
  page.isOffline = true
  pictures.loadPictures(['a1'])
  // `finishNext` would wait for a timer that is now fake, so the response is called directly and
  // the clock is advanced by hand.
  page.responses.shift()!()
  await vi.advanceTimersByTimeAsync(1000)
  expect(page.requested).toHaveLength(1)

  page.isOffline = false
  // The retry has to come later than 1 s after the failure, but within 11 s.
  await vi.advanceTimersByTimeAsync(10_000)
  page.responses.shift()!()
  await vi.advanceTimersByTimeAsync(0)
  expect(pictures.pictureOf('a1')).toBe('saved a1')
  vi.useRealTimers()
})
