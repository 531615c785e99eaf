import { type Component, inject, markRaw, nextTick, onMounted, onUnmounted, shallowRef } from 'vue'
import type { BackHook } from '@/base/backKey'
import { pushHistoryEntries, watchBackKey } from './backKey'
import { quit } from './device'
import { endOverlaysOfLeft, showLoading, showToast } from './overlays'
import { type OpenPage, openPageKey, type RegisteredPage, stack } from './stack'
import type { PageAnimation, PageQuery } from './types'

/** A page that is left fades out over the one below it, but stays solid under the one that replaces it. */
export const leaveMode = shallowRef<'back' | 'replaced'>('replaced')

const registered = new Map<string, RegisteredPage>()
let lastId = 0

export function startPages(pages: RegisteredPage[], first: string, query?: PageQuery): Promise<boolean> {
  for (const page of pages) registered.set(page.path, page)
  watchBackKey(pressBack)
  return open(first, query, 'none', (page) => [page])
}

/** "/pages/v2/foot?id=3" as a server link writes it: each value is decoded once. */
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

/** Page scripts load side by side, yet pages open in the order in which they were asked for. */
let queueTail: Promise<unknown> = Promise.resolve()
type Asked = Pick<OpenPage, 'settings' | 'query' | 'animation'>
/** Pages whose scripts still load, by route. A second tap doesn't open a second page; the back key gives them up. */
const opening = new Map<string, { asked: Asked; opened: Promise<boolean>; cancel: () => void }>()

async function open(
  path: string,
  given: PageQuery | undefined,
  animation: PageAnimation,
  place: (page: OpenPage) => OpenPage[],
): Promise<boolean> {
  const { route, query: ownQuery } = parsePath(path)
  const query = { ...ownQuery, ...given }
  const settings = registered.get(route)
  if (!settings) {
    // The server's menus can name pages that this version doesn't have.
    console.warn(`no page is registered as "${route}"`)
    showToast({ title: '页面不存在' })
    return false
  }
  const inFlight = opening.get(route)
  if (inFlight) {
    inFlight.asked.query = query
    return inFlight.opened
  }

  const asked: Asked = { settings, query, animation }
  let cancel = () => {}
  const component = Promise.race([settings.load(), new Promise<void>((resolve) => (cancel = resolve))])
  const opened = show(component, asked, place)
  opening.set(route, { asked, opened, cancel })
  return opened.finally(() => opening.delete(route))
}

async function show(
  loading: Promise<Component | void>,
  asked: Asked,
  place: (page: OpenPage) => OpenPage[],
): Promise<boolean> {
  const earlier = queueTail
  let done = () => {}
  queueTail = new Promise<void>((resolve) => (done = resolve))
  let closeLoading = () => {}
  const slow = setTimeout(() => (closeLoading = showLoading({ mask: true })), 400)
  try {
    const component = await loading
    if (!component) return false
    await earlier
    leaveMode.value = 'replaced'
    setStack(
      place({
        ...asked,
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
    // Also a page that fails keeps its place in the line, or the next one would pass those before it.
    void earlier.then(done)
  }
}

function setStack(next: OpenPage[]): void {
  const before = stack.at(-1)
  const top = next.at(-1)
  stack.splice(0, stack.length, ...next)
  endOverlaysOfLeft()
  pushHistoryEntries(next.length)
  if (before === top) return
  if (before?.shown) {
    before.shown = false
    if (next.includes(before)) run(before.hideHooks)
  }
  // After the update, so that a returning page finds itself visible.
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

/** The lowest page stays, however far back is asked. */
export async function navigateBack(delta = 1): Promise<boolean> {
  const earlier = queueTail
  const work = earlier.then(() => {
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

/** Overlays above the pages get the back key first. */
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

function ownPage(): OpenPage {
  const page = inject(openPageKey)
  if (!page) throw new Error('only a page, or a component on one, has a query and page events')
  return page
}

export function usePageQuery<T extends PageQuery = PageQuery>(): T {
  return ownPage().query as T
}

function hookInto<T>(hooks: Set<T>, hook: T): void {
  hooks.add(hook)
  onUnmounted(() => hooks.delete(hook))
}

/** Runs when the page appears and each time it comes back from under another. */
export function onShow(hook: () => void): void {
  const page = ownPage()
  hookInto(page.showHooks, hook)
  // A component that joins a page already on screen.
  onMounted(() => page.shown && hook())
}

/** Runs when another page covers this one. A page that is closed unmounts instead. */
export function onHide(hook: () => void): void {
  hookInto(ownPage().hideHooks, hook)
}

export function onBackPress(hook: BackHook): void {
  hookInto(ownPage().backHooks, hook)
}
