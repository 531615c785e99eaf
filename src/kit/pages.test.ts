// @vitest-environment happy-dom
import { createApp, defineComponent, h } from 'vue'
import { beforeEach, expect, test } from 'vitest'
import * as all from './index'
import type { Kit, RegisteredPage } from './index'
import { parsePath, startPages } from './pages'

const { currentRoute, navigateBack, navigateTo, onBackPress, onHide, onShow, redirectTo, usePageQuery } = all
const { appOverlays, pageOverlays, showLoading, showModal, showToast } = all
/**
 * Checked by the compiler only: the annotation fails as soon as the index lacks a member of Kit.
 */
const _isComplete: Kit = all

const events: string[] = []
let consumesBack = false
/**
 * Each load of the slow page replaces this, synchronously within navigateTo, so a test can release
 * the load right after navigating.
 */
let letSlowLoad = () => {}

const pageOf = (name: string) =>
  defineComponent({
    setup() {
      const query = usePageQuery()
      onShow(() => events.push(`${name} shown`))
      onHide(() => events.push(`${name} hidden`))
      onBackPress(() => name === 'asks' && consumesBack)
      return () => h('p', JSON.stringify(query))
    },
  })
const page = (path: string): RegisteredPage => ({ path, load: async () => pageOf(path) })

const pages: RegisteredPage[] = [
  page('first'),
  page('second'),
  page('asks'),
  { path: 'slow', load: () => new Promise((resolve) => (letSlowLoad = () => resolve(pageOf('slow')))) },
]

const pressBackKey = async () => {
  // The event is dispatched by hand with a mark one below the current entry; the browser's history
  // itself doesn't move.
  const mark = Number(history.state?.kitMark)
  window.dispatchEvent(new PopStateEvent('popstate', { state: { kitMark: mark - 1 } }))
  await settled()
}
/**
 * A zero timeout runs after the pending promise callbacks, which include the page hooks that
 * setStack defers with nextTick.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

createApp(all.KitRoot).mount(document.body.appendChild(document.createElement('div')))
await startPages(pages, 'first')

beforeEach(async () => {
  // Nine exceeds any stack built here, and the lowest page always stays. Events are cleared only
  // after settling, because the return to the first page records "first shown".
  await navigateBack(9)
  await settled()
  events.length = 0
  consumesBack = false
})

test.each([
  ['/pages/v2/foot?type=360jd&id=3', 'pages/v2/foot', { type: '360jd', id: '3' }],
  ['pages/v2/webView?url=%2Fstatic%2Fx%3Ft%3D%2526', 'pages/v2/webView', { url: '/static/x?t=%26' }],
  ['/a?b=c=d&e&f=100%', 'a', { b: 'c=d', e: '', f: '100%' }],
])('parsePath(%j) returns route and query', (path, route, query) => {
  // Decoding once turns %2526 into %26, not &. Only the first = separates key and value, and the
  // malformed 100% is kept as it stands.
  expect(parsePath(path)).toEqual({ route, query })
})

test('a page receives its query unchanged', async () => {
  // The object never passes through a URL, so & and % need no encoding and the list stays a list,
  // while a from the path is the string "1".
  await navigateTo('/second?a=1', { title: 'A&B=100%', list: [{ id: 1 }] })
  await settled()
  expect(document.querySelector('[data-route=second]')!.textContent).toBe(
    '{"a":"1","title":"A&B=100%","list":[{"id":1}]}',
  )
})

test('a covered page stays mounted, and its onHide and onShow hooks are called', async () => {
  const first = document.querySelector('[data-route=first] p')
  await navigateTo('/second')
  await settled()
  expect(document.querySelector('[data-route=first]')!.hasAttribute('inert')).toBe(true)
  await navigateBack()
  await settled()
  // There is no "second hidden", because hide hooks run only for a page that remains in the stack.
  expect(events).toEqual(['first hidden', 'second shown', 'first shown'])
  expect(document.querySelector('[data-route=first] p')).toBe(first)
})

test('pages open in the order in which they were requested', async () => {
  const slow = navigateTo('/slow')
  const second = redirectTo('/second')
  await settled()
  // The second page has loaded by now but waits for its turn. It then replaces the slow page, not
  // the first, so one step back ends at the first.
  expect(currentRoute()).toBe('first')
  letSlowLoad()
  await Promise.all([slow, second])
  expect(currentRoute()).toBe('second')
  await navigateBack()
  expect(currentRoute()).toBe('first')
})

test('two taps while the page loads open it once, with the query of the second tap', async () => {
  // The second call finds the load in flight, overwrites its query and returns the same promise,
  // hence two true results but one page to close.
  const taps = [navigateTo('/slow', { car: 1 }), navigateTo('/slow', { car: 2 })]
  letSlowLoad()
  expect(await Promise.all(taps)).toEqual([true, true])
  await settled()
  expect(document.querySelector('[data-route=slow]')!.textContent).toBe('{"car":2}')
  await navigateBack()
  expect(currentRoute()).toBe('first')
})

test('the back key closes a page unless the page consumes it', async () => {
  await navigateTo('/asks')
  consumesBack = true
  await pressBackKey()
  expect(currentRoute()).toBe('asks')
  consumesBack = false
  await pressBackKey()
  expect(currentRoute()).toBe('first')
})

test('the back key cancels a page that is still loading', async () => {
  await navigateTo('/second')
  const slow = navigateTo('/slow')
  // Cancelling settles the race without a component, so the late load below has no effect. The
  // press counts as consumed, which keeps the second page open.
  await pressBackKey()
  expect(await slow).toBe(false)
  letSlowLoad()
  await settled()
  expect(currentRoute()).toBe('second')
})

test('an unknown page opens nothing', async () => {
  expect(await navigateTo('/nowhere')).toBe(false)
  expect(currentRoute()).toBe('first')
})

/** Covers, questions and toasts that staff see now. */
async function seen() {
  await settled()
  return [...document.querySelectorAll('.kit-layer, [role=dialog]')]
    .filter((layer) => !layer.matches('[class*=-leave-]'))
    .map((layer) => layer.textContent.replace(/取消|确定/g, '').trim())
}

