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
  bare = '',
  skipsEmpty = false,
) {
  let place = at ?? []
  const done: string[] = []
  const told: string[] = []
  const batch = useBatchCutting({
    ui: { showLoading: () => () => {}, toast: (text) => void told.push(text) },
    cut: ({ color_id: url }) =>
      url === bare
        ? undefined
        : Promise.resolve(answers[url] === 'no cut' ? { ok: false } : { ok: true, archive: new Blob([url]) }),
    async upload(archive, query) {
      const url = await archive.text()
      if (answers[url] === 'no answer') return undefined
      expect(JSON.stringify(query)).toMatch(/^{"product_id":1,"color_id":"\w","title":"\d{13}\.zip"}$/)
      done.push(url)
      return `${url}已上传`
    },
    marked() {
      const [series, plan, scheme] = place as [number, number, number]
      const url = TREE[series]?.[plan]?.[scheme]
      return url ? { product_id: 1, color_id: url } : undefined
    },
    place: () => place,
    counts: () => [TREE.length, TREE[place[0]!]!.length, TREE[place[0]!]![place[1]!]!.length],
    mark(next) {
      const hasSchemes = TREE[next[0]!]![next[1]!]!.length > 0
      if (hasSchemes || skipsEmpty) place = next
      batch.takes()?.()
      return Promise.resolve(hasSchemes || skipsEmpty)
    },
  })
  /** True when it is cut in place of being shown. */
  const mark = (next: CutPosition) => {
    place = next
    const cut = batch.takes()
    cut?.()
    return !!cut
  }
  return { batch, done, told, mark }
}
const first = [0, 0, 0]

test('one scheme is cut, and the next one is shown again', async () => {
  const { batch, done, told, mark } = open(first)
  await batch.start()
  expect([done, told]).toEqual([['a'], ['a已上传']])
  expect(mark([0, 0, 1])).toBe(false)
})

test.each<[string, CutPosition, Record<string, Answer>, string, string[]]>([
  ['from scheme to plan to series, until a plan has none', first, {}, '', ['a', 'b', 'c', 'd']],
  ['past a scheme without a panorama', first, {}, 'b', ['a', 'c', 'd']],
  ['never back', [1, 2, 0], {}, '', ['e']],
  ['no further than a panorama that can’t be cut', first, { b: 'no cut' }, '', ['a']],
  ['no further than an upload without an answer', first, { c: 'no answer' }, '', ['a', 'b']],
])('a walk goes on %s', async (_, from, answers, bare, expected) => {
  const { batch, done } = open(from, answers, bare)
  await batch.startAll()
  expect(done).toEqual(expected)
  expect(batch.isCutting.value).toBe(false)
})

test('a walk that passes empty plans ends with the last scheme, or where it was told to pause', async () => {
  const whole = open(first, {}, '', true)
  await whole.batch.startAll()
  expect([whole.done, whole.batch.isDone.value]).toEqual([['a', 'b', 'c', 'd', 'e'], true])

  const paused = open(first, {}, '', true)
  const end = paused.batch.startAll()
  paused.batch.pause()
  await end
  expect([paused.done, paused.batch.isDone.value]).toEqual([['a'], false])
})

test('after a walk a marked scheme is cut in place of being shown', async () => {
  const { batch, done, mark } = open([1, 2, 0])
  await batch.startAll()
  expect(mark([1, 0, 0])).toBe(true)
  await expect.poll(() => done).toEqual(['e', 'd'])
})

test('without a scheme nothing is cut, nor begun', async () => {
  const { batch, told, mark } = open(undefined)
  await batch.startAll()
  expect(told).toEqual(['请选择方案'])
  expect(mark(first)).toBe(false)
})
