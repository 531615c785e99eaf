import fc from 'fast-check'
import { expect, vi } from 'vitest'
import { settle } from './editorDesk'

/** What chance decides while staff walk. */
export interface Chance {
  /** Lets an answer come when it may, or fail: then it is false, and the desk makes of that what a lost one looks like. */
  answer<T>(real: () => Promise<T> | T): Promise<T | false>
  /** "取消" is false. */
  question(): Promise<boolean>
}

interface Desk {
  /** Covers that lie open. */
  covers: readonly unknown[]
  /** Whatever the page asked, drew, told and handed over. */
  traces(): readonly unknown[]
}

type Act<D> = (desk: D, pick: (from: number) => number) => unknown

interface Walk<D extends Desk> {
  /** Places where a walk begins: an editor with its first look. Chance begins once it has one. */
  starts: Record<string, (chance: Chance) => Promise<D>>
  /** They fall only where no cover lies. `pick(list.length)` chooses what is tapped. */
  taps: Record<string, Act<D>>
  /** What can be done through a cover, too, such as the back key. */
  keys?: Record<string, Act<D>>
  /** All that staff see of the look: mark, picture, name, list and price. A tap that ends with "取消" leaves it alone. */
  look(desk: D): unknown
  /** Leaves the page for good. */
  leave?(desk: D): void
  /** What must be true whenever all has settled. */
  truths(desk: D): void
}

/** Long enough for whatever was begun. */
const ALL_MS = 60_000
const WALKS = Number(process.env.WALKS) || 1000
const SEED = Number(process.env.SEED) || 20

const arrival = fc.record({
  afterMs: fc.constantFrom(0, 0, 40, 200, 350, 900, 4000),
  comes: fc.constantFrom(true, true, true, true, true, false),
})
const pause = fc.constantFrom(0, 60, 310, 310, 1000, 5000, ALL_MS)

/**
 * Walks through an editor by chance, on the fake clock: what is tapped when, how long each answer takes and whether it
 * fails. What goes wrong is cut down to the fewest taps that show it. `WALKS=20000 SEED=7` goes further, and elsewhere.
 */
export async function walkByChance<D extends Desk>({ starts, look, leave, truths, ...acts }: Walk<D>) {
  const keys: Record<string, Act<D>> = { ...acts.keys, ...(leave && { leave }) }
  const all = { ...acts.taps, ...keys }
  const step = fc.record({
    act: fc.constantFrom(...Object.keys(all)),
    picks: fc.tuple(fc.nat(99), fc.nat(99), fc.nat(99)),
    pauseMs: pause,
  })
  const steps = fc.array(step, { minLength: 1, maxLength: 9 })
  const arrivals = fc.array(arrival, { minLength: 1, maxLength: 12 })

  const start = fc.constantFrom(...Object.keys(starts))

  const walk = fc.asyncProperty(start, steps, arrivals, async (start, steps, arrivals) => {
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
    const desk = await starts[start]!({
      answer: async (real) => (await comes()) && real(),
      async question() {
        const isConfirmed = await comes()
        if (!isConfirmed) cancelled++
        return isConfirmed
      },
    })
    isUnderWay = true

    let isSettled = true
    for (const { act, picks, pauseMs } of steps) {
      if (desk.covers.length > 0 && !(act in keys)) continue
      const before = isSettled && JSON.stringify(look(desk))
      cancelled = 0
      let picked = 0
      void all[act]!(desk, (from) => (from > 0 ? picks[picked++ % picks.length]! % from : -1))
      if (act === 'leave') {
        const traces = desk.traces()
        await settle(ALL_MS)
        expect([desk.covers, desk.traces()]).toEqual([[], traces])
        return
      }
      await settle(pauseMs)
      isSettled = pauseMs === ALL_MS
      if (!isSettled) continue
      if (before && cancelled) expect(JSON.stringify(look(desk))).toBe(before)
      expect(desk.covers).toEqual([])
      truths(desk)
    }
    await settle(ALL_MS)
    expect(desk.covers).toEqual([])
    truths(desk)
  })
  await fc.assert(walk, { numRuns: WALKS, seed: SEED })
}
