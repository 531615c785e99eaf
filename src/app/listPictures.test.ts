// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'

const page = vi.hoisted(() => ({
  hide: () => {},
  show: () => {},
  network: (_connected: boolean) => {},
  isOffline: false,
  asked: [] as string[],
  arrive: [] as (() => void)[],
}))
vi.mock('@/kit', () => ({
  pageOverlays: () => ({}),
  onHide: (hook: () => void) => (page.hide = hook),
  onShow: (hook: () => void) => (page.show = hook),
  onNetworkStatusChange: (hook: typeof page.network) => ((page.network = hook), () => {}),
}))
vi.mock('@/app/files', () => {
  const fetchLocal = (url: string) => {
    const name = url.split('/').at(-1)!
    page.asked.push(name)
    return new Promise((resolve) =>
      page.arrive.push(() => resolve({ ok: !page.isOffline, path: `saved ${name}` })),
    )
  }
  return { fetchLocal, showFileError: () => {} }
})

import { useListPictures } from './listPictures'

function openCatalogue() {
  page.asked = []
  page.arrive = []
  let covers!: ReturnType<typeof useListPictures>
  createApp({ setup: () => ((covers = useListPictures(3)), () => null) }).mount(document.createElement('div'))
  return covers
}
const arriveNext = async () => {
  page.arrive.shift()!()
  await new Promise((resolve) => setTimeout(resolve))
}

test('the brand chosen last gets its covers first, and a covered catalogue waits', async () => {
  const covers = openCatalogue()
  covers.cacheAll(['a1', 'a2', 'a3', 'a4', 'a5', 'a6'])
  covers.cacheAll(['b1', 'a6', 'a1'])
  expect(page.asked).toEqual(['a1', 'a2', 'a3', 'a4'])
  await arriveNext()
  expect(covers.pictureOf('a1')).toBe('saved a1')
  expect(page.asked.slice(4)).toEqual(['b1'])

  page.hide()
  await arriveNext()
  expect(page.asked).toHaveLength(5)
  page.show()
  await arriveNext()
  expect(page.asked.slice(5)).toEqual(['a6', 'a5'])
})

test('a cover that a lost network kept back comes when the network returns', async () => {
  const covers = openCatalogue()
  page.isOffline = true
  covers.cacheAll(['a1'])
  await arriveNext()
  expect(covers.pictureOf('a1')).toBeUndefined()

  page.isOffline = false
  page.network(true)
  await arriveNext()
  expect(covers.pictureOf('a1')).toBe('saved a1')
})

test('a cover that came too late is asked for again by itself', async () => {
  vi.useFakeTimers()
  const covers = openCatalogue()
  page.isOffline = true
  covers.cacheAll(['a1'])
  page.arrive.shift()!()
  await vi.advanceTimersByTimeAsync(1000)
  expect(page.asked).toHaveLength(1)

  page.isOffline = false
  await vi.advanceTimersByTimeAsync(10_000)
  page.arrive.shift()!()
  await vi.advanceTimersByTimeAsync(0)
  expect(covers.pictureOf('a1')).toBe('saved a1')
  vi.useRealTimers()
})
