import fc from 'fast-check'
import { expect, vi } from 'vitest'
import { settle } from './editorHarness'

/** What chance decides while staff walk. */
export interface RandomResponses {
  /** Lets an answer come when it may, or fail: then it is false, and the desk makes of that what a lost one looks like. */
  answer<T>(real: () => Promise<T> | T): Promise<T | false>
  /** "取消" is false. */
  question(): Promise<boolean>
}

interface Harness {
  /** Covers that lie open. */
  covers: readonly unknown[]
  /** Whatever the page asked, drew, told and handed over. */
  recordedCalls(): readonly unknown[]
}

type Act<D> = (harness: D, pick: (from: number) => number) => unknown

interface Walk<D extends Harness> {
  /** Places where a walk begins: an editor with its first look. Chance begins once it has one. */
  starts: Record<string, (chance: RandomResponses) => Promise<D>>
  /**
   * They fall only where no cover lies. `pick(list.length)` chooses what is tapped. A function tells what is on the page
   * at that time, so that more of the taps find something.
   */
  taps: Record<string, Act<D>> | ((harness: D) => Record<string, Act<D>>)
  /** What can be done through a cover, too, such as the back key. */
  keys?: Record<string, Act<D>>
  /** All that staff see of the look: mark, picture, name, list and price. A tap that ends with "取消" leaves it alone. */
  look(harness: D): unknown
  /** Leaves the page for good. */
  leave?(harness: D): void
  /** What must be true whenever all has settled. */
  invariants(harness: D): void
}

/** Long enough for whatever was begun. */
const ALL_MS = 300_000
const WALKS = Number(process.env.WALKS) || 1000
const SEED = Number(process.env.SEED) || 20
// What they take is the machine's matter alone: nothing in them waits for a real clock.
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
 * Walks through an editor by chance, on the fake clock: what is tapped when, how long each answer takes and whether it
 * fails. What goes wrong is cut down to the fewest taps that show it. `WALKS=20000 SEED=7` goes further, and elsewhere.
 */
export async function runFuzzTest<D extends Harness>({ starts, look, leave, invariants, ...acts }: Walk<D>) {
  const keys: Record<string, Act<D>> = { ...acts.keys, ...(leave && { leave }) }
  const steps = fc.array(step, { minLength: 1, maxLength: 9, size: 'max' })
  const arrivals = fc.array(arrival, { minLength: 1, maxLength: 12 })

  const start = fc.constantFrom(...Object.keys(starts))

  async function walk(trail: string[], steps: Step[], arrivals: Arrival[]) {
    vi.useFakeTimers()
    let isUnderWay = false
    let answers = 0
    let cancelled = 0
    async function comes() {
      if (!isUnderWay) return true
      const { afterMs, comes } = arrivals[answers++ % arrivals.length]!
      if (afterMs) await new Promise((resolve) => setTimeout(resolve, afterMs))
      return comes
    }
    const harness = await starts[trail[0]!]!({
      answer: async (real) => (await comes()) && real(),
      async question() {
        const isConfirmed = await comes()
        if (!isConfirmed) cancelled++
        return isConfirmed
      },
    })
    isUnderWay = true

    let isSettled = true
    for (const { act: at, picks, pauseMs } of steps) {
      const isCovered = harness.covers.length > 0
      const taps = typeof acts.taps === 'function' ? acts.taps(harness) : acts.taps
      // Staff tap more than they turn back, and wait where a cover lies.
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
      trail.push([act, ...picked, `(${pauseMs} ms)`].join(' '))
      if (act === 'leave') {
        const recordedCalls = harness.recordedCalls()
        await settle(ALL_MS)
        expect([harness.covers, harness.recordedCalls()]).toEqual([[], recordedCalls])
        return
      }
      await settle(pauseMs)
      isSettled = pauseMs === ALL_MS
      if (!isSettled) continue
      if (before && cancelled) expect(JSON.stringify(look(harness))).toBe(before)
      expect(harness.covers).toEqual([])
      invariants(harness)
    }
    await settle(ALL_MS)
    expect(harness.covers).toEqual([])
    invariants(harness)
  }

  /** The shortest walk that went wrong, as staff would tell it. */
  let found = ''
  const broken = vi.spyOn(console, 'error')
  const property = fc.asyncProperty(start, steps, arrivals, async (start, ...chances) => {
    const trail = [start]
    broken.mockClear()
    const play = walk(trail, ...chances).then(() => expect(broken).not.toHaveBeenCalled())
    await play.catch((error: unknown) => {
      found = trail.join(', ')
      throw error
    })
  })
  await fc.assert(property, { numRuns: WALKS, seed: SEED }).catch((cause: unknown) => {
    throw new Error(found, { cause })
  })
}
