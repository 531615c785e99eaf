/**
 * Small records by the tens of thousands, such as one for each saved file: more than the browser's synchronous storage
 * holds. They lie in a database, each for itself, so that two pages can write at once, and are mirrored in memory,
 * where every page reads them without waiting.
 */
const NAME = 'kit-records'
const mirror = new Map<string, string>()

/** Another tab of the app that was changed tells the others; `null` stands for a removed record. */
type Change = [key: string, text: string | null][]
const others = 'BroadcastChannel' in globalThis ? new BroadcastChannel(NAME) : undefined
others?.addEventListener('message', ({ data }: MessageEvent<Change>) => reflect(data))

function reflect(change: Change) {
  for (const [key, text] of change) {
    if (text === null) mirror.delete(key)
    else mirror.set(key, text)
  }
}

/** A browser that has none, or denies it, remembers for as long as the app is open. */
const database = open().catch((error: unknown) => void console.warn('nothing can be stored', error))
/** Settles when all that was stored can be read. */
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
  // What was written meanwhile is newer.
  keys.forEach((key, i) => mirror.has(String(key)) || mirror.set(String(key), String(texts[i])))
}

export const readRecord = (key: string): string | undefined => mirror.get(key)

export const recordKeys = (prefix: string): string[] =>
  [...mirror.keys()].filter((key) => key.startsWith(prefix))

/** All or none. Rejects when the device has no room left. */
export async function writeRecords(change: Change): Promise<void> {
  const before = change.map(([key]): Change[number] => [key, mirror.get(key) ?? null])
  reflect(change)
  try {
    const db = await database
    if (db) await store(db, change)
    others?.postMessage(change)
  } catch (error) {
    reflect(before)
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
