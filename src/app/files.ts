import {
  downloadFile,
  getSavedFileInfo,
  getStorage,
  bulkReady,
  bulkKeys,
  type Overlays,
  pageOverlays,
  removeSavedFile,
  removeStorage,
  saveFile,
  setBulk,
} from '@/kit'

/**
 * Each remote file is downloaded once and stored in the app's saved files. The cache entry is stored under the remote
 * address. It contains the local path, for some files together with the requested version time.
 */
type CacheEntry = string | { data: string; time?: VersionTime }

/** Version time from the server: a Unix time, or a date text that sorts by time. */
type VersionTime = number | string

/**
 * Category of a download: 1 covers, banners and whole interiors, 2 seat layers, 3 catalogue covers, mats
 * and VR tiles, 4 steering-wheel layers, 5 car models and their material files.
 */
export type CacheType = number

interface CacheIndexItem {
  cache_key: string
}

/**
 * Storage key that adds a file to its category. Each file has its own key, so that parallel downloads can't overwrite
 * each other.
 */
const indexKey = (type: CacheType, url: string) => `velnor_cache_type_${type} ${url}`
const pathOf = (entry?: CacheEntry) => (typeof entry === 'object' ? entry.data : entry)
const isSaved = async (path?: string) => !!path && (await getSavedFileInfo(path)) !== false

/**
 * Local path of a file, or why there is none. "lost": the download failed. "missing": the CDN doesn't have the file.
 * "full": the device has no room for the file. "unlisted": it has no room for the cache entry. In the last two cases
 * `unsaved` is the path of the downloaded file, if the caller accepts it.
 */
export type LocalFile =
  | { ok: true; path: string }
  | { ok: false; reason: 'lost' | 'missing' | 'full' | 'unlisted'; unsaved?: string; error?: unknown }

const savedFile = (path: string): LocalFile => ({ ok: true, path })

/**
 * Maximum time to wait for the list of saved files, which takes a while if there are many. Without it all files would
 * be downloaded again.
 */
const INDEX_TIMEOUT_MS = 3000
const indexReady = Promise.race([bulkReady, new Promise((resolve) => setTimeout(resolve, INDEX_TIMEOUT_MS))])

/** Longest time without data, after which a download fails. */
const DOWNLOAD_TIMEOUT_MS = 15_000
/**
 * The same for background downloads. A web page in an iframe uses the same connections, but the app doesn't notice the data
 * that arrives there.
 */
const BACKGROUND_TIMEOUT_MS = 120_000

interface Lookup {
  file: Promise<LocalFile>
  download: AbortController
  /** Number of callers whose signal isn't aborted. */
  callers: number
}
/** Parallel lookups of the same address share one promise, and so one download. */
const inFlight = new Map<string, Lookup>()

/** The download ends when the signals of all callers are aborted, so that the next lookup starts a new one. */
function shareInFlight(
  key: string,
  look: (signal: AbortSignal) => Promise<LocalFile>,
  signal?: AbortSignal,
): Promise<LocalFile> {
  const lookup = inFlight.get(key) ?? startLookup(key, look)
  lookup.callers++
  signal?.addEventListener('abort', () => {
    if (--lookup.callers) return
    lookup.download.abort()
    if (inFlight.get(key) === lookup) inFlight.delete(key)
  })
  return lookup.file
}

function startLookup(key: string, look: (signal: AbortSignal) => Promise<LocalFile>): Lookup {
  const download = new AbortController()
  const file = look(download.signal)
    .catch((error): LocalFile => ({ ok: false, reason: 'lost', error }))
    .finally(() => inFlight.get(key) === lookup && inFlight.delete(key))
  const lookup = { file, download, callers: 0 }
  inFlight.set(key, lookup)
  return lookup
}

/** Returns the local path of a saved file, or false if it isn't on the device. */
export async function findLocal(url: string): Promise<string | false> {
  await indexReady
  return (await findSavedFile(url)) ?? false
}

/** Returns the path of the saved file, or undefined if there is none or `accepts` rejects its cache entry. */
async function findSavedFile(url: string, accepts: (entry: CacheEntry) => unknown = Boolean) {
  const entry = getStorage<CacheEntry>(url)
  const path = entry && accepts(entry) ? pathOf(entry) : undefined
  return (await isSaved(path)) ? path : undefined
}

interface FetchOptions {
  acceptsUnsaved?: boolean
  isBackground?: boolean
  signal?: AbortSignal
}

/**
 * Returns a saved file, or downloads it. Shows no error message, so that callers can show one message for many files.
 * With `acceptsUnsaved`, the caller must remove files that couldn't be saved. `isBackground` is for jobs that nobody waits
 * for. Other lookups of the same file don't wait for them.
 */
