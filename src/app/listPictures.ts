import { onUnmounted, reactive } from 'vue'
import { PICTURE_RETRY_MS, PICTURE_TRIES } from '@/base/pictureRetry'
import { onHide, onNetworkStatusChange, onShow } from '@/kit'
import { useCdnFiles } from './cdnFiles'

/** Number of parallel downloads. The browser would queue further ones while their timeout is already running. */
const PARALLEL_DOWNLOADS = 4

/**
 * Downloads the pictures of a page's lists into the file cache. `pictureOf` returns undefined until a picture is
 * loaded. The pictures requested last are loaded first. Downloads pause while another page is on top.
 */
export function useListPictures(cacheType: number) {
  const getFile = useCdnFiles(cacheType)
  const local = reactive(new Map<string, string>())
  const inFlight = new Set<string>()
  /**
   * Failed pictures. They are requested again after a delay, when the network returns, and when the page is shown
   * again.
   */
  const failed = new Set<string>()
  const tries = new Map<string, number>()
  let waiting: string[] = []
  let paused = false

  function next() {
    while (!paused && waiting.length && inFlight.size < PARALLEL_DOWNLOADS) void loadPicture(waiting.shift()!)
  }

  async function loadPicture(path: string) {
    inFlight.add(path)
    const previousTries = tries.get(path) ?? 0
    // Only the first failure shows a message. A missing picture shows none: the tile keeps its placeholder.
    const saved = await getFile(path, { isQuiet: previousTries > 0, acceptsMissing: true })
    inFlight.delete(path)
    if (saved) local.set(path, saved)
    else {
      failed.add(path)
      tries.set(path, previousTries + 1)
      if (previousTries + 1 < PICTURE_TRIES)
        setTimeout(() => failed.delete(path) && loadPictures([path]), PICTURE_RETRY_MS)
    }
    next()
  }

  function loadPictures(paths: (string | undefined)[]) {
    const requested = new Set<string>()
    for (const path of paths) if (path && !local.has(path) && !inFlight.has(path)) requested.add(path)
    waiting = [...requested, ...waiting.filter((path) => !requested.has(path))]
    next()
  }

  const pause = () => (paused = true)
  onHide(pause)
  onUnmounted(pause)
  function retryFailed() {
    const paths = [...failed]
    failed.clear()
    tries.clear()
    loadPictures(paths)
  }
  onShow(() => {
    paused = false
    retryFailed()
  })
  onUnmounted(onNetworkStatusChange((connected) => void (connected && retryFailed())))

  return {
    pictureOf: (path: string | undefined) => (path ? local.get(path) : undefined),
    loadPictures,
  }
}
