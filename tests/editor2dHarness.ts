import { isDeepStrictEqual } from 'node:util'
import { expect, type Mock, vi } from 'vitest'
import type { ConfirmOptions } from '@/editor/ui'
import type { Ask } from '@/net/ask'
import type { useEditor2dBase } from '@/features/editor2d/useEditor2dBase'
import { type ApiFailure, NETWORK_ERROR, noResponse, refusedResult, type ApiResult } from '@/net/apiResult'
import type { RandomResponses } from './fuzz'
import { fileExists, loadImages, resetCdn } from './fakeImages'
import { testUi } from './testUi'

type Body = Record<string, unknown>

export const answered = <T>(data: T): ApiResult<T> => ({ ok: true, data, msg: '' })

/**
 * Creates what the unit tests of all 2D editors need: fake responses, a fake file cache and a fake UI. In fuzz tests,
 * requests and downloads fail at random.
 */
export function createEditor2dHarness(
  answers: Record<string, (body: Body) => unknown>,
  chance?: RandomResponses,
) {
  const failed = { times: 0 }
  async function answer<T>(real: () => Promise<T> | T): Promise<T | false> {
    const brought = chance ? await chance.answer(real) : await real()
    if (brought === false) failed.times++
    return brought
  }
  resetCdn(answer)
  /** Answers the dialogs. */
  const question = vi.fn((_: ConfirmOptions) => chance?.question() ?? Promise.resolve(true))
  const { ui, loadings, toasts, dialogs } = testUi(question)
  const requests: [name: string, body: Body][] = []
  /** Failures that single endpoints return until they are deleted from here. */
  const failures: Record<string, ApiFailure> = {}
  function fail(isCancelled: boolean): ApiFailure {
    if (isCancelled) return noResponse({ reason: 'cancelled' })
    if (failed.times % 2) return refusedResult('维护中')
    ui.toast(NETWORK_ERROR)
    return noResponse({ isReported: true })
  }
  const ask = (async (name: string, body: Body = {}, limits?: { signal?: AbortSignal }) => {
    requests.push([name, body])
    const failure = failures[name]
    if (failure) return failure
    const usual = async () => answered(await answers[name]!(body))
    return (await answer(usual)) || fail(!!limits?.signal?.aborted)
  }) as unknown as Ask

  return {
    ui,
    loadings,
    toasts,
    dialogs,
    question,
    requests,
    answers,
    failures,
    failed,
    ask,
    async downloadImage(
      path: string,
      { isOptional }: { isOptional?: boolean } = {},
    ): Promise<string | false> {
      const [isHere] = await loadImages([path])
      if (isHere) return path
      const found = isOptional && (await fileExists(path))
      if (found && found.ok && !found.data) return ''
      ui.toast('文件下载失败')
      return false
    },
    recordedCalls: () => [...requests, ...toasts, ...dialogs],
    /** Runs an action and returns its result, or undefined if it takes longer than a second. */
    async tap<T>(action: () => T): Promise<Awaited<T> | undefined> {
      const done = action()
      await vi.advanceTimersByTimeAsync(1000)
      return Promise.race([done, undefined])
    },
  }
}

interface TapTarget<Thing> {
  things: readonly Thing[]
  tap(at: number): unknown
  /** Returns the entry that is applied now. */
  applied(): Thing | undefined
}
interface TapCheckOptions<Menu extends string> {
  failed: { times: number }
  dialogs: readonly string[]
  menus: Record<Menu, () => unknown>
  /** The open menu. */
  menu: NoInfer<Menu>
  look(): unknown
  /** For editors that share looks: the content of the share, and the callback that reports a changed look. */
  share?(): unknown
  onLookChange?: Mock
}

/**
 * Taps entries for fuzz tests, after opening their menu, and checks the result: the last tapped entry must be applied, unless
 * something has failed since; then the look must be unchanged. Each change of the share's content must be reported.
 */
export function createTapCheck<Menu extends string>({
  failed,
  dialogs,
  menus,
  menu,
  look,
  share,
  onLookChange,
}: TapCheckOptions<Menu>) {
  let last: { thing: unknown; target(): TapTarget<unknown>; applied(): unknown; failed: number } | undefined
  const tapped = new Set<unknown>()
  let taps = 0
  let before = JSON.stringify(look())
  let shared = JSON.stringify(share?.())
  let isOpened = false
  async function open(to: Menu) {
    // The menu may show the same look with other pictures.
    taps++
    isOpened = true
    const [from, dialogCount] = [menu, dialogs.length]
    menu = to
    if ((await menus[to]()) === false && menu === to) menu = from
    // A dialog was answered, which may have discarded the last tap.
    else if (dialogs.length > dialogCount) last = undefined
  }
  return {
    tap<Thing>(at: Menu, pick: (from: number) => number, target: () => TapTarget<Thing>) {
      if (menu !== at) return open(at)
      const { things, tap, applied } = target()
      if (things.length === 0) return
      const index = pick(things.length)
      last = { thing: things[index], target, applied, failed: failed.times }
      tapped.add(things[index])
      taps++
      return tap(index)
    },
    /** All entries that were tapped so far. */
    tapped,
    check() {
      const now = JSON.stringify(look())
      // Compare by value, because lists that are requested again contain new objects.
      const isLast = (thing: unknown) => isDeepStrictEqual(thing, last!.thing)
      if (last && !isLast(last.applied())) {
        // Skip the check if the entry isn't in the current list any more.
        if (last.target().things.some(isLast)) expect(failed.times).toBeGreaterThan(last.failed)
        if (taps === 1) expect(now).toBe(before)
        last = undefined
      }
      const record = JSON.stringify(share?.())
      if (record !== shared && !isOpened) expect(onLookChange).toHaveBeenCalled()
      onLookChange?.mockClear()
      shared = record
      before = now
      taps = 0
      isOpened = false
    },
  }
}
type Staff<Menu extends string> = ReturnType<typeof createTapCheck<Menu>>

/** Creates a fuzz action that taps a random entry of a menu. */
export const oneOf =
  <Menu extends string, Editor, Thing>(menu: Menu, target: (editor: Editor) => TapTarget<Thing>) =>
  ({ tapCheck, editor }: { tapCheck: Staff<Menu>; editor: Editor }, pick: (from: number) => number) =>
    tapCheck.tap(menu, pick, () => target(editor))

type PlanEditor = Pick<ReturnType<typeof useEditor2dBase>, 'car' | 'plans'> & {
  setCar?(index: number): unknown
}
/** Fuzz actions that all 2D editors have. */
export const planTaps = {
  car: oneOf('cars', ({ car, setCar }: PlanEditor) => ({
    things: car.shapes,
    tap: setCar ?? car.setShape,
    applied: () => car.shape,
  })),
  stock: oneOf('cars', ({ car }: PlanEditor) => ({
    things: car.shape!.interior,
    tap: car.setOriginalColor,
    applied: () => car.originalColor,
  })),
  series: oneOf('plans', ({ plans }: PlanEditor) => ({
    things: plans.categories,
    tap: plans.setCategory,
    applied: () => plans.category,
  })),
  plan: oneOf('plans', ({ plans }: PlanEditor) => ({
    things: plans.plans,
    tap: plans.setPlan,
    applied: () => plans.plan,
  })),
  scheme: oneOf('plans', ({ plans }: PlanEditor) => ({
    things: plans.schemes,
    tap: plans.setScheme,
    applied: () => plans.scheme,
  })),
}
