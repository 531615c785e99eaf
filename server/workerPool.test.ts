/*
 * Checks in which order `WorkerPool` hands out jobs when background and urgent ones compete. The
 * worker modules return their input, and `drawn` records the results as they arrive, so the
 * expected arrays show the order of execution.
 */
import { expect, test } from 'vitest'
import { WorkerPool } from './workerPool'
import { inBackground, withPriority, InFlight } from './priority'

const echo = new URL('data:text/javascript,export const runJob = async (data) => [data]')

test('urgent jobs go first, also if they began as background jobs, until nobody waits for them', async () => {
  // With one worker, jobs can't overlap, so the order of results is the order in which they were
  // picked.
  const pool = new WorkerPool(echo, 1)
  const pictures = new InFlight<void>()
  const drawn: string[] = []
  const draw = (name: string) => pictures.do(name, async () => void drawn.push(String(await pool.run(name))))
  const request = { isUrgent: true }

  const all = ['running', 'background', 'requested later', 'request closed'].map((name) =>
    inBackground(() => draw(name)),
  )
  all.push(
    withPriority(request, () => draw('request closed')),
    draw('requested later'),
    draw('requested'),
  )
  // This runs before the worker can answer, so the queue is next searched when the request no
  // longer counts as urgent.
  request.isUrgent = false
  await Promise.all(all)
  expect(drawn).toEqual(['running', 'requested later', 'requested', 'background', 'request closed'])
})

const slowEcho = new URL(
  'data:text/javascript,export const runJob = (ms) => new Promise((done) => setTimeout(done, ms, [ms]))',
)

test('long background jobs leave one worker free for urgent jobs', async () => {
  // Two workers, but background jobs start only while fewer than one is busy.
  const pool = new WorkerPool(slowEcho, 2, 1)
  // Start both threads first. On a busy machine, this takes longer than the jobs below.
  await Promise.all([pool.run(0), pool.run(0)])
  const pictures = new InFlight<void>()
  const drawn: unknown[] = []
  const draw = (ms: number) => pictures.do(String(ms), async () => void drawn.push(await pool.run(ms)))
  // The job of 600 ms starts first and holds back 601. The other worker takes 0 and then 1, which
  // is expected once although it is requested twice, because both requests share a name. Both
  // finish long before 600.
  await Promise.all([inBackground(() => Promise.all([draw(600), draw(601), draw(1)])), draw(0), draw(1)])
  expect(drawn).toEqual([0, 1, 600, 601])
})
