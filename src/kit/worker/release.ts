/**
 * The app's own files, for starts without the server. What is kept changes from one release to the next in a single
 * step, once all files of the new one are here: whatever was interrupted before, the earlier one starts.
 */

/** Written in by the build: every file of the app; none while developing. */
declare const RELEASE: { id: string; files: string[] }
// The build writes the whole list wherever the name stands.
const release = RELEASE

/** Holds the scripts of all releases, since their names change with their content, and what belongs to none. */
const COMMON = 'release'
const common = () => caches.open(COMMON)
export const SETTINGS = '/settings.js'
/** Names the release that is kept whole. */
const KEPT = '/release-id'
/** Holds the pages, pictures and the like of one release. */
const ownFiles = (id: string) => `release-${id}`

const START = '/index.html'
const SERVER_WAIT_MS = 3000

export const isBuilt = release.files.length > 0
const released = new Set([...release.files, SETTINGS])
export const isReleased = (path: string) => released.has(path)
export const isScript = (path: string) => path.startsWith('/assets/')
const isCommon = (path: string) => isScript(path) || path === SETTINGS

const keptRelease = async () => (await (await common()).match(KEPT))?.text()

async function cachedFile(path: string): Promise<Response | undefined> {
  const id = !isCommon(path) && (await keptRelease())
  const own = id && (await caches.match(path, { cacheName: ownFiles(id) }))
  return own || (await common()).match(path)
}

/**
 * Past the browser's own cache, which may answer with a page of an earlier release for days. Copied, since browsers
 * refuse a kept page to which the server has redirected.
 */
async function ask(path: string): Promise<Response> {
  const { body, status, headers } = await fetch(path, { cache: isScript(path) ? 'default' : 'no-cache' })
  return new Response(body, { status, headers })
}

/** Some servers answer with a page in place of a script that they no longer have. */
function isRight(path: string, { ok, headers }: Response): boolean {
  const isPage = headers.get('content-type')?.includes('text/html')
  return ok && (isPage === undefined || isPage === path.endsWith('.html'))
}

async function scriptsOf(page: Response): Promise<string[]> {
  return [...new Set((await page.clone().text()).match(/\/assets\/[\w.-]+/g))]
}

/** What the server has by now, or what is kept when it doesn't answer in time. */
export async function releasedFile(path: string): Promise<Response> {
  const kept = await cachedFile(path)
  const asked = ask(path).then(async (answer) => {
    const isUsable =
      isRight(path, answer) &&
      (path === START ? await cacheStartPage(answer) : await cacheShared(path, answer))
    return isUsable ? answer : (kept ?? answer)
  })
  if (!kept) return asked
  const late = new Promise<Response>((resolve) => setTimeout(resolve, SERVER_WAIT_MS, kept))
  return Promise.race([asked.catch(() => kept), late])
}

/** Without room for it the answer serves all the same. */
async function cacheShared(path: string, answer: Response): Promise<true> {
  if (isCommon(path)) await (await common()).put(path, answer.clone()).catch(() => {})
  return true
}

/** A new release shows nothing without the scripts that its start page names: false when one of them can't be had. */
async function cacheStartPage(page: Response): Promise<boolean> {
  const scripts = await scriptsOf(page)
  const keep = async (path: string) => {
    if (await caches.match(path)) return true
    const script = await ask(path)
    return isRight(path, script) && cacheShared(path, script)
  }
  const isWhole = (await Promise.all(scripts.map(keep))).every(Boolean)
  // Until a first release is whole, its start page does for a start.
  if (isWhole && scripts.length && !(await keptRelease()))
    await (await common()).put(START, page.clone()).catch(() => {})
  return isWhole
}

/** The very first start came before the worker, which would have nothing to show at the next one without the server. */
export async function cacheFirstStart(): Promise<void> {
  if (isBuilt && !(await cachedFile(START))) await Promise.all([START, SETTINGS].map(releasedFile))
}

/**
 * Fetches what the app hasn't asked for yet, so that pages open offline that were never visited. True when all is here.
 * Files of earlier releases go at the start after that: until then the app that is open may be running from them.
 */
export async function cacheRelease(): Promise<boolean> {
  const [shared, own] = [await common(), await caches.open(ownFiles(release.id))]
  if ((await keptRelease()) === release.id && (await own.match(START))) {
    await dropEarlier(shared)
    return true
  }
  let isComplete = true
  for (const path of released) {
    const place = isCommon(path) ? shared : own
    if (await place.match(path)) continue
    const answer = await ask(path)
    if (isRight(path, answer) && (await isOfRelease(path, answer))) await place.put(path, answer)
    else isComplete = false
  }
  if (isComplete) await shared.put(KEPT, new Response(release.id))
  return isComplete
}

/** The server may have gone on to the next release meanwhile, whose pages name other scripts. */
async function isOfRelease(path: string, answer: Response): Promise<boolean> {
  if (!path.endsWith('.html')) return true
  const scripts = await scriptsOf(answer)
  return scripts.length > 0 && scripts.every(isReleased)
}

async function dropEarlier(shared: Cache): Promise<void> {
  for (const name of await caches.keys())
    if (name.startsWith(ownFiles('')) && name !== ownFiles(release.id)) await caches.delete(name)
  for (const { url } of await shared.keys()) {
    const { pathname } = new URL(url)
    if (pathname !== KEPT && !(isCommon(pathname) && isReleased(pathname))) await shared.delete(url)
  }
}
