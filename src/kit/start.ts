import { resourceVersion } from './device'
import { setPackageKey } from './packages'
import { startPages } from './pages'
import type { RegisteredPage } from './stack'
import type { PageQuery } from './types'
import { keepOffline, sendToWorker, workerReady } from './worker/register'

/** Wait before files for offline use are downloaded, so that they don't delay the first pages. */
const KEEP_OFFLINE_AFTER_MS = 15_000

/**
 * Tests and developers can choose the first page: as JSON under `kit.start` in the tab's session storage, for example
 * `{"path":"/pages/v2/foot","query":{"id":3}}`.
 */
function testStartPage(): { path: string; query?: PageQuery } | undefined {
  try {
    return JSON.parse(sessionStorage.getItem('kit.start') ?? 'null') ?? undefined
  } catch {
    return undefined
  }
}

export async function startKit(o: { pages: RegisteredPage[]; packageKey: string }): Promise<void> {
  setPackageKey(o.packageKey)
  const start = testStartPage()
  const opened = await startPages(o.pages, start?.path ?? o.pages[0]!.path, start?.query)
  if (!opened || !(await workerReady())) return
  void sendToWorker({ ask: 'started', version: resourceVersion() })
  // Ask for persistent storage. Otherwise browsers may delete it when the device is full or the app wasn't used for a while.
  void navigator.storage?.persist?.()
  setTimeout(() => void keepOffline(), KEEP_OFFLINE_AFTER_MS)
}
