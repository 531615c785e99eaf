/**
 * Caches the app's own files, so that it starts without a network. The cache switches to a new release in a single step when
 * all its files have been downloaded. If the download is interrupted, the previous release still starts.
 */

/** Inserted by the build: an id and the list of all files. The list is empty during development. */
declare const RELEASE: { id: string; files: string[] }
// Use RELEASE only here, because the build inserts the whole list at each place where the name is used.
const release = RELEASE

/** Name of the cache with the scripts of all releases, whose names contain a hash of their content, and files that belong to no release. */
const SHARED_CACHE = 'release'
const sharedCache = () => caches.open(SHARED_CACHE)
export const SETTINGS = '/settings.js'
/** Key of the id of the release that is cached completely. */
const CACHED_ID = '/release-id'
/** Name of the cache with the other files of a release, such as pages and pictures. */
const releaseCache = (id: string) => `release-${id}`

const START = '/index.html'
const SERVER_WAIT_MS = 3000

export const isBuilt = release.files.length > 0
const released = new Set([...release.files, SETTINGS])
export const isReleased = (path: string) => released.has(path)
export const isScript = (path: string) => path.startsWith('/assets/')
const isShared = (path: string) => isScript(path) || path === SETTINGS

const cachedReleaseId = async () => (await (await sharedCache()).match(CACHED_ID))?.text()

async function cachedFile(path: string): Promise<Response | undefined> {
  const id = !isShared(path) && (await cachedReleaseId())
  const own = id && (await caches.match(path, { cacheName: releaseCache(id) }))
  return own || (await sharedCache()).match(path)
}

/**
 * Downloads a file. Except for scripts, the HTTP cache is revalidated, because it may contain pages of an earlier release.
 * The response is copied, because browsers refuse to show a cached page that was redirected.
 */
async function download(path: string): Promise<Response> {
  const { body, status, headers } = await fetch(path, { cache: isScript(path) ? 'default' : 'no-cache' })
  return new Response(body, { status, headers })
}

/** Returns true if the response has the expected type, because some servers return a page instead of a missing script. */
function hasExpectedType(path: string, { ok, headers }: Response): boolean {
  const isPage = headers.get('content-type')?.includes('text/html')
  return ok && (isPage === undefined || isPage === path.endsWith('.html'))
}

async function scriptsOf(page: Response): Promise<string[]> {
  return [...new Set((await page.clone().text()).match(/\/assets\/[\w.-]+/g))]
}

/** Returns the server's current file, or the cached one if the server doesn't respond in time. */
export async function releasedFile(path: string): Promise<Response> {
  const cached = await cachedFile(path)
  const asked = download(path).then(async (answer) => {
    const isUsable =
      hasExpectedType(path, answer) &&
      (path === START ? await cacheStartPage(answer) : await cacheShared(path, answer))
    return isUsable ? answer : (cached ?? answer)
  })
  if (!cached) return asked
  const late = new Promise<Response>((resolve) => setTimeout(resolve, SERVER_WAIT_MS, cached))
  return Promise.race([asked.catch(() => cached), late])
}

/** Caches a response. If the storage is full, the response is used without being cached. */
async function cacheShared(path: string, answer: Response): Promise<true> {
  if (isShared(path)) await (await sharedCache()).put(path, answer.clone()).catch(() => {})
  return true
}

/** Downloads the scripts of a new start page. Returns false if one is missing, because the new release can't start then. */
async function cacheStartPage(page: Response): Promise<boolean> {
  const scripts = await scriptsOf(page)
  const keep = async (path: string) => {
    if (await caches.match(path)) return true
    const script = await download(path)
    return hasExpectedType(path, script) && cacheShared(path, script)
  }
  const isWhole = (await Promise.all(scripts.map(keep))).every(Boolean)
  // Cache the start page already, if no release has been cached completely yet.
  if (isWhole && scripts.length && !(await cachedReleaseId()))
    await (await sharedCache()).put(START, page.clone()).catch(() => {})
  return isWhole
}

/** Caches the start page and settings of the first visit, which were loaded before the worker was installed. */
export async function cacheFirstStart(): Promise<void> {
  if (isBuilt && !(await cachedFile(START))) await Promise.all([START, SETTINGS].map(releasedFile))
}

/**
 * Downloads all files of the release that aren't cached yet, so that every page opens offline. Returns true if the release is
 * complete. Files of earlier releases are deleted only at the next call, because the running app may still need them.
 */
export async function cacheRelease(): Promise<boolean> {
  const [shared, own] = [await sharedCache(), await caches.open(releaseCache(release.id))]
  if ((await cachedReleaseId()) === release.id && (await own.match(START))) {
    await deleteEarlierReleases(shared)
    return true
  }
  let isComplete = true
  for (const path of released) {
    const place = isShared(path) ? shared : own
    if (await place.match(path)) continue
    const answer = await download(path)
    if (hasExpectedType(path, answer) && (await isOfRelease(path, answer))) await place.put(path, answer)
    else isComplete = false
  }
  if (isComplete) await shared.put(CACHED_ID, new Response(release.id))
  return isComplete
}

/** Returns true if a page belongs to this release. The server may have a newer one meanwhile, whose pages use other scripts. */
async function isOfRelease(path: string, answer: Response): Promise<boolean> {
  if (!path.endsWith('.html')) return true
  const scripts = await scriptsOf(answer)
  return scripts.length > 0 && scripts.every(isReleased)
}

async function deleteEarlierReleases(shared: Cache): Promise<void> {
  for (const name of await caches.keys())
    if (name.startsWith(releaseCache('')) && name !== releaseCache(release.id)) await caches.delete(name)
  for (const { url } of await shared.keys()) {
    const { pathname } = new URL(url)
    if (pathname !== CACHED_ID && !(isShared(pathname) && isReleased(pathname))) await shared.delete(url)
  }
}
