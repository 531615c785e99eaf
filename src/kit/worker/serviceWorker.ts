/**
 * Serves the files that the app has saved, the app itself when there is no network, and an installed update
 * package in place of the server's files.
 */
import {
  dropFiles,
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

interface Lasting extends Event {
  waitUntil(work: Promise<unknown>): void
}
interface Worker {
  addEventListener(type: 'install' | 'activate', hook: (event: Lasting) => void): void
  addEventListener(type: 'message', hook: (event: Lasting & { data: WorkerMessage }) => void): void
  addEventListener(
    type: 'fetch',
    hook: (event: Lasting & { request: Request; respondWith(answer: Promise<Response>): void }) => void,
  ): void
  skipWaiting(): Promise<void>
  clients: { claim(): Promise<void> }
}
const worker = self as unknown as Worker

worker.addEventListener('install', () => void worker.skipWaiting())

// A worker activates once for each build that the server offers.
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
  // Where nothing can be noted down, as on a full device, the app starts from the server's files.
  if (path === '/index.html') installed = startInstalled().catch(() => undefined)
  // An app that was open when the server or a package brought a new version goes on with its own scripts.
  const kept = isScript(path) && (await caches.match(path))
  if (kept) return kept
  const current = path === SETTINGS ? undefined : await (installed ??= installedPackage())
  if (current) {
    const file = await (await caches.open(packageFiles(current.version))).match(path)
    if (file) return file
  }
  return isReleased(path) ? releasedFile(path) : fetch(request)
}

/** A package is given up when its files are gone, or when twice it didn't bring the app up. */
async function startInstalled(): Promise<InstalledPackage | undefined> {
  const current = await installedPackage()
  if (!current) {
    await dropFiles()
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
  await dropFiles(version)
}

async function keepOffline(): Promise<void> {
  if (await cacheRelease()) await forgetOutdated()
}
