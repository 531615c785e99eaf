import fc from 'fast-check'
import { expect, vi } from 'vitest'
import { settle } from './editorHarness'

/** Random decisions during a fuzz test. */
export interface RandomResponses {
  /** Delays a response, or returns false in place of it, which the harness turns into a failed request. */
  answer<T>(real: () => Promise<T> | T): Promise<T | false>
  /** Answers a dialog: true for "确定", false for "取消". */
  question(): Promise<boolean>
}

interface Harness {
  /** Open loading overlays and dialogs. */
  loadings: readonly unknown[]
  /** All requests, engine calls, messages and opened pages so far. */
  recordedCalls(): readonly unknown[]
}

type Act<D> = (harness: D, pick: (from: number) => number) => unknown

interface FuzzTest<D extends Harness> {
  /** Functions that open an editor with its first look. Random failures begin when that is shown. */
  starts: Record<string, (chance: RandomResponses) => Promise<D>>
  /**
   * Possible taps. They are done only while no overlay is open. `pick(list.length)` returns a random index. Pass a function to
   * offer only what is on the page at that moment.
   */
  taps: Record<string, Act<D>> | ((harness: D) => Record<string, Act<D>>)
  /** Actions that are also possible while an overlay is open, such as the back key. */
  keys?: Record<string, Act<D>>
  /** Everything that staff see of the look: selection, picture, name, list and price. It must not change after "取消". */
  look(harness: D): unknown
  /** Closes the page. */
  leave?(harness: D): void
  /** Checks what must be true whenever nothing is running. */
  invariants(harness: D): void
}

/** After this time everything that was started has ended. */
const ALL_MS = 300_000
const WALKS = Number(process.env.WALKS) || 1000
const SEED = Number(process.env.SEED) || 20
// These tests use fake timers, so their duration only depends on the speed of the machine.
vi.setConfig({ testTimeout: 600_000 })

const arrival = fc.record({
  afterMs: fc.constantFrom(0, 0, 40, 200, 350, 900, 9000),
  comes: fc.constantFrom(true, true, true, true, true, false),
})
const step = fc.record({
  act: fc.nat(999),
  picks: fc.tuple(fc.nat(99), fc.nat(99), fc.nat(99)),
  pauseMs: fc.constantFrom(0, 60, 310, 1000, 5000, ALL_MS, ALL_MS, ALL_MS),
})
type Valued<Arbitrary> = Arbitrary extends fc.Arbitrary<infer Value> ? Value : never
type Arrival = Valued<typeof arrival>
type Step = Valued<typeof step>

/**
 * Tests an editor with random taps, response times and failures, on fake timers. A failing sequence is reduced to the fewest
 * taps that reproduce it. Set `WALKS=20000 SEED=7` for more runs or other random values.
 */
export async function runFuzzTest<D extends Harness>({
  starts,
  look,
  leave,
  invariants,
  ...acts
}: FuzzTest<D>) {
  const keys: Record<string, Act<D>> = { ...acts.keys, ...(leave && { leave }) }
  const steps = fc.array(step, { minLength: 1, maxLength: 9, size: 'max' })
  const arrivals = fc.array(arrival, { minLength: 1, maxLength: 12 })

  const start = fc.constantFrom(...Object.keys(starts))

  async function walk(log: string[], steps: Step[], arrivals: Arrival[]) {
    vi.useFakeTimers()
    let isRandom = false
    let answers = 0
    let cancelled = 0
    async function comes() {
      if (!isRandom) return true
      const { afterMs, comes } = arrivals[answers++ % arrivals.length]!
      if (afterMs) await new Promise((resolve) => setTimeout(resolve, afterMs))
      return comes
    }
    const harness = await starts[log[0]!]!({
      answer: async (real) => (await comes()) && real(),
      async question() {
        const isConfirmed = await comes()
        if (!isConfirmed) cancelled++
        return isConfirmed
      },
    })
    isRandom = true

    let isSettled = true
    for (const { act: at, picks, pauseMs } of steps) {
      const isCovered = harness.loadings.length > 0
      const taps = typeof acts.taps === 'function' ? acts.taps(harness) : acts.taps
      // Choose taps more often than keys. While an overlay is open, only wait.
      const now: Record<string, Act<D>> = isCovered ? { wait: () => {} } : taps
      const names = [now, now, now, keys].flatMap(Object.keys)
      const act = names[at % names.length]!
      const before = isSettled && JSON.stringify(look(harness))
      cancelled = 0
      const picked: number[] = []
      const pick = (from: number) => {
        picked.push(from > 0 ? picks[picked.length % picks.length]! % from : -1)
        return picked.at(-1)!
      }
      void { ...now, ...keys }[act]!(harness, pick)
      log.push([act, ...picked, `(${pauseMs} ms)`].join(' '))
      if (act === 'leave') {
        const recordedCalls = harness.recordedCalls()
        await settle(ALL_MS)
        expect([harness.loadings, harness.recordedCalls()]).toEqual([[], recordedCalls])
        return
      }
      await settle(pauseMs)
      isSettled = pauseMs === ALL_MS
      if (!isSettled) continue
      if (before && cancelled) expect(JSON.stringify(look(harness))).toBe(before)
      expect(harness.loadings).toEqual([])
      invariants(harness)
    }
    await settle(ALL_MS)
    expect(harness.loadings).toEqual([])
    invariants(harness)
  }

  /** The taps of the shortest sequence that failed. */
  let found = ''
  const broken = vi.spyOn(console, 'error')
  const property = fc.asyncProperty(start, steps, arrivals, async (start, ...chances) => {
    const log = [start]
    broken.mockClear()
    const play = walk(log, ...chances).then(() => expect(broken).not.toHaveBeenCalled())
    await play.catch((error: unknown) => {
      found = log.join(', ')
      throw error
    })
  })
  await fc.assert(property, { numRuns: WALKS, seed: SEED }).catch((cause: unknown) => {
    throw new Error(found, { cause })
  })
}
