/** Apart from what other scripts of the same origin store, so that `clearStorage` takes only our own. */
const PREFIX = 'kit:'

export function getStorage<T = unknown>(key: string): T | undefined {
  const text = localStorage.getItem(PREFIX + key)
  if (text === null) return undefined
  try {
    return JSON.parse(text) as T
  } catch {
    return undefined
  }
}

/** Throws when the device has no room left. */
export function setStorage(key: string, value: unknown): void {
  if (value === undefined) removeStorage(key)
  else localStorage.setItem(PREFIX + key, JSON.stringify(value))
}

export function removeStorage(key: string): void {
  localStorage.removeItem(PREFIX + key)
}

export function clearStorage(): void {
  for (const key of Object.keys(localStorage)) if (key.startsWith(PREFIX)) localStorage.removeItem(key)
}
