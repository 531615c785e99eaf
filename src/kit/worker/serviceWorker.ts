/**
 * Serves the files that the app has saved, the app itself when there is no network, and an installed update
 * package in place of the server's files.
 */
import { dropFiles, forgetPackage, installedPackage, markFailed, markInstalled } from './installed'
import { packageFiles, SAVED_FILES, SAVED_PATH, type InstalledPackage, type WorkerMessage } from './names'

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

/** Written in by the build: every file of the app; none while developing. */
declare const RELEASE: { id: string; files: string[] }

const RELEASE_FILES = 'release'
const RELEASE_ID = '/release-id'
const SETTINGS = '/settings.js'
const NETWORK_WAIT_MS = 3000

const released = new Set([...RELEASE.files, SETTINGS])
/** Files whose names change with their content, so that any store that has one will do. */
const isFixed = (path: string) => path.startsWith('/assets/')

worker.addEventListener('install', () => void worker.skipWaiting())

// A worker activates once for each build that the server offers. That build replaces an installed package,
// or a package could keep every later build from being seen.
worker.addEventListener('activate', (event) =>
  event.waitUntil(forgetPackage().then(() => worker.clients.claim())),
)

worker.addEventListener('message', (event) => {
  const { data } = event
  if (data.ask === 'serve this page') event.waitUntil(worker.clients.claim())
  else if (data.ask === 'started') event.waitUntil(proveInstalled(data.version))
  else event.waitUntil(keepRelease())
})

worker.addEventListener('fetch', (event) => {
  const { request } = event
  const url = new URL(request.url)
  if (request.method !== 'GET' || url.origin !== location.origin) return
  const path = url.pathname === '/' ? '/index.html' : url.pathname
  if (path.startsWith(SAVED_PATH)) event.respondWith(savedFile(path))
  else if (RELEASE.files.length) event.respondWith(appFile(request, path))
})

async function savedFile(path: string): Promise<Response> {
  return (await (await caches.open(SAVED_FILES)).match(path)) ?? new Response(null, { status: 404 })
}

let installed: Promise<InstalledPackage | undefined> | undefined

async function appFile(request: Request, path: string): Promise<Response> {
  // Where nothing can be noted down, as on a full device, the app starts from the server's files.
  if (path === '/index.html') installed = startInstalled().catch(() => undefined)
  // An app that was open when the server or a package brought a new version goes on with its own scripts.
  const kept = isFixed(path) && (await caches.match(path))
  if (kept) return kept
  const current = path === SETTINGS ? undefined : await (installed ??= installedPackage())
  if (current) {
    const file = await (await caches.open(packageFiles(current.version))).match(path)
    if (file) return file
  }
  return released.has(path) ? releasedFile(request, path) : fetch(request)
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

async function releasedFile(request: Request, path: string): Promise<Response> {
  const files = await caches.open(RELEASE_FILES)
  const kept = await files.match(path)
  const fresh = fetch(request).then(async (answer) => {
    if (!answer.ok) return kept ?? answer
    await files.put(path, answer.clone()).catch(() => {})
    return answer
  })
  if (!kept) return fresh
  const late = new Promise<Response>((resolve) => setTimeout(resolve, NETWORK_WAIT_MS, kept))
  return Promise.race([fresh.catch(() => kept), late])
}

/**
 * Fetches what the app hasn't asked for yet, so that pages open offline that were never visited. Files of earlier
 * releases go at the start after that: until then the app that is open may be running from them.
 */
async function keepRelease(): Promise<void> {
  const files = await caches.open(RELEASE_FILES)
  if ((await (await files.match(RELEASE_ID))?.text()) === RELEASE.id) return dropEarlier(files)
  let isComplete = true
  for (const path of released) {
    if (isFixed(path) && (await files.match(path))) continue
    const answer = await fetch(path)
    if (answer.ok) await files.put(path, answer)
    else isComplete = false
  }
  if (isComplete) await files.put(RELEASE_ID, new Response(RELEASE.id))
}

async function dropEarlier(files: Cache): Promise<void> {
  for (const { url } of await files.keys()) {
    const { pathname } = new URL(url)
    if (!released.has(pathname) && pathname !== RELEASE_ID) await files.delete(url)
  }
}
