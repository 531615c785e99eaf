import { onScopeDispose } from 'vue'
import { currentRoute, getStorage, navigateTo, redirectTo } from '@/kit'
import type { PageAnimation, PageQuery } from '@/kit/types'

/**
 * Answers of the server open pages by themselves: sign-in, profile, re-submission. Several of them can ask for
 * the same page, some seconds late. None of that may take away what somebody types there, end a newer session, or cost
 * a look that is being dressed.
 */

export const SIGN_IN = 'pages/session/login'
export const HOME = 'pages/v2/index'
export const PROFILE = 'pages/user/index'
export const RESUBMISSION = 'pages/user/userUpdate'

export const storedSessionKey = () => getStorage<string>('sessionKey') || ''

/** From where, and with which session, a request was sent. */
export interface RequestContext {
  sessionKey: string
  route: string
  /** Its page is nothing without the answer. */
  isNeeded?: boolean
}
export const requestContext = (): RequestContext => ({
  sessionKey: storedSessionKey(),
  route: currentRoute(),
})

function isOutdated({ sessionKey }: RequestContext) {
  const stored = storedSessionKey()
  return stored !== '' && stored !== sessionKey
}

const looks = new Set<() => boolean>()
/** Whatever is dressed on the page here outlasts its session: staff sign in over it and go on. */
export function registerLook(hasLook: () => boolean) {
  looks.add(hasLook)
  onScopeDispose(() => looks.delete(hasLook))
}
export const isLookOpen = () => [...looks].some((hasLook) => hasLook())

const replaceFailedHooks = new Set<() => void>()
/** Runs when the page that was to replace the one on top couldn't be opened. Staff have been told. */
export function onReplaceFailed(hook: () => void) {
  replaceFailedHooks.add(hook)
  onScopeDispose(() => replaceFailedHooks.delete(hook))
}

/** Nothing but a page that can't go on, or a refused sign-in, makes way for the sign-in page while a look is open. */
async function takeTop(route: string, { route: asker, isNeeded }: RequestContext, animation?: PageAnimation) {
  const makesWay = asker === currentRoute() && (isNeeded || asker === route)
  if (route === SIGN_IN && isLookOpen() && !makesWay) void navigateTo(`/${route}`)
  else if (!(await redirectTo(`/${route}`, {}, { animation }))) for (const hook of replaceFailedHooks) hook()
}

/** Replaces the page on top at once. A page that asks for itself, as a refused sign-in does, starts afresh. */
export function replacePage(route: string, from: RequestContext) {
  if (isOutdated(from) || (currentRoute() === route && from.route !== route)) return
  void takeTop(route, from)
}

export function openOver(route: string, query: PageQuery, from: RequestContext) {
  if (isOutdated(from) || currentRoute() === route) return
  void navigateTo(`/${route}`, query)
}

const pending = new Map<string, { sessionKey: string; timer: ReturnType<typeof setTimeout> }>()

/** Replaces the page on top after a while: once, however many answers ask for it. */
export function replacePageLater(
  route: string,
  waitMs: number,
  from: RequestContext,
  animation?: PageAnimation,
) {
  const earlier = pending.get(route)
  if (earlier?.sessionKey === from.sessionKey) return
  clearTimeout(earlier?.timer)
  const timer = setTimeout(() => {
    pending.delete(route)
    if (isOutdated(from) || currentRoute() === route) return
    void takeTop(route, from, animation)
  }, waitMs)
  pending.set(route, { sessionKey: from.sessionKey, timer })
}
