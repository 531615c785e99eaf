import { readRecord, recordKeys, recordsReady, writeRecords } from './records'

/** Apart from what other scripts of the same origin store, so that `clearStorage` takes only our own. */
const PREFIX = 'kit:'

export function getStorage<T = unknown>(key: string): T | undefined {
  const text = localStorage.getItem(PREFIX + key) ?? readRecord(key)
  if (text === undefined) return undefined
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

/**
 * For values of which there are very many: read like all others, but without their narrow limit. Written all or none;
 * rejects when the device has no room left.
 */
export async function setBulk(values: Record<string, unknown>): Promise<void> {
  await recordsReady
  await writeRecords(Object.entries(values).map(([key, value]) => [key, JSON.stringify(value)]))
}

/** Settles when the values of `setMany` can be read: of very many that takes a moment after the start. */
export const bulkReady: Promise<void> = recordsReady

/** Names of values that were stored by `setMany`. */
export async function bulkKeys(prefix: string): Promise<string[]> {
  await recordsReady
  return recordKeys(prefix)
}

export function removeStorage(key: string): void {
  localStorage.removeItem(PREFIX + key)
  if (readRecord(key) !== undefined) forget([key])
}

export function clearStorage(): void {
  for (const key of Object.keys(localStorage)) if (key.startsWith(PREFIX)) localStorage.removeItem(key)
  forget(recordKeys(''))
}

const forget = (keys: string[]) =>
  void writeRecords(keys.map((key) => [key, null])).catch((error: unknown) => console.warn(error))
