import { clearStorage, getStorage, removeStorage, setStorage } from '@/kit'

/** The app's storage, read and written at once. Nothing in it expires. */
export const cache = {
  set: setStorage,
  get: getStorage,
  rm: removeStorage,
  clear: clearStorage,
  /** Stores a truthy value; without one it reads. */
  exp: (key: string, value?: unknown) => (value ? setStorage(key, value) : getStorage(key)),
}
