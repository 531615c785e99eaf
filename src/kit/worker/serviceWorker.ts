/**
 * The service worker. It serves saved files, the cached app if there is no network, and the files of an installed update
 * package in place of the server's files.
 */
import {
  deletePackageFiles,
  forgetOutdated,
  forgetPackage,
  installedPackage,
  markFailed,
  markInstalled,
  markOutdated,
} from './installed'
import { packageFiles, SAVED_FILES, SAVED_PATH, type InstalledPackage, type WorkerMessage } from './names'
import {
  isBuilt,
  isReleased,
  isScript,
  cacheFirstStart,
  cacheRelease,
  releasedFile,
  SETTINGS,
} from './release'

interface ExtendableEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}
interface Worker {
  addEventListener(type: 'install' | 'activate', hook: (event: ExtendableEvent) => void): void
  addEventListener(type: 'message', hook: (event: ExtendableEvent & { data: WorkerMessage }) => void): void
  addEventListener(
    type: 'fetch',
    hook: (
      event: ExtendableEvent & { request: Request; respondWith(answer: Promise<Response>): void },
    ) => void,
  ): void
  skipWaiting(): Promise<void>
  clients: { claim(): Promise<void> }
}
const worker = self as unknown as Worker

worker.addEventListener('install', () => void worker.skipWaiting())

// This event occurs once for each new build on the server. An update package doesn't cause it.
worker.addEventListener('activate', (event) =>
  event.waitUntil(markOutdated().then(() => worker.clients.claim())),
)

worker.addEventListener('message', (event) => {
  const { data } = event
  if (data.ask === 'serve this page') event.waitUntil(worker.clients.claim())
  else if (data.ask === 'started') event.waitUntil(proveInstalled(data.version).then(cacheFirstStart))
  else event.waitUntil(keepOffline())
})

worker.addEventListener('fetch', (event) => {
  const { request } = event
  const url = new URL(request.url)
  if (request.method !== 'GET' || url.origin !== location.origin) return
  const path = url.pathname === '/' ? '/index.html' : url.pathname
  if (path.startsWith(SAVED_PATH)) event.respondWith(savedFile(path))
  else if (isBuilt) event.respondWith(appFile(request, path))
})

async function savedFile(path: string): Promise<Response> {
  return (await (await caches.open(SAVED_FILES)).match(path)) ?? new Response(null, { status: 404 })
}

let installed: Promise<InstalledPackage | undefined> | undefined

async function appFile(request: Request, path: string): Promise<Response> {
  // If the state can't be stored, for example because the device is full, start from the server's files.
  if (path === '/index.html') installed = startInstalled().catch(() => undefined)
  // Serve cached scripts first, because an open app continues with its own version when a new one has arrived.
  const kept = isScript(path) && (await caches.match(path))
  if (kept) return kept
  const current = path === SETTINGS ? undefined : await (installed ??= installedPackage())
  if (current) {
    const file = await (await caches.open(packageFiles(current.version))).match(path)
    if (file) return file
  }
  return isReleased(path) ? releasedFile(path) : fetch(request)
}

/** Returns the package to start from. It is discarded if its files are missing or if two starts have failed. */
async function startInstalled(): Promise<InstalledPackage | undefined> {
  const current = await installedPackage()
  if (!current) {
    await deletePackageFiles()
    return undefined
  }
  if (!(await (await caches.open(packageFiles(current.version))).match('/index.html'))) {
    await forgetPackage()
    return undefined
  }
  if (current.proven) return current
  if (current.tries >= 2) {
    await markFailed(current.version)
    return undefined
  }
  await markInstalled({ ...current, tries: current.tries + 1 })
  return current
}

async function proveInstalled(version: string): Promise<void> {
  const current = await installedPackage()
  if (current?.version !== version || current.proven) return
  await markInstalled({ ...current, proven: true })
  await deletePackageFiles(version)
}

async function keepOffline(): Promise<void> {
  if (await cacheRelease()) await forgetOutdated()
}
