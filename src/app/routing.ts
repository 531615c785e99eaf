import { onScopeDispose } from 'vue'
import { currentRoute, getStorage, navigateTo, redirectTo } from '@/kit'
import type { PageAnimation, PageQuery } from '@/kit/types'
import type { EndpointName } from '@/net/endpoints'

/**
 * Opens the sign-in, profile or re-submission page when a response requires it. Several responses can require the same
 * page, some of them seconds later. Such a late response must not reload a page in which staff are typing, end a newer
 * session, or close a page with an open look.
 */

export const SIGN_IN = 'pages/session/login'
export const HOME = 'pages/v2/index'
export const PROFILE = 'pages/user/index'
export const RESUBMISSION = 'pages/user/userUpdate'

export const storedSessionKey = () => getStorage<string>('sessionKey') || ''

/** The page and the session that a request was sent from. */
export interface RequestContext {
  sessionKey: string
  route: string
  endpoint?: EndpointName
  /** True if the page can't work without the response. */
  isNeeded?: boolean
}
export const requestContext = (): RequestContext => ({
  sessionKey: storedSessionKey(),
  route: currentRoute(),
})

/** True if staff have signed in again since the request was sent. */
function isOutdated({ sessionKey }: RequestContext) {
  const stored = storedSessionKey()
  return stored !== '' && stored !== sessionKey
}

const looks = new Set<() => boolean>()
/**
 * Registers a page that can contain a look. While `hasLook` returns true, the sign-in page opens over it instead of
 * replacing it, so that the look isn't lost when the session ends.
 */
export function registerLook(hasLook: () => boolean) {
  looks.add(hasLook)
  onScopeDispose(() => looks.delete(hasLook))
}
export const isLookOpen = () => [...looks].some((hasLook) => hasLook())

const replaceFailedHooks = new Set<() => void>()
/** Adds a callback for when `replacePage` couldn't open the new page. An error message has been shown then. */
export function onReplaceFailed(hook: () => void) {
  replaceFailedHooks.add(hook)
  onScopeDispose(() => replaceFailedHooks.delete(hook))
}

/**
 * Replaces the page on top. While a look is open, the sign-in page opens over it instead, unless the page on top sent
 * the request and either can't work without the response or is the sign-in page itself.
 */
async function replaceTopPage(
  route: string,
  { route: sentFrom, isNeeded }: RequestContext,
  animation?: PageAnimation,
) {
  const canReplace = sentFrom === currentRoute() && (isNeeded || sentFrom === route)
  if (route === SIGN_IN && isLookOpen() && !canReplace) void navigateTo(`/${route}`)
  else if (!(await redirectTo(`/${route}`, {}, { animation }))) for (const hook of replaceFailedHooks) hook()
}

/** Replaces the page on top. If the required page is on top already, it stays, or is loaded again with `reloads`. */
export function replacePage(route: string, from: RequestContext, { reloads = false } = {}) {
  if (isOutdated(from) || (currentRoute() === route && !reloads)) return
  void replaceTopPage(route, from)
}

/** Opens a page over the current one, unless it is on top already. */
export function openOnTop(route: string, query: PageQuery, from: RequestContext) {
  if (isOutdated(from) || currentRoute() === route) return
  void navigateTo(`/${route}`, query)
}

const pending = new Map<string, { sessionKey: string; timer: ReturnType<typeof setTimeout> }>()

/** Replaces the page on top after a delay. Several responses that require the same page open it only once. */
export function replacePageLater(
  route: string,
  waitMs: number,
  from: RequestContext,
  animation?: PageAnimation,
) {
  const previous = pending.get(route)
  if (previous?.sessionKey === from.sessionKey) return
  clearTimeout(previous?.timer)
  const timer = setTimeout(() => {
    pending.delete(route)
    if (isOutdated(from) || currentRoute() === route) return
    void replaceTopPage(route, from, animation)
  }, waitMs)
  pending.set(route, { sessionKey: from.sessionKey, timer })
}
