/*
 * Runs the batch cutter against a small menu tree in which each scheme's letter is also its
 * panorama's address. The fake cut puts that letter into the archive and the fake upload reads it
 * back, so `uploaded` lists in order what went through. `open` plays the page: it holds the
 * selection that the batch reads and moves, and calls cutHandler after a selection as a page
 * would.
 */
import { expect, test } from 'vitest'
import { type CutPosition, useBatchCutting } from './batchCutting'

/** Series, plans and the panoramas of their schemes. */
const TREE = [
  [['a', 'b'], ['c']],
  [['d'], [], ['e']],
]
type Answer = 'cut' | 'no cut' | 'no answer'

function open(
  at: CutPosition | undefined,
  answers: Record<string, Answer> = {},
  withoutPanorama = '',
  skipsEmpty = false,
) {
  let selected = at ?? []
  const uploaded: string[] = []
  const toasts: string[] = []
  const batch = useBatchCutting({
    ui: { showLoading: () => () => {}, toast: (text) => void toasts.push(text) },
    cut: ({ color_id: url }) =>
      url === withoutPanorama
        ? undefined
        : Promise.resolve(answers[url] === 'no cut' ? { ok: false } : { ok: true, archive: new Blob([url]) }),
    async upload(archive, query) {
      const url = await archive.text()
      // Returns before the letter is recorded, so `uploaded` holds successful uploads only.
      if (answers[url] === 'no answer') return undefined
      expect(JSON.stringify(query)).toMatch(/^{"product_id":1,"color_id":"\w","title":"\d{13}\.zip"}$/)
      uploaded.push(url)
      return `${url}已上传`
    },
    marked() {
      const [series, plan, scheme] = selected as [number, number, number]
      const url = TREE[series]?.[plan]?.[scheme]
      return url ? { product_id: 1, color_id: url } : undefined
    },
    position: () => selected,
    // The lengths depend on the selection. At [0, 0, 1] they are [2, 2, 2], so the next position
    // is [0, 1, 0]; there they are [2, 2, 1], which leads on to [1, 0, 0].
    counts: () => [TREE.length, TREE[selected[0]!]!.length, TREE[selected[0]!]![selected[1]!]!.length],
    mark(next) {
      const hasSchemes = TREE[next[0]!]![next[1]!]!.length > 0
      // An empty plan is either refused, which ends the batch, or selected without a panorama,
      // which makes the batch look further.
      if (hasSchemes || skipsEmpty) selected = next
      // During a batch this returns a function, but calling it does nothing because a cut is
      // already running. Without that guard, schemes would be cut twice.
      batch.cutHandler()?.()
      return Promise.resolve(hasSchemes || skipsEmpty)
    },
  })
  /** Selects a scheme. Returns true if it is cut instead of shown. */
  const mark = (next: CutPosition) => {
    selected = next
    const cut = batch.cutHandler()
    cut?.()
    return !!cut
  }
  return { batch, uploaded, toasts, mark }
}
const first = [0, 0, 0]

test('after a single scheme was cut, the next selected scheme is shown', async () => {
  const { batch, uploaded, toasts, mark } = open(first)
  await batch.start()
  expect([uploaded, toasts]).toEqual([['a'], ['a已上传']])
  expect(mark([0, 0, 1])).toBe(false)
})

// A missing panorama only skips its scheme, while a failed cut or upload ends the batch. By
// default it ends after d, since the next plan, [1, 1], is empty.
test.each<[string, CutPosition, Record<string, Answer>, string, string[]]>([
  ['all following schemes, until a plan has none', first, {}, '', ['a', 'b', 'c', 'd']],
  ['the schemes after one without a panorama', first, {}, 'b', ['a', 'c', 'd']],
  ['no scheme before the selected one', [1, 2, 0], {}, '', ['e']],
  ['nothing after a panorama that can’t be cut', first, { b: 'no cut' }, '', ['a']],
  ['nothing after an upload without a response', first, { c: 'no answer' }, '', ['a', 'b']],
])('a batch cuts %s', async (_, from, answers, withoutPanorama, expected) => {
  const { batch, uploaded } = open(from, answers, withoutPanorama)
  await batch.startAll()
  expect(uploaded).toEqual(expected)
  expect(batch.isCutting.value).toBe(false)
})

test('a batch that skips empty plans ends after the last scheme, or after the current one if it is paused', async () => {
  const whole = open(first, {}, '', true)
  await whole.batch.startAll()
  expect([whole.uploaded, whole.batch.isDone.value]).toEqual([['a', 'b', 'c', 'd', 'e'], true])

  const paused = open(first, {}, '', true)
  const end = paused.batch.startAll()
  // The first cut is still pending here, so a is uploaded but no further entry is selected, and
  // isDone stays false.
  paused.batch.pause()
  await end
  expect([paused.uploaded, paused.batch.isDone.value]).toEqual([['a'], false])
})

test('after a batch, a selected scheme is cut instead of shown', async () => {
  const { batch, uploaded, mark } = open([1, 2, 0])
  await batch.startAll()
  expect(mark([1, 0, 0])).toBe(true)
  // Polls because the handler doesn't return the promise of its cut. The batch mode is still on,
  // but after d comes the empty plan, so nothing more follows.
  await expect.poll(() => uploaded).toEqual(['e', 'd'])
})

test('without a selected scheme, no batch starts', async () => {
  const { batch, toasts, mark } = open(undefined)
  await batch.startAll()
  expect(toasts).toEqual(['请选择方案'])
  // startAll must not switch to batch mode without a selection, or this first scheme would be cut
  // instead of shown.
  expect(mark(first)).toBe(false)
})
