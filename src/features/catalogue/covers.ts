import { onUnmounted, reactive } from 'vue'
import { onHide, onNetworkStatusChange, onShow } from '@/kit'
import { cdnAddress } from '@/net/address'
import { getLocalUrl } from '@/o-tools/common'

/** More would wait in the browser instead, run into the time-out of a download there, and hold up the rest. */
const AT_ONCE = 4

/**
 * Pictures of a page's lists, each shown from the file cache as soon as it is there. The records stay untouched:
 * `coverOf` answers undefined until a picture has arrived. What was asked for last comes first, and a covered
 * page leaves the line to the page above it.
 */
export function useCovers(cacheType: number) {
  const local = reactive(new Map<string, string>())
  const underWay = new Set<string>()
  /** They are asked for again when the network returns, and at the next visit of the page. */
  const failed = new Set<string>()
  let waiting: string[] = []
  let paused = false

  function next() {
    while (!paused && waiting.length && underWay.size < AT_ONCE) void fetchCover(waiting.shift()!)
  }

  async function fetchCover(path: string) {
    underWay.add(path)
    const saved = await getLocalUrl(cdnAddress(path), cacheType)
    underWay.delete(path)
    if (saved) local.set(path, saved)
    else failed.add(path)
    next()
  }

  function cacheAll(paths: (string | undefined)[]) {
    const wanted = new Set<string>()
    for (const path of paths) if (path && !local.has(path) && !underWay.has(path)) wanted.add(path)
    waiting = [...wanted, ...waiting.filter((path) => !wanted.has(path))]
    next()
  }

  const pause = () => (paused = true)
  onHide(pause)
  onUnmounted(pause)
  function askAgain() {
    const again = [...failed]
    failed.clear()
    cacheAll(again)
  }
  onShow(() => {
    paused = false
    askAgain()
  })
  onUnmounted(onNetworkStatusChange((connected) => void (connected && askAgain())))

  return {
    coverOf: (path: string | undefined) => (path ? local.get(path) : undefined),
    cacheAll,
  }
}
