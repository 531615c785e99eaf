import { computed, reactive, shallowRef, watch } from 'vue'
import {
  loadingIn,
  chosenOf,
  resolveCascade,
  type Path,
  indexIn,
  tappedIn,
  type Cascade,
} from '@/editor/cascade'
import type { Commit, Task, TaskRunner } from '@/editor/taskRunner'
import type { PlanContext } from './editorContext'
import { loadImages } from './pictures'
import { schemeLayers } from './record'
import type { Car } from './useCar'
import type { Category, Plan, Scheme, Shape } from './types'

interface Levels {
  category: Category
  plan: Plan
  scheme: Scheme
}

export interface PlansOptions {
  /** Asks for what is shown with a list of plans. */
  preparePlanList(shape: Shape, plans: Plan[], task: Task): Promise<Commit>
  /** Where to begin, in place of the first plan; no plan is opened at -1. */
  opening?(categories: Category[]): { category: number; plan: number } | undefined
  /** What to do with a scheme in place of showing it: then only its mark moves. */
  interceptScheme?(scheme: Scheme): (() => void) | undefined
  /** Staff have recoloured what is on screen: it is no scheme any longer. */
  isAltered?(): boolean
}

/** From a shape's plans to a picture: category, plan, colour scheme. */
export function usePlans(
  { product, generation, server, ui, taps, saved, onLook }: PlanContext,
  {
    car,
    taskRunner,
    preparePlanList,
    opening,
    interceptScheme,
    isAltered,
  }: PlansOptions & { car: Car; taskRunner: TaskRunner },
) {
  /** The lists that lie open; what is worn may be another list's. */
  const path = shallowRef<Path<Levels>>({})
  /** What staff see marked: what is worn, but while panoramas are cut. */
  const marks = shallowRef<Path<Levels>>()
  /** What the picture shows, with the marks that belong to it. */
  const applied = shallowRef<{ marks: Path<Levels>; back: string[]; front: string[]; top: string[] }>()
  const category = computed(() => chosenOf(marks.value?.category))
  const plan = computed(() => chosenOf(marks.value?.plan))
  const scheme = computed(() => chosenOf(marks.value?.scheme))

  const hasPlans = ({ plans }: Category) => plans.length > 0
  /** What plans are made for. */
  const shapeOf = ({ category }: Path<Levels>) => chosenOf(category)?.of ?? car.shape!

  function createCascade(): Cascade<Levels> {
    let first: { category: number; plan: number } | undefined
    let showList: Commit | undefined
    const openLists = (opened: Path<Levels>) => {
      showList?.()
      path.value = opened
    }
    return {
      loadOptions: {
        async category(task) {
          task.showLoading('加载中')
          const all = task.dataOrStop(await server.categories(car.shape!, task))
          if (!all) return
          const items = product.hidesEmptyCategories ? all.filter(hasPlans) : all
          if (items.length === 0) return task.stop(product.texts.noCategories ?? '该版型暂无方案', 2000)
          first = opening?.(items)
          const filled = generation === 1 ? Math.max(0, items.findIndex(hasPlans)) : 0
          return { items, index: first?.category ?? filled }
        },
        async plan(task, above) {
          task.showLoading('加载中')
          const category = chosenOf(above.category)!
          const items = server.plans ? task.dataOrStop(await server.plans(category, task)) : category.plans
          if (!items) return
          if (items.length === 0) return task.stop(product.texts.noPlans, 2000)
          showList = await preparePlanList(shapeOf(above), items, task)
          return { items, index: first?.plan ?? 0 }
        },
        async scheme(task, above) {
          task.showLoading('加载中')
          const items = task.dataOrStop(await server.schemes(shapeOf(above), chosenOf(above.plan)!, task))
          if (!items) return
          if (items.length === 0) return task.stop(product.texts.noSchemes ?? '该方案暂无配色', 2000)
          return { items, index: 0 }
        },
      },
      async prepare(task, chosen) {
        const scheme = chosenOf(chosen.scheme)!
        const use = interceptScheme?.(scheme)
        if (use)
          return () => {
            openLists(chosen)
            marks.value = chosen
            use()
          }
        const pictures = await load(task, scheme)
        return (
          pictures &&
          (() => {
            openLists(chosen)
            marks.value = chosen
            applied.value = { marks: chosen, ...pictures }
            onLook()
          })
        )
      },
      openLists,
    }
  }

  async function load(task: Task, scheme: Scheme) {
    const rows = (['image_path', 'image_seat_path', 'image_surface_path'] as const).map((row) =>
      schemeLayers(scheme).flatMap((layer) => layer[row] || []),
    )
    const paths = rows.flat()
    if (paths.length === 0) return task.stop('该颜色暂无数据', product.missingMs)
    task.showLoading('加载中')
    const fetched = await Promise.all(rows.map((row) => Promise.all(row.map(saved))))
    if (!task.isCurrent()) return
    const files = fetched.map((row) => row.filter((file) => file !== false))
    const came = files.flat()
    const isWhole = came.length === paths.length
    if (came.length === 0 || !(isWhole || product.showsWhatCame)) return task.stop('')
    await loadImages(came)
    return { back: files[0]!, front: files[1]!, top: files[2]! }
  }

  /** What a tap does when its turn comes. */
  function choose(at: keyof Levels, index: number) {
    const tapped = tappedIn(() => path.value, at, index)
    return () => taskRunner.run((task) => resolveCascade(task, createCascade(), tapped()))
  }

  /** A scheme that was tapped just before isn't wanted any longer. */
  function chooseAbove(at: 'category' | 'plan', index: number) {
    if (taps.pendingIndex('scheme') >= 0) taps.cancel()
    return taps.run(at, index, choose(at, index))
  }

  /** Why there is no look to go on with. */
  function missingLookMessage(): { text: string; durationMs: number } | undefined {
    // A panorama that is being cut was marked, not put on.
    if (!applied.value || applied.value.marks !== marks.value)
      return { text: product.texts.noLook ?? '请选择方案', durationMs: 2000 }
  }

  /** Waits for a scheme that is on its way. False when there is no look to go on with, which staff have been told. */
  async function isReady(): Promise<boolean> {
    if (!(await taps.flush()) || !(await taskRunner.settled())) return false
    const message = missingLookMessage()
    if (message) ui.toast(message.text, message.durationMs)
    return !message
  }

  async function open() {
    // The car's own picture may have failed to come.
    if (car.isPartial) void car.showAgain()
    isAwaited = !car.shape
    if (car.shape && !path.value.category)
      await taskRunner.run((task) => resolveCascade(task, createCascade(), {}))
  }
  /** Staff may be faster than the list of shapes. */
  let isAwaited = false
  watch(
    () => car.shape,
    () => void (isAwaited && open()),
  )

  return reactive({
    categories: computed(() => path.value.category?.items ?? []),
    /** The category whose plans are on offer. */
    categoryIndex: computed(() => path.value.category?.index ?? 0),
    plans: computed(() => path.value.plan?.items ?? []),
    schemes: computed(() => path.value.scheme?.items ?? []),
    marks,
    /** Where the marked plan and scheme stand among those on offer. */
    markedPlan: computed(() => indexIn(path.value.plan, marks.value?.plan)),
    loadingPlan: computed(() => loadingIn(path.value.plan, marks.value?.plan, taps.pendingIndex('plan'))),
    markedScheme: computed(() => (isAltered?.() ? -1 : indexIn(path.value.scheme, marks.value?.scheme))),
    /** Name of the scheme on screen. */
    schemeTitle: computed(() => (isAltered?.() ? undefined : scheme.value?.title)),
    category,
    plan,
    scheme,
    applied,
    /** Entering the plans; they are asked for until the shape has some. */
    open,
    choose,
    setCategory: (index: number) => chooseAbove('category', index),
    setPlan: (index: number) => chooseAbove('plan', index),
    setScheme: (index: number) => taps.tap('scheme', index, choose('scheme', index)),
    missingLookMessage,
    isReady,
    /** Another shape wears nothing yet. */
    clear() {
      taskRunner.end()
      path.value = {}
      marks.value = applied.value = undefined
      onLook()
    },
  })
}
export type Plans = ReturnType<typeof usePlans>
