import { isDeepStrictEqual } from 'node:util'
import { expect, type Mock, vi } from 'vitest'
import type { ConfirmOptions } from '@/editor/ui'
import type { Ask } from '@/net/ask'
import type { useEditor2dBase } from '@/features/editor2d/useEditor2dBase'
import { type ApiFailure, NO_ANSWER, noResponse, refusedResult, type ApiResult } from '@/net/apiResult'
import type { RandomResponses } from './fuzz'
import { loadImages, resetCdn } from './stillPictures'
import { testUi } from './testUi'

type Body = Record<string, unknown>

export const answered = <T>(data: T): ApiResult<T> => ({ ok: true, data, msg: '' })

/**
 * What every editor on still pictures is given in unit tests: a shop of a few answers, a device that keeps files, the
 * page's words. Where chance decides, answers and files fail as they do on a tablet.
 */
export function stillDesk(answers: Record<string, (body: Body) => unknown>, chance?: RandomResponses) {
  const failed = { times: 0 }
  async function answer<T>(real: () => Promise<T> | T): Promise<T | false> {
    const brought = chance ? await chance.answer(real) : await real()
    if (brought === false) failed.times++
    return brought
  }
  resetCdn(answer)
  /** How staff answer. */
  const question = vi.fn((_: ConfirmOptions) => chance?.question() ?? Promise.resolve(true))
  const { ui, covers, toasts, questions } = testUi(question)
  const asked: [name: string, body: Body][] = []
  /** What single endpoints come to until it is taken away. */
  const failures: Record<string, ApiFailure> = {}
  function fail(isCancelled: boolean): ApiFailure {
    if (isCancelled) return noResponse({ reason: 'cancelled' })
    if (failed.times % 2) return refusedResult('维护中')
    ui.toast(NO_ANSWER)
    return noResponse({ isReported: true })
  }
  const ask = (async (name: string, body: Body = {}, limits?: { signal?: AbortSignal }) => {
    asked.push([name, body])
    const failure = failures[name]
    if (failure) return failure
    const usual = async () => answered(await answers[name]!(body))
    return (await answer(usual)) || fail(!!limits?.signal?.aborted)
  }) as unknown as Ask

  return {
    ui,
    covers,
    toasts,
    questions,
    question,
    asked,
    answers,
    failures,
    failed,
    ask,
    async saved(path: string): Promise<string | false> {
      const [isHere] = await loadImages([path])
      if (isHere) return path
      ui.toast('文件下载失败')
      return false
    },
    recordedCalls: () => [...asked, ...toasts, ...questions],
    /** What the action came to within a second. */
    async tap<T>(action: () => T): Promise<Awaited<T> | undefined> {
      const done = action()
      await vi.advanceTimersByTimeAsync(1000)
      return Promise.race([done, undefined])
    },
  }
}

interface Offer<Thing> {
  things: readonly Thing[]
  tap(at: number): unknown
  /** The one that stands there. */
  applied(): Thing | undefined
}
interface Walker<Menu extends string> {
  failed: { times: number }
  questions: readonly string[]
  menus: Record<Menu, () => unknown>
  /** The one that lies open. */
  menu: NoInfer<Menu>
  look(): unknown
  /** Where looks are shared: the record, and what tells the page that it is another one. */
  share?(): unknown
  onLook?: Mock
}

/**
 * Staff who walk by chance. Before they tap a thing they open its menu. What they tapped last must stand there, unless
 * something failed since: then the look is as before. Whenever they change what would be shared, the page learns of it.
 */
export function staff<Menu extends string>({
  failed,
  questions,
  menus,
  menu,
  look,
  share,
  onLook,
}: Walker<Menu>) {
  let last: { thing: unknown; offer(): Offer<unknown>; applied(): unknown; failed: number } | undefined
  const tapped = new Set<unknown>()
  let taps = 0
  let before = JSON.stringify(look())
  let shared = JSON.stringify(share?.())
  let isOpened = false
  async function open(to: Menu) {
    // It may show the same look in other pictures.
    taps++
    isOpened = true
    const [from, asked] = [menu, questions.length]
    menu = to
    if ((await menus[to]()) === false && menu === to) menu = from
    // Staff have given it up.
    else if (questions.length > asked) last = undefined
  }
  return {
    tap<Thing>(at: Menu, pick: (from: number) => number, offer: () => Offer<Thing>) {
      if (menu !== at) return open(at)
      const { things, tap, applied } = offer()
      if (things.length === 0) return
      const index = pick(things.length)
      last = { thing: things[index], offer, applied, failed: failed.times }
      tapped.add(things[index])
      taps++
      return tap(index)
    },
    /** All that was ever tapped. */
    tapped,
    check() {
      const now = JSON.stringify(look())
      // Lists that are asked for again bring the same things anew.
      const isLast = (thing: unknown) => isDeepStrictEqual(thing, last!.thing)
      if (last && !isLast(last.applied())) {
        // Another list may have come that doesn't have it.
        if (last.offer().things.some(isLast)) expect(failed.times).toBeGreaterThan(last.failed)
        if (taps === 1) expect(now).toBe(before)
        last = undefined
      }
      const record = JSON.stringify(share?.())
      if (record !== shared && !isOpened) expect(onLook).toHaveBeenCalled()
      onLook?.mockClear()
      shared = record
      before = now
      taps = 0
      isOpened = false
    },
  }
}
type Staff<Menu extends string> = ReturnType<typeof staff<Menu>>

/** A tap on one of the things that a menu offers. */
export const oneOf =
  <Menu extends string, Editor, Thing>(menu: Menu, offer: (editor: Editor) => Offer<Thing>) =>
  ({ staff, editor }: { staff: Staff<Menu>; editor: Editor }, pick: (from: number) => number) =>
    staff.tap(menu, pick, () => offer(editor))

type Planned = Pick<ReturnType<typeof useEditor2dBase>, 'car' | 'plans'> & { setCar?(index: number): unknown }
/** What all of these editors begin with. */
export const planTaps = {
  car: oneOf('cars', ({ car, setCar }: Planned) => ({
    things: car.shapes,
    tap: setCar ?? car.setShape,
    applied: () => car.shape,
  })),
  stock: oneOf('cars', ({ car }: Planned) => ({
    things: car.shape!.interior,
    tap: car.setOriginalColor,
    applied: () => car.originalColor,
  })),
  series: oneOf('plans', ({ plans }: Planned) => ({
    things: plans.categories,
    tap: plans.setCategory,
    applied: () => plans.category,
  })),
  plan: oneOf('plans', ({ plans }: Planned) => ({
    things: plans.plans,
    tap: plans.setPlan,
    applied: () => plans.plan,
  })),
  scheme: oneOf('plans', ({ plans }: Planned) => ({
    things: plans.schemes,
    tap: plans.setScheme,
    applied: () => plans.scheme,
  })),
}
