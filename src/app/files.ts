import {
  downloadFile,
  getSavedFileInfo,
  getStorage,
  hideLoading,
  namesOfMany,
  removeSavedFile,
  removeStorage,
  saveFile,
  setMany,
  showModal,
  showToast,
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
  | { ok: false; why: 'lost' | 'missing' | 'full' | 'unlisted'; unkept?: string; error?: unknown }

const found = (path: string): LocalFile => ({ ok: true, path })

/** Lookups of one address that overlap share one answer, and so one download. */
const underWay = new Map<string, Promise<LocalFile>>()

function shared(key: string, lookup: () => Promise<LocalFile>): Promise<LocalFile> {
  let answer = underWay.get(key)
  if (!answer) {
    answer = lookup()
      .catch((error): LocalFile => ({ ok: false, why: 'lost', error }))
      .finally(() => underWay.delete(key))
    underWay.set(key, answer)
  }
  return answer
}

/** The local path of a file that is on the device already. */
export async function findLocal(url: string): Promise<string | false> {
  const path = pathOf(getStorage<CacheEntry>(url))
  return (await isSaved(path)) && path!
}

/**
 * For whoever fetches many files and speaks for all of them at once. Who takes a file that the device has no room for
 * removes it in the end.
 */
export const fetchLocal = (url: string, type: CacheType, { takesUnkept = false } = {}): Promise<LocalFile> =>
  shared(takesUnkept ? `${url} to take` : url, async () => {
    const entry = getStorage<CacheEntry>(url)
    if (typeof entry === 'string' && (await isSaved(entry))) return found(entry)
    const file = await fetchAndKeep(url, type, (path) => path)
    return takesUnkept ? file : withoutUnkept(file)
  })

/** The local path of a remote file; false, told to the user, when it can't be had. */
export const getLocalUrl = async (url: string, type: CacheType) => pathOrWord(await fetchLocal(url, type))

/** The same, for a copy that is not older than the time given. Without a time it is fetched every time. */
export async function getLocalUrlWithTime(url: string, type: CacheType, time?: VersionTime) {
  const file = await shared(`${url} ${time}`, async () => {
    const entry = getStorage<CacheEntry>(url)
    const keptTime = typeof entry === 'object' && entry.time
    if (entry && (!keptTime || (time && keptTime < time))) await removeLocalUrl(url)
    else if (await isSaved(pathOf(entry))) return found(pathOf(entry)!)
    return withoutUnkept(await fetchAndKeep(url, type, (path) => ({ data: path, time })))
  })
  return pathOrWord(file)
}

/** Without its entry a file would never be found again, and the next lookup would save another. */
function withoutUnkept(file: LocalFile): LocalFile {
  if (file.ok || !file.unkept) return file
  void removeSavedFile(file.unkept)
  return { ...file, unkept: undefined }
}

async function fetchAndKeep(
  url: string,
  type: CacheType,
  toEntry: (path: string) => CacheEntry,
): Promise<LocalFile> {
  const download = await downloadFile({ url, timeoutMs: 15_000 }).catch(() => undefined)
  if (!download) return { ok: false, why: 'lost' }
  const { statusCode, tempFilePath } = download
  if (statusCode !== 200) {
    // A page that says "not found" must not be kept as the picture that wasn't.
    void removeSavedFile(tempFilePath)
    return { ok: false, why: statusCode === 404 ? 'missing' : 'lost' }
  }
  const path = await saveFile(tempFilePath).catch(() => undefined)
  if (!path) return { ok: false, why: 'full', unkept: tempFilePath }
  try {
    await setMany({ [url]: toEntry(path), [listed(type, url)]: 1 })
    return found(path)
  } catch (error) {
    return { ok: false, why: 'unlisted', unkept: path, error }
  }
}

function pathOrWord(file: LocalFile): string | false {
  if (file.ok) return file.path
  tellWhy(file)
  return false
}

export function tellWhy({ why, error }: Extract<LocalFile, { ok: false }>) {
  hideLoading()
  if (why === 'unlisted') {
    const content = JSON.stringify(error instanceof Error ? { errMsg: error.message } : error)
    void showModal({ title: '缓存文件失败', content, showCancel: false })
  } else {
    showToast({ title: why === 'full' ? '请检查系统内存是否充足' : '请检查网络环境' })
  }
}

/** Deletes the saved copy. The lists of the categories keep the address. */
export async function removeLocalUrl(url: string): Promise<boolean> {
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
  const data = (await namesOfMany(prefix)).map((name) => ({ cache_key: name.slice(prefix.length) }))
  return data.length ? { success: true, data } : { success: false }
}
