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
  const loaded = await loadImages(addresses, onProgress)
  const failed = addresses.filter((_, index) => !loaded[index])
  const results = await Promise.all(
    failed.map((address) => fileExists(address, task.signal, FAILED_FILE_TIMEOUT_MS)),
  )
  return results.every((result) => task.dataOrStop(result) !== undefined)
}
