import type { Task } from '@/editor/taskRunner'
import { fileExists, loadImages } from '@/features/editor2d/pictures'
import type { PackageLayers } from './layers'

/**
 * Loads all images of a look. Returns false if one of them got no response; an error message has been shown then.
 * Images that the CDN doesn't have are ignored.
 */
export async function loadLayers(
  task: Task,
  layers: PackageLayers,
  onProgress?: (settled: number, all: number) => void,
): Promise<boolean> {
  const addresses = Object.values(layers).flat()
  const loaded = await loadImages(addresses, onProgress)
  const failed = addresses.filter((_, index) => !loaded[index])
  const results = await Promise.all(failed.map((address) => fileExists(address, task.signal)))
  return results.every((result) => task.dataOrStop(result) !== undefined)
}
