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
 * Remote files are downloaded once and kept among the app's saved files. The entry of a file stands in the
 * storage under its remote address: the local path, or the path with the version time that it was asked for.
 */
type CacheEntry = string | { data: string; time?: VersionTime }

/** As the server states it: a Unix time, or a date text that sorts as one. */
type VersionTime = number | string

/**
 * What a download is filed under: 1 covers, banners and whole interiors, 2 seat layers, 3 catalogue covers, mats
 * and VR tiles, 4 steering-wheel layers, 5 car models and their material files.
 */
export type CacheType = number

interface CacheIndexItem {
  cache_key: string
}

/** Each address has an entry of its own below its category, so that files which arrive together never meet in a list. */
const listed = (type: CacheType, url: string) => `velnor_cache_type_${type} ${url}`
const pathOf = (entry?: CacheEntry) => (typeof entry === 'object' ? entry.data : entry)
const isSaved = async (path?: string) => !!path && (await getSavedFileInfo(path)) !== false

/**
 * The local path, or why there is none: "lost" on the way here, "missing" on the CDN, no room for the file ("full") or
 * for its entry ("unlisted"). For the last two `unkept` is the file itself, if the caller takes it.
 */
export type LocalFile =
  | { ok: true; path: string }
  | { ok: false; reason: 'lost' | 'missing' | 'full' | 'unlisted'; unsaved?: string; error?: unknown }

const found = (path: string): LocalFile => ({ ok: true, path })

/** A tablet with very many files needs a moment to list them. Pages wait for it, or all would be fetched anew. */
const LIST_WITHIN_MS = 3000
const listRead = Promise.race([bulkReady, new Promise((resolve) => setTimeout(resolve, LIST_WITHIN_MS))])

/** Lookups of one address that overlap share one answer, and so one download. */
const inFlight = new Map<string, Promise<LocalFile>>()

function shared(key: string, lookup: () => Promise<LocalFile>): Promise<LocalFile> {
  let answer = inFlight.get(key)
  if (!answer) {
    answer = lookup()
      .catch((error): LocalFile => ({ ok: false, reason: 'lost', error }))
      .finally(() => inFlight.delete(key))
    inFlight.set(key, answer)
  }
  return answer
}

/** The local path of a file that is on the device already. */
export async function findLocal(url: string): Promise<string | false> {
  await listRead
  return (await keptFile(url)) ?? false
}

/** The saved file of an entry that will do. */
async function keptFile(url: string, willDo: (entry: CacheEntry) => unknown = Boolean) {
  const entry = getStorage<CacheEntry>(url)
  const path = entry && willDo(entry) ? pathOf(entry) : undefined
  return (await isSaved(path)) ? path : undefined
}

/**
 * For whoever fetches many files and speaks for all of them at once. Who takes a file that the device has no room for
 * removes it in the end.
 */
export const fetchLocal = (
  url: string,
  type: CacheType,
  { acceptsUnsaved = false } = {},
): Promise<LocalFile> =>
  shared(acceptsUnsaved ? `${url} to take` : url, async () => {
    await listRead
    const kept = () => keptFile(url, (entry) => typeof entry === 'string')
    const file = await keptOrFetched(url, type, kept, (path) => path)
    return acceptsUnsaved ? file : discardUnsaved(file)
  })

/** The local path of a remote file; false, told to the user, when it can't be had. */
export async function getLocalUrl(url: string, type: CacheType) {
  const page = pageOverlays()
  return pathOrWord(await fetchLocal(url, type), page)
}

/**
 * The same, for a copy that is not older than the time given. Without a time it is fetched every time.
 * No page uses this function; it is kept on purpose.
 */
export async function getLocalUrlWithTime(url: string, type: CacheType, time?: VersionTime) {
  const page = pageOverlays()
  const isFresh = (entry: CacheEntry) =>
    typeof entry === 'object' && entry.time && !(time && entry.time < time)
  const file = await shared(`${url} ${time}`, async () => {
    await listRead
    const entry = getStorage<CacheEntry>(url)
    if (entry && !isFresh(entry)) await removeLocalUrl(url)
    const kept = () => keptFile(url, isFresh)
    return discardUnsaved(await keptOrFetched(url, type, kept, (path) => ({ data: path, time })))
  })
  return pathOrWord(file, page)
}

/** Without its entry a file would never be found again, and the next lookup would save another. */
function discardUnsaved(file: LocalFile): LocalFile {
  if (file.ok || !file.unsaved) return file
  void removeSavedFile(file.unsaved)
  return { ...file, unsaved: undefined }
}

async function keptOrFetched(
  url: string,
  type: CacheType,
  kept: () => Promise<string | undefined>,
  toEntry: (path: string) => CacheEntry,
): Promise<LocalFile> {
  const known = await kept()
  if (known) return found(known)
  const download = await downloadFile({ url, timeoutMs: 15_000 }).catch(() => undefined)
  if (!download) return { ok: false, reason: 'lost' }
  const { statusCode, tempFilePath } = download
  if (statusCode !== 200) {
    // A page that says "not found" must not be kept as the picture that wasn't.
    void removeSavedFile(tempFilePath)
    return { ok: false, reason: statusCode === 404 ? 'missing' : 'lost' }
  }
  const path = await saveFile(tempFilePath).catch(() => undefined)
  if (!path) return { ok: false, reason: 'full', unsaved: tempFilePath }
  try {
    await bulkReady
    // The list may have come only now, or another lookup was quicker.
    const other = await kept()
    if (other) {
      void removeSavedFile(path)
      return found(other)
    }
    const replaced = pathOf(getStorage<CacheEntry>(url))
    await setBulk({ [url]: toEntry(path), [listed(type, url)]: 1 })
    if (replaced) void removeSavedFile(replaced)
    return found(path)
  } catch (error) {
    return { ok: false, reason: 'unlisted', unsaved: path, error }
  }
}

function pathOrWord(file: LocalFile, page: Overlays): string | false {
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

/** Deletes the saved copy. The lists of the categories keep the address. */
export async function removeLocalUrl(url: string): Promise<boolean> {
  await listRead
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
  const prefix = listed(type, '')
  const data = (await bulkKeys(prefix)).map((name) => ({ cache_key: name.slice(prefix.length) }))
  return data.length ? { success: true, data } : { success: false }
}