export const fetchLocal = (
  url: string,
  type: CacheType,
  { acceptsUnsaved = false, isBackground = false, signal }: FetchOptions = {},
): Promise<LocalFile> =>
  shareInFlight(
    `${url} ${acceptsUnsaved} ${isBackground}`,
    async (signal) => {
      await indexReady
      const findSaved = () => findSavedFile(url, (entry) => typeof entry === 'string')
      const file = await findOrDownload(url, type, findSaved, (path) => path, { isBackground, signal })
      return acceptsUnsaved ? file : discardUnsaved(file)
    },
    signal,
  )

/** Returns the local path of a remote file. Returns false if it can't be loaded. An error message has been shown then. */
export async function getLocalUrl(url: string, type: CacheType) {
  const page = pageOverlays()
  return pathOrShowError(await fetchLocal(url, type), page)
}

/**
 * The same, but downloads the file again if the saved copy is older than `time`. Without a time it is always
 * downloaded. No page uses this function; it is kept on purpose.
 */
export async function getLocalUrlWithTime(url: string, type: CacheType, time?: VersionTime) {
  const page = pageOverlays()
  const isFresh = (entry: CacheEntry) =>
    typeof entry === 'object' && entry.time && !(time && entry.time < time)
  const file = await shareInFlight(`${url} ${time}`, async () => {
    await indexReady
    const entry = getStorage<CacheEntry>(url)
    if (entry && !isFresh(entry)) await removeLocalUrl(url)
    const findSaved = () => findSavedFile(url, isFresh)
    return discardUnsaved(await findOrDownload(url, type, findSaved, (path) => ({ data: path, time })))
  })
  return pathOrShowError(file, page)
}

/**
 * Removes a file that has no cache entry. It would never be found again, and the next lookup would save another copy.
 */
function discardUnsaved(file: LocalFile): LocalFile {
  if (file.ok || !file.unsaved) return file
  void removeSavedFile(file.unsaved)
  return { ...file, unsaved: undefined }
}

async function findOrDownload(
  url: string,
  type: CacheType,
  findSaved: () => Promise<string | undefined>,
  toEntry: (path: string) => CacheEntry,
  { isBackground = false, signal }: Pick<FetchOptions, 'isBackground' | 'signal'> = {},
): Promise<LocalFile> {
  const saved = await findSaved()
  if (saved) return savedFile(saved)
  const timeoutMs = isBackground ? BACKGROUND_TIMEOUT_MS : DOWNLOAD_TIMEOUT_MS
  const download = await downloadFile({ url, timeoutMs, isBackground, signal }).catch(() => undefined)
  if (!download) return { ok: false, reason: 'lost' }
  const { statusCode, tempFilePath } = download
  if (statusCode !== 200) {
    // Otherwise the text of an error page would be saved as the picture.
    void removeSavedFile(tempFilePath)
    return { ok: false, reason: statusCode === 404 ? 'missing' : 'lost' }
  }
  const path = await saveFile(tempFilePath).catch(() => undefined)
  if (!path) return { ok: false, reason: 'full', unsaved: tempFilePath }
  try {
    await bulkReady
    // The list of saved files may have loaded only now, or another lookup may have saved the file in the meantime.
    const other = await findSaved()
    if (other) {
      void removeSavedFile(path)
      return savedFile(other)
    }
    const replaced = pathOf(getStorage<CacheEntry>(url))
    await setBulk({ [url]: toEntry(path), [indexKey(type, url)]: 1 })
    if (replaced) void removeSavedFile(replaced)
    return savedFile(path)
  } catch (error) {
    return { ok: false, reason: 'unlisted', unsaved: path, error }
  }
}

function pathOrShowError(file: LocalFile, page: Overlays): string | false {
  if (file.ok) return file.path
  showFileError(file, page)
  return false
}

export function showFileError({ reason, error }: Extract<LocalFile, { ok: false }>, page: Overlays) {
  if (reason === 'unlisted') {
    const content = JSON.stringify(error instanceof Error ? { errMsg: error.message } : error)
    void page.showModal({ title: '缓存文件失败', content, showCancel: false })
  } else {
    page.showToast({ title: reason === 'full' ? '请检查系统内存是否充足' : '请检查网络环境' })
  }
}

/** Deletes the saved copy. The address stays in the list of its category. */
export async function removeLocalUrl(url: string): Promise<boolean> {
  await indexReady
  const path = pathOf(getStorage<CacheEntry>(url))
  if (!path) return false
  try {
    removeStorage(url)
    return await removeSavedFile(path)
  } catch {
    return false
  }
}

export async function getTypeCacheList(
  type: CacheType,
): Promise<{ success: true; data: CacheIndexItem[] } | { success: false }> {
  const prefix = indexKey(type, '')
  const data = (await bulkKeys(prefix)).map((name) => ({ cache_key: name.slice(prefix.length) }))
  return data.length ? { success: true, data } : { success: false }
}
