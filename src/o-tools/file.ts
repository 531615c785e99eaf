import {
  downloadFile,
  getSavedFileInfo,
  getStorage,
  hideLoading,
  removeSavedFile,
  removeStorage,
  saveFile,
  setStorage,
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
type CacheType = number

interface CacheIndexItem {
  cache_key: string
}

const indexKey = (type: CacheType) => `velnor_cache_type_${type}`
const pathOf = (entry?: CacheEntry) => (typeof entry === 'object' ? entry.data : entry)
const isSaved = async (path?: string) => !!path && (await getSavedFileInfo(path)) !== false

/** Lookups of one address that overlap share one answer, and so one download. */
const underWay = new Map<string, Promise<string | false>>()

function shared(key: string, lookup: () => Promise<string | false>): Promise<string | false> {
  let answer = underWay.get(key)
  if (!answer) {
    answer = lookup()
      .catch(() => false as const)
      .finally(() => underWay.delete(key))
    underWay.set(key, answer)
  }
  return answer
}

/** The local path of a remote file; false, told to the user, when it can't be had. */
export const getLocalUrl = (url: string, type: CacheType): Promise<string | false> =>
  shared(url, async () => {
    const entry = getStorage<CacheEntry>(url)
    if (typeof entry === 'string' && (await isSaved(entry))) return entry
    return fetchAndKeep(url, type, (path) => path)
  })

/** The same, for a copy that is not older than the time given. Without a time it is fetched every time. */
export const getLocalUrlWithTime = (
  url: string,
  type: CacheType,
  time?: VersionTime,
): Promise<string | false> =>
  shared(`${url} ${time}`, async () => {
    const entry = getStorage<CacheEntry>(url)
    const keptTime = typeof entry === 'object' && entry.time
    if (entry && (!keptTime || (time && keptTime < time))) await removeLocalUrl(url)
    else if (await isSaved(pathOf(entry))) return pathOf(entry)!
    return fetchAndKeep(url, type, (path) => ({ data: path, time }))
  })

async function fetchAndKeep(
  url: string,
  type: CacheType,
  toEntry: (path: string) => CacheEntry,
): Promise<string | false> {
  const download = await downloadFile({ url, timeoutMs: 15_000 }).catch(() => undefined)
  if (!download) return failWith('请检查网络环境')
  const { statusCode, tempFilePath } = download
  // A page that says "not found" must not be kept as the picture that wasn't.
  const path = statusCode === 200 && (await saveFile(tempFilePath).catch(() => undefined))
  if (path) return keep(url, type, toEntry(path)) && path
  void removeSavedFile(tempFilePath)
  return failWith(statusCode === 200 ? '请检查系统内存是否充足' : '请检查网络环境')
}

function failWith(title: string): false {
  hideLoading()
  showToast({ title })
  return false
}

function keep(url: string, type: CacheType, entry: CacheEntry): boolean {
  try {
    setStorage(url, entry)
  } catch {
    // Without its entry the file would never be found again, and the next lookup would save another.
    void removeSavedFile(pathOf(entry)!)
    return false
  }
  try {
    // Read and written in one turn, so that files which arrive together don't drop each other from the list.
    const list = getStorage<CacheIndexItem[]>(indexKey(type)) ?? []
    setStorage(indexKey(type), [...list, { cache_key: url }])
    return true
  } catch (error) {
    hideLoading()
    const content = JSON.stringify(error instanceof Error ? { errMsg: error.message } : error)
    void showModal({ title: '缓存文件失败', content, showCancel: false })
    return false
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
  const data = getStorage<CacheIndexItem[]>(indexKey(type))
  return data ? { success: true, data } : { success: false }
}