test('overlays of a page are hidden while it is covered, and close with it', async () => {
  await navigateTo('/second')
  showLoading({ title: 'deleting', mask: true })
  const answer = showModal({ title: 'sure?' })
  showToast({ title: 'hello' })
  expect(await seen()).toEqual(['deleting', 'sure?', 'hello'])

  await navigateTo('/asks')
  expect(await seen()).toEqual([])
  await navigateBack()
  expect(await seen()).toEqual(['deleting', 'sure?', 'hello'])
  await navigateBack()
  expect(await seen()).toEqual([])
  expect(await answer).toBe(false)
})

test('a closed page shows no messages and does not close the overlays of other pages', async () => {
  await navigateTo('/second')
  // The page's id is captured here, so the calls after navigateBack still belong to the closed
  // page.
  const left = pageOverlays()
  await navigateBack()
  const closeLoading = showLoading({ title: 'loading' })
  left.showToast({ title: 'failed' })
  left.showLoading({ title: 'still deleting' })
  left.hideLoading()
  expect(await left.showModal({ title: 'again?' })).toBe(false)
  expect(await seen()).toEqual(['loading'])
  // The first page stays open for all tests, so its loading cover would otherwise show up in later
  // ones.
  closeLoading()
})

test('a toast of the app stays visible when the page closes', async () => {
  await navigateTo('/second')
  appOverlays.showToast({ title: 'signed out' })
  showToast({ title: 'not saved' })
  // Both toasts are kept, but the latest visible one is shown. Closing the page drops its own and
  // uncovers the app's.
  expect(await seen()).toEqual(['not saved'])
  await navigateBack()
  expect(await seen()).toEqual(['signed out'])
})
