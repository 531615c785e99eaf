import { readRecord, recordKeys, recordsReady, writeRecords } from './records'

/** Separates the app's keys from those of other scripts on the same origin, so that `clearStorage` removes only ours. */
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

/** Throws if the storage is full. */
export function setStorage(key: string, value: unknown): void {
  if (value === undefined) removeStorage(key)
  else localStorage.setItem(PREFIX + key, JSON.stringify(value))
}

/**
 * Stores values of which there may be very many, without the size limit of `setStorage`. They are read with `getStorage`,
 * too. Stores all values or none. Rejects if the device is full.
 */
export async function setBulk(values: Record<string, unknown>): Promise<void> {
  await recordsReady
  await writeRecords(Object.entries(values).map(([key, value]) => [key, JSON.stringify(value)]))
}

/** Resolves when the values stored by `setBulk` can be read, which takes a moment after the start. */
export const bulkReady: Promise<void> = recordsReady

/** Keys of the values stored by `setBulk`. */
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
