/*
 * Tests the cache of downloaded files on a fake device with a network, saved files and a storage
 * for the cache entries. Downloads are numbered when they start, and the number stays in the path,
 * so 'saved 2' means that the file came from the second download. Tests change the device between
 * lookups, for example by deleting files or filling the storage, and read the result from the
 * path, the messages and the number of downloads.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

/** A fake device with a network, saved files and a storage that can be full. */
const device = vi.hoisted(() => {
  const storage = new Map<string, string>()
  const files = new Set<string>()
  const state = {
    storage,
    files,
    status: 200,
    downloads: 0,
    messages: [] as string[],
    isFull: false,
    /** The server accepts downloads, but sends nothing. */
    isSilent: false,
    bulkReady: Promise.resolve(),
    /** Resolves when background downloads arrive. */
    backgroundFiles: Promise.resolve(),
  }
  return {
    state,
    getStorage: (key: string) => (storage.has(key) ? JSON.parse(storage.get(key)!) : undefined),
    async setBulk(values: Record<string, unknown>) {
      if (state.isFull) throw new Error('full')
      for (const [key, value] of Object.entries(values)) storage.set(key, JSON.stringify(value))
    },
    bulkKeys: async (prefix: string) => [...storage.keys()].filter((key) => key.startsWith(prefix)),
    removeStorage: (key: string) => void storage.delete(key),
    async downloadFile({ isBackground, signal }: { isBackground?: boolean; signal?: AbortSignal }) {
      const number = ++state.downloads
      // A silent download stays pending until its signal is aborted, so it can end in no other
      // way.
      if (state.isSilent) await new Promise((_, reject) => signal!.addEventListener('abort', reject))
      if (isBackground) await state.backgroundFiles
      else await Promise.resolve()
      if (!state.status) throw { reason: 'offline', errMsg: '' }
      return { statusCode: state.status, tempFilePath: `temporary ${number}` }
    },
    async saveFile(temporary: string) {
      const path = temporary.replace('temporary', 'saved')
      files.add(path)
      return path
    },
    getSavedFileInfo: async (path: string) => files.has(path) && { size: 1, createTime: 1 },
    removeSavedFile: async (path: string) => files.delete(path),
    // A getter, so that a promise that a test puts into `state` later is the one that is read.
    get bulkReady() {
      return state.bulkReady
    },
    pageOverlays: () => ({
      showToast: ({ title }: { title: string }) => void state.messages.push(title),
      showModal: async ({ title }: { title: string }) => void state.messages.push(title),
    }),
  }
})
vi.mock('@/kit', () => device)
const { state } = device

import { fetchLocal, getLocalUrl, getLocalUrlWithTime, getTypeCacheList, removeLocalUrl } from './files'

const url = 'http://cdn/car.glb'
afterEach(() => void vi.useRealTimers())
// `isSilent`, `bulkReady` and `backgroundFiles` aren't reset, so a test that changes them must
// leave downloads able to finish.
beforeEach(() => {
  state.storage.clear()
  state.files.clear()
  state.messages.length = 0
  Object.assign(state, { status: 200, downloads: 0, isFull: false })
})

test('a file is downloaded once, and again only after its saved copy was deleted', async () => {
  expect(await Promise.all([getLocalUrl(url, 5), getLocalUrl(url, 5)])).toEqual(['saved 1', 'saved 1'])
  expect(await getLocalUrl(url, 5)).toBe('saved 1')
  expect(state.downloads).toBe(1)

  // Deletes the file but keeps its cache entry. The entry alone must not count as a hit.
  state.files.clear()
  expect(await getLocalUrl(url, 5)).toBe('saved 2')
  expect(await getLocalUrl(url, 5)).toBe('saved 2')
  expect(state.downloads).toBe(2)
})

test.each([
  [404, '请检查网络环境'],
  [0, '请检查网络环境'],
])('a download with status %i shows a message and saves nothing', async (status, message) => {
  state.status = status
  expect(await getLocalUrl(url, 1)).toBe(false)
  expect(state.messages).toEqual([message])
  state.status = 200
  // The failed attempt used number 1, so 'saved 2' shows that the failure wasn't remembered.
  expect(await getLocalUrl(url, 1)).toBe('saved 2')
})

