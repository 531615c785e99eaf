/**
 * Storage for tens of thousands of small records, such as one for each saved file, which are too many for `localStorage`.
 * Each record is a row in IndexedDB, so that two pages can write at the same time. A copy in memory allows synchronous
 * reading.
 */
const NAME = 'kit-records'
const mirror = new Map<string, string>()

/** Changes are sent to other tabs of the app. `null` means that the record was removed. */
type Change = [key: string, text: string | null][]
const otherTabs = 'BroadcastChannel' in globalThis ? new BroadcastChannel(NAME) : undefined
otherTabs?.addEventListener('message', ({ data }: MessageEvent<Change>) => updateMirror(data))

function updateMirror(change: Change) {
  for (const [key, text] of change) {
    if (text === null) mirror.delete(key)
    else mirror.set(key, text)
  }
}

/** Without IndexedDB, records are kept in memory only, until the app is closed. */
const database = open().catch((error: unknown) => void console.warn('nothing can be stored', error))
/** Resolves when all stored records can be read. */
export const recordsReady: Promise<void> = database
  .then(readAll)
  .catch((error: unknown) => console.warn('what was stored could not be read', error))

async function open(): Promise<IDBDatabase | void> {
  if (!('indexedDB' in globalThis)) return
  const asked = indexedDB.open(NAME, 1)
  asked.onupgradeneeded = () => asked.result.createObjectStore(NAME)
  return settled(asked)
}

function settled<T>(asked: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    asked.onsuccess = () => resolve(asked.result)
    asked.onerror = () => reject(asked.error)
  })
}

async function readAll(db: IDBDatabase | void) {
  if (!db) return
  const store = db.transaction(NAME).objectStore(NAME)
  const [keys, texts] = await Promise.all([settled(store.getAllKeys()), settled(store.getAll())])
  // Don't overwrite records that were written meanwhile.
  keys.forEach((key, i) => mirror.has(String(key)) || mirror.set(String(key), String(texts[i])))
}

export const readRecord = (key: string): string | undefined => mirror.get(key)

export const recordKeys = (prefix: string): string[] =>
  [...mirror.keys()].filter((key) => key.startsWith(prefix))

/** Writes all records or none. Rejects if the device is full. */
export async function writeRecords(change: Change): Promise<void> {
  const before = change.map(([key]): Change[number] => [key, mirror.get(key) ?? null])
  updateMirror(change)
  try {
    const db = await database
    if (db) await store(db, change)
    otherTabs?.postMessage(change)
  } catch (error) {
    updateMirror(before)
    throw error
  }
}

const store = (db: IDBDatabase, change: Change) =>
  new Promise<void>((resolve, reject) => {
    const work = db.transaction(NAME, 'readwrite')
    for (const [key, text] of change) {
      if (text === null) work.objectStore(NAME).delete(key)
      else work.objectStore(NAME).put(text, key)
    }
    work.oncomplete = () => resolve()
    work.onabort = () => reject(work.error)
  })
