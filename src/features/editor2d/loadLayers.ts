import type { Task } from '@/editor/taskRunner'
import { FAILED_FILE_TIMEOUT_MS, fileExists, loadImages } from './pictures'

/**
 * Loads all images of a look. Returns false if one of them got no response; an error message has been shown then.
 * Images that the CDN doesn't have are ignored.
 */
export async function loadLayers(
  task: Task,
  addresses: string[],
  onProgress?: (settled: number, all: number) => void,
): Promise<boolean> {
  const loaded = await loadImages(addresses, { onProgress, signal: task.signal })
  const failed = addresses.filter((_, index) => !loaded[index])
  return !!(await findFiles(task, failed, FAILED_FILE_TIMEOUT_MS))
}

/**
 * Loads the images that the CDN has. Returns for each address whether it was found, or undefined if one of them got no
 * response; an error message has been shown then.
 */
export async function loadExistingLayers(task: Task, addresses: string[]): Promise<boolean[] | undefined> {
  const found = await findFiles(task, addresses)
  if (found)
    await loadImages(
      addresses.filter((_, index) => found[index]),
      task,
    )
  return found
}

/** Returns the same as `loadExistingLayers`, but loads nothing. */
async function findFiles(
  task: Task,
  addresses: string[],
  timeoutMs?: number,
): Promise<boolean[] | undefined> {
  const results = await Promise.all(addresses.map((address) => fileExists(address, task.signal, timeoutMs)))
  const found: boolean[] = []
  for (const result of results) {
    const isFound = task.dataOrStop(result)
    if (isFound === undefined) return undefined
    found.push(isFound)
  }
  return found
}
