/*
 * Checks the order in which `Threads` picks its tasks, using tiny modules that send each order
 * straight back. `UnderWay` joins requests for the same name, so a later request can make a queued
 * task urgent without drawing it twice.
 */
import { expect, test } from 'vitest'
import { Threads } from './threads'
import { drawAhead, drawFor, UnderWay } from './wish'

const echo = new URL('data:text/javascript,export const answer = async (order) => [order]')

test('what somebody waits for is drawn first, even if it was begun ahead, until they leave', async () => {
  const threads = new Threads(echo, 1)
  const pictures = new UnderWay<void>()
  const drawn: string[] = []
  const draw = (name: string) =>
    pictures.do(name, async () => void drawn.push(String(await threads.run(name))))
  const visitor = { isUrgent: true }

  // The first call takes the only thread at once; the other three queue with a wish that isn't
  // urgent.
  const all = ['running', 'ahead', 'begun ahead', 'left'].map((name) => drawAhead(() => draw(name)))
  all.push(
    drawFor(visitor, () => draw('left')),
    draw('begun ahead'),
    draw('asked for'),
  )
  // Urgency is read anew at each pick, so 'left' falls back behind 'ahead', which was queued
  // before it.
  visitor.isUrgent = false
  await Promise.all(all)
  expect(drawn).toEqual(['running', 'begun ahead', 'asked for', 'ahead', 'left'])
})

const slowEcho = new URL(
  'data:text/javascript,export const answer = (ms) => new Promise((done) => setTimeout(done, ms, [ms]))',
)

test('long work ahead leaves a thread to those who wait, even for what was put off', async () => {
  const threads = new Threads(slowEcho, 2, 1)
  // A busy machine takes longer to start a thread than the work below.
  await Promise.all([threads.run(0), threads.run(0)])
  const pictures = new UnderWay<void>()
  const drawn: unknown[] = []
  const draw = (ms: number) => pictures.do(String(ms), async () => void drawn.push(await threads.run(ms)))
  // 600 fills the single place for work ahead, so 601 and 1 wait. 0 takes the second thread, and
  // the repeated 1 turns urgent and follows it. 601 starts only after 600 ends.
  await Promise.all([drawAhead(() => Promise.all([draw(600), draw(601), draw(1)])), draw(0), draw(1)])
  expect(drawn).toEqual([0, 1, 600, 601])
})
