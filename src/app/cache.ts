import { clearStorage, getStorage, removeStorage, setStorage, showToast } from '@/kit'

/** The app's storage, read and written at once. Nothing in it expires. */
export const cache = {
  set: setStorage,
  get: getStorage,
  rm: removeStorage,
  clear: clearStorage,
  /** Stores a truthy value; without one it reads. */
  exp: (key: string, value?: unknown) => (value ? setStorage(key, value) : getStorage(key)),
}

/** Stores what the app can't go on without; false, told to the user, when the device has no room for it. */
export function keep(key: string, value: unknown): boolean {
  try {
    setStorage(key, value)
    return true
  } catch {
    showToast({ title: '设备存储空间已满，请清理后重试', durationMs: 4000 })
    return false
  }
}