test('a file is downloaded again when a newer version is requested', async () => {
  expect(await getLocalUrlWithTime(url, 3, 10)).toBe('saved 1')
  expect(await getLocalUrlWithTime(url, 3, 10)).toBe('saved 1')
  expect(await getLocalUrlWithTime(url, 3, 11)).toBe('saved 2')
  expect([...state.files]).toEqual(['saved 2'])
  // Each of the two functions ignores cache entries of the other one.
  expect(await getLocalUrl(url, 3)).toBe('saved 3')
  // Version 11 was stored before, but the `getLocalUrl` call above has replaced that entry, so
  // this is download 4.
  expect(await getLocalUrlWithTime(url, 3, 11)).toBe('saved 4')
})

test('files that are downloaded at the same time are all in the list of their category', async () => {
  const urls = Array.from({ length: 10 }, (_, i) => `${url}?${i}`)
  await Promise.all(urls.map((one) => getLocalUrl(one, 1)))
  const list = await getTypeCacheList(1)
  // An entry lost between parallel writes would be missing here. Sorting as text gives the
  // original order just because the numbers 0 to 9 have one digit.
  expect(list.success && list.data.map((item) => item.cache_key).sort()).toEqual(urls)
  expect(await getTypeCacheList(2)).toEqual({ success: false })
})

test('a file without room for its cache entry shows a message and is removed, unless the caller accepts it', async () => {
  state.isFull = true
  expect(await getLocalUrl(url, 1)).toBe(false)
  expect([...state.files]).toEqual([])
  expect(state.messages).toEqual(['缓存文件失败'])
  // With `acceptsUnsaved` the file stays on the device although the result isn't ok. The caller
  // now owns it and has to delete it, as `useCdnFiles` does when its page closes.
  expect(await fetchLocal(url, 1, { acceptsUnsaved: true })).toMatchObject({ ok: false, unsaved: 'saved 2' })
  expect([...state.files]).toEqual(['saved 2'])
})

test.each([
  { afterMs: 2900, downloads: 0 },
  { afterMs: 3100, downloads: 1 },
])(
  'the saved file is used when the list of saved files loads after $afterMs ms',
  async ({ afterMs, downloads }) => {
    vi.useFakeTimers()
    // The copy of `./files` imported at the top has already seen the list as loaded. A new one is
    // needed that waits for the promise set below.
    vi.resetModules()
    state.bulkReady = new Promise((resolve) =>
      setTimeout(() => {
        state.storage.set(url, '"saved before"')
        resolve()
      }, afterMs),
    )
    state.files.add('saved before')
    const { getLocalUrl } = await import('./files')
    const file = getLocalUrl(url, 5)
    await vi.advanceTimersByTimeAsync(afterMs)
    expect(await file).toBe('saved before')
    expect([...state.files]).toEqual(['saved before'])
    // A lookup waits about 3 s for the list. At 2900 ms it needs no download. At 3100 ms one has
    // started, but the copy saved before is still returned and no second file is kept.
    expect(state.downloads).toBe(downloads)
  },
)

test('an editor doesn’t wait for a file that a background download is loading, and the file is saved once', async () => {
  let arrive = () => {}
  state.backgroundFiles = new Promise((resolve) => (arrive = resolve))
  const inBackground = fetchLocal(url, 2, { isBackground: true })
  // The background download took number 1 and is held back, so the editor's lookup starts number
  // 2. When number 1 arrives, the file is already saved, and both lookups end with the same path.
  expect(await getLocalUrl(url, 2)).toBe('saved 2')
  arrive()
  expect(await inBackground).toEqual({ ok: true, path: 'saved 2' })
  expect([...state.files]).toEqual(['saved 2'])
})

test('a download ends when nobody waits for it any more, and the next lookup starts a new one', async () => {
  state.isSilent = true
  const [first, second] = [new AbortController(), new AbortController()]
  const files = [first, second].map(({ signal }) => fetchLocal(url, 5, { signal }))
  await vi.waitFor(() => expect(state.downloads).toBe(1))
  // The second caller still waits, so download 1 goes on. Turning `isSilent` off affects later
  // downloads alone. The third lookup joins download 1, which ends once the second and third have
  // aborted too. The last lookup gets 'saved 2', so the third started no download of its own.
  first.abort()
  state.isSilent = false
  const third = new AbortController()
  const joined = fetchLocal(url, 5, { signal: third.signal })
  second.abort()
  third.abort()
  const results = await Promise.all([...files, joined])
  expect(results.map(({ ok }) => ok)).toEqual([false, false, false])
  expect(await getLocalUrl(url, 5)).toBe('saved 2')
})

test('removing a file deletes it and its cache entry; a second time it returns false', async () => {
  await getLocalUrl(url, 1)
  expect(await removeLocalUrl(url)).toBe(true)
  expect(state.files.size).toBe(0)
  expect(await removeLocalUrl(url)).toBe(false)
})
