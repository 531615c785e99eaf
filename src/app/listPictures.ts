import { onUnmounted, reactive } from 'vue'
import { PICTURE_RETRY_MS, PICTURE_TRIES } from '@/base/pictureRetry'
import { onHide, onNetworkStatusChange, onShow } from '@/kit'
import { useFiles } from './cdnFiles'

/** More would wait in the browser instead, run into the time-out of a download there, and hold up the rest. */
const PARALLEL_DOWNLOADS = 4

/**
 * Pictures of a page's lists, each shown from the file cache as soon as it is there. The records stay untouched:
 * `coverOf` answers undefined until a picture has arrived. What was asked for last comes first, and a covered
 * page leaves the line to the page above it.
 */
export function useListPictures(cacheType: number) {
  const getFile = useFiles(cacheType)
  const local = reactive(new Map<string, string>())
  const inFlight = new Set<string>()
  /** They are asked for again after a while, when the network returns, and at the next visit of the page. */
  const failed = new Set<string>()
  const tries = new Map<string, number>()
  let waiting: string[] = []
  let paused = false

  function next() {
    while (!paused && waiting.length && inFlight.size < PARALLEL_DOWNLOADS) void fetchCover(waiting.shift()!)
  }

  async function fetchCover(path: string) {
    inFlight.add(path)
    const tried = tries.get(path) ?? 0
    // Staff are told once.
    const saved = await getFile(path, { isQuiet: tried > 0 })
    inFlight.delete(path)
    if (saved) local.set(path, saved)
    else {
      failed.add(path)
      tries.set(path, tried + 1)
      if (tried + 1 < PICTURE_TRIES)
        setTimeout(() => failed.delete(path) && cacheAll([path]), PICTURE_RETRY_MS)
    }
    next()
  }

  function cacheAll(paths: (string | undefined)[]) {
    const wanted = new Set<string>()
    for (const path of paths) if (path && !local.has(path) && !inFlight.has(path)) wanted.add(path)
    waiting = [...wanted, ...waiting.filter((path) => !wanted.has(path))]
    next()
  }

  const pause = () => (paused = true)
  onHide(pause)
  onUnmounted(pause)
  function askAgain() {
    const again = [...failed]
    failed.clear()
    tries.clear()
    cacheAll(again)
  }
  onShow(() => {
    paused = false
    askAgain()
  })
  onUnmounted(onNetworkStatusChange((connected) => void (connected && askAgain())))

  return {
    pictureOf: (path: string | undefined) => (path ? local.get(path) : undefined),
    cacheAll,
  }
}
