import { reactive } from 'vue'
import { getLocalUrl } from '@/o-tools/common'
import { settings } from '@/settings'

/**
 * Pictures of a list, each shown from the file cache as soon as it is there. The records stay untouched:
 * `coverOf` answers undefined until a picture has arrived.
 */
export function useCovers(cacheType: number) {
  const local = reactive(new Map<string, string>())
  const pending = new Set<string>()

  async function cache(path: string) {
    if (local.has(path) || pending.has(path)) return
    pending.add(path)
    const saved = await getLocalUrl(settings.host + path, cacheType)
    pending.delete(path)
    if (saved) local.set(path, saved)
  }

  return {
    coverOf: (path: string | undefined) => (path ? local.get(path) : undefined),
    cacheAll: (paths: (string | undefined)[]) => {
      for (const path of paths) if (path) void cache(path)
    },
  }
}
