import { resourceVersion } from './device'
import { setPackageKey } from './packages'
import { startPages } from './pages'
import type { RegisteredPage } from './stack'
import type { PageQuery } from './types'
import { keepOffline, tellWorker, workerReady } from './worker/register'

/** Long enough for the first pages to have the line to themselves. */
const KEEP_OFFLINE_AFTER_MS = 15_000

/**
 * A developer or a test can start on another page than the first: `kit.start` in the tab's session storage
 * holds its path and query, such as `{"path":"/pages/v2/foot","query":{"id":3}}`.
 */
function startOfTab(): { path: string; query?: PageQuery } | undefined {
  try {
    return JSON.parse(sessionStorage.getItem('kit.start') ?? 'null') ?? undefined
  } catch {
    return undefined
  }
}

export async function startKit(o: { pages: RegisteredPage[]; packageKey: string }): Promise<void> {
  setPackageKey(o.packageKey)
  const start = startOfTab()
  const opened = await startPages(o.pages, start?.path ?? o.pages[0]!.path, start?.query)
  if (!opened || !(await workerReady())) return
  void tellWorker({ ask: 'started', version: resourceVersion() })
  // Browsers clear what an app has stored when the device is full or the app wasn't opened for a while.
  void navigator.storage?.persist?.()
  setTimeout(() => void keepOffline(), KEEP_OFFLINE_AFTER_MS)
}
