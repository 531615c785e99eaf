import type { Task } from '@/editor/taskRunner'
import { FAILED_FILE_TIMEOUT_MS, fileExists, loadImages } from './pictures'

/**
 * Loads all images of a look. Returns false if one of them got no response; an error message has been shown then.
 * Images that the CDN doesn't have are ignored, and so are damaged ones.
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
 * Loads the images that the CDN has. Returns for each address whether there is an image, or undefined if one of them got no
 * response or is damaged; an error message has been shown then. With `isOpening`, staff haven't tapped a color, but opened a
 * part. A damaged image counts as missing then.
 */
export async function loadExistingLayers(
  task: Task,
  addresses: string[],
  { isOpening = false } = {},
): Promise<boolean[] | undefined> {
  const found = await findFiles(task, addresses)
  if (!found) return undefined
  const existing = addresses.filter((_, index) => found[index])
  const loaded = await loadImages(existing, task)
  if (!isOpening && loaded.includes(false)) return task.stop('图片加载失败')
  const usable = new Set(existing.filter((_, index) => loaded[index]))
  return addresses.map((address) => usable.has(address))
}

/**
 * Returns for each address whether the CDN has the file, or undefined if one of the requests got no response; an error
 * message has been shown then.
 */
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
