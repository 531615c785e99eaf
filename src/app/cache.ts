import { clearStorage, getStorage, removeStorage, setStorage, showToast } from '@/kit'

/** The app's storage. It is synchronous, and nothing in it expires. */
export const cache = {
  set: setStorage,
  get: getStorage,
  rm: removeStorage,
  clear: clearStorage,
  /** Stores a truthy value. Without a value, or with a falsy one, it reads. */
  exp: (key: string, value?: unknown) => (value ? setStorage(key, value) : getStorage(key)),
}

/** Stores a value that the app needs. Returns false if the storage is full; an error message has been shown then. */
export function storeOrWarn(key: string, value: unknown): boolean {
  try {
    setStorage(key, value)
    return true
  } catch {
    showToast({ title: '设备存储空间已满，请清理后重试', durationMs: 4000 })
    return false
  }
}
