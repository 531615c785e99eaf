import { type Component, inject, markRaw, nextTick, onMounted, onUnmounted, shallowRef } from 'vue'
import type { BackHook } from '@/base/backKey'
import { pushHistoryEntries, watchBackKey } from './backKey'
import { quit } from './device'
import { closeOverlaysOfClosedPages, showLoading, showToast } from './overlays'
import { type OpenPage, openPageKey, type RegisteredPage, stack } from './stack'
import type { PageAnimation, PageQuery } from './types'

/** Transition of a closing page. "back": it fades out above the page below. "replaced": it stays visible below the new page. */
export const leaveMode = shallowRef<'back' | 'replaced'>('replaced')

const registered = new Map<string, RegisteredPage>()
let lastId = 0

export function startPages(pages: RegisteredPage[], first: string, query?: PageQuery): Promise<boolean> {
  for (const page of pages) registered.set(page.path, page)
  watchBackKey(pressBack)
  return open(first, query, 'none', (page) => [page])
}

/** Splits a link such as "/pages/v2/foot?id=3" into route and query. Each value is URL-decoded once. */
export function parsePath(path: string): { route: string; query: PageQuery } {
  const [, route = '', text = ''] = /^\/*([^?]*)\??([^]*)$/.exec(path) ?? []
  const query: PageQuery = {}
  for (const pair of text.split('&')) {
    if (!pair) continue
    const [key, ...value] = pair.split('=')
    query[decode(key!)] = decode(value.join('='))
  }
  return { route, query }
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Page scripts load in parallel, but pages open in the order in which they were requested. This is the last one in the queue. */
let queueTail: Promise<unknown> = Promise.resolve()
type PageRequest = Pick<OpenPage, 'settings' | 'query' | 'animation'>
/** Pages whose scripts are still loading, by route. A second tap doesn't open the page twice, and the back key cancels them. */
const opening = new Map<string, { pageRequest: PageRequest; opened: Promise<boolean>; cancel: () => void }>()

async function open(
  path: string,
  given: PageQuery | undefined,
  animation: PageAnimation,
  place: (page: OpenPage) => OpenPage[],
): Promise<boolean> {
  const { route, query: pathQuery } = parsePath(path)
  const query = { ...pathQuery, ...given }
  const settings = registered.get(route)
  if (!settings) {
    // The server's menus may contain pages that this version doesn't have.
    console.warn(`no page is registered as "${route}"`)
    showToast({ title: '页面不存在' })
    return false
  }
  const inFlight = opening.get(route)
  if (inFlight) {
    inFlight.pageRequest.query = query
    return inFlight.opened
  }

  const pageRequest: PageRequest = { settings, query, animation }
  let cancel = () => {}
  const component = Promise.race([settings.load(), new Promise<void>((resolve) => (cancel = resolve))])
  const opened = show(component, pageRequest, place)
  opening.set(route, { pageRequest, opened, cancel })
  return opened.finally(() => opening.delete(route))
}

async function show(
  loading: Promise<Component | void>,
  pageRequest: PageRequest,
  place: (page: OpenPage) => OpenPage[],
): Promise<boolean> {
  const previous = queueTail
  let done = () => {}
  queueTail = new Promise<void>((resolve) => (done = resolve))
  let closeLoading = () => {}
  const slow = setTimeout(() => (closeLoading = showLoading({ mask: true })), 400)
  try {
    const component = await loading
    if (!component) return false
    await previous
    leaveMode.value = 'replaced'
    setStack(
      place({
        ...pageRequest,
        id: ++lastId,
        component: markRaw(component),
        shown: false,
        showHooks: new Set(),
        hideHooks: new Set(),
        backHooks: new Set(),
      }),
    )
    return true
  } catch (error) {
    console.error(error)
    showToast({ title: '页面打开失败，请检查网络' })
    return false
  } finally {
    clearTimeout(slow)
    closeLoading()
    // Wait for the previous pages also after a failure. Otherwise the next page would open before them.
    void previous.then(done)
  }
}

function setStack(next: OpenPage[]): void {
  const before = stack.at(-1)
  const top = next.at(-1)
  stack.splice(0, stack.length, ...next)
  closeOverlaysOfClosedPages()
  pushHistoryEntries(next.length)
  if (before === top) return
  if (before?.shown) {
    before.shown = false
    if (next.includes(before)) run(before.hideHooks)
  }
  // Call the hooks after the DOM update, so that the page is visible by then.
  void nextTick(() => {
    if (!top || stack.at(-1) !== top || top.shown) return
    top.shown = true
    run(top.showHooks)
  })
}

function run(hooks: Set<() => void>): void {
  for (const hook of [...hooks]) {
    try {
      hook()
    } catch (error) {
      console.error(error)
    }
  }
}

export function navigateTo(path: string, query?: PageQuery, options?: { animation?: PageAnimation }) {
  return open(path, query, options?.animation ?? 'fade-in', (page) => [...stack, page])
}

export function redirectTo(path: string, query?: PageQuery, options?: { animation?: PageAnimation }) {
  return open(path, query, options?.animation ?? 'fade-in', (page) => [...stack.slice(0, -1), page])
}

export function reLaunch(path: string, query?: PageQuery) {
  return open(path, query, 'fade-in', (page) => [page])
}

/** Closes `delta` pages, but never the lowest one. Returns false if there was nothing to close. */
export async function navigateBack(delta = 1): Promise<boolean> {
  const previous = queueTail
  const work = previous.then(() => {
    const left = Math.max(1, stack.length - Math.max(1, delta))
    if (left >= stack.length) return false
    leaveMode.value = 'back'
    setStack(stack.slice(0, left))
    return true
  })
  queueTail = work
  return work
}

export const isLowestPage = () => stack.length === 1

export function currentRoute(): string {
  return stack.at(-1)?.settings.path ?? ''
}

/** Hooks of overlays. They receive a back press before the pages do. */
const overlayHooks = new Set<BackHook>()
export function interceptBack(hook: BackHook): () => void {
  overlayHooks.add(hook)
  return () => void overlayHooks.delete(hook)
}

const QUIT_WITHIN_MS = 2000
let quitAskedAt = -QUIT_WITHIN_MS

export function quitOnSecondPress(withinMs = QUIT_WITHIN_MS): void {
  if (performance.now() - quitAskedAt < withinMs) return void quit()
  quitAskedAt = performance.now()
  showToast({ title: '再按一次退出应用', durationMs: withinMs })
  setTimeout(() => pushHistoryEntries(stack.length), withinMs)
}

function pressBack(): void {
  const top = stack.at(-1)
  const consumed =
    [...overlayHooks].reverse().some((hook) => hook() === true) ||
    [...opening.values()].some(({ cancel }) => (cancel(), true)) ||
    [...(top?.backHooks ?? [])].reverse().some((hook) => hook() === true)
  if (consumed) pushHistoryEntries(stack.length)
  else if (stack.length > 1) void navigateBack()
  else if (top?.settings.isQuit) quit()
  else quitOnSecondPress()
}

function requirePage(): OpenPage {
  const page = inject(openPageKey)
  if (!page) throw new Error('only a page, or a component on one, has a query and page events')
  return page
}

export function usePageQuery<T extends PageQuery = PageQuery>(): T {
  return requirePage().query as T
}

function hookInto<T>(hooks: Set<T>, hook: T): void {
  hooks.add(hook)
  onUnmounted(() => hooks.delete(hook))
}

/** Calls the hook when the page appears, and again each time the page above it is closed. */
export function onShow(hook: () => void): void {
  const page = requirePage()
  hookInto(page.showHooks, hook)
  // Call it now if the component is added to a page that is visible already.
  onMounted(() => page.shown && hook())
}

/** Calls the hook when another page covers this one. A closed page is unmounted instead. */
export function onHide(hook: () => void): void {
  hookInto(requirePage().hideHooks, hook)
}

export function onBackPress(hook: BackHook): void {
  hookInto(requirePage().backHooks, hook)
}
