import { computed, reactive, shallowRef, watch } from 'vue'
import { busyIn, chosenOf, goDown, type Path, placeIn, tappedIn, type Way } from '@/editor/choices'
import type { PutOn, Task, TaskLine } from '@/editor/taskLine'
import type { PlanDesk } from './desk'
import { loadAll } from './pictures'
import { schemeLayers } from './record'
import type { Car } from './useCar'
import type { Category, Plan, Scheme, Shape } from './types'

interface Levels {
  category: Category
  plan: Plan
  scheme: Scheme
}

export interface AroundPlans {
  /** Asks for what is shown with a list of plans. */
  beforePlans(shape: Shape, plans: Plan[], task: Task): Promise<PutOn>
  /** Where to begin, in place of the first plan; no plan is opened at -1. */
  opening?(categories: Category[]): { category: number; plan: number } | undefined
  /** What to do with a scheme in place of showing it: then only its mark moves. */
  takes?(scheme: Scheme): (() => void) | undefined
  /** Staff have recoloured what is on screen: it is no scheme any longer. */
  isAltered?(): boolean
}

/** From a shape's plans to a picture: category, plan, colour scheme. */
export function usePlans(
  { product, generation, server, ui, taps, saved, onLook }: PlanDesk,
  { car, line, beforePlans, opening, takes, isAltered }: AroundPlans & { car: Car; line: TaskLine },
) {
  /** The lists that lie open; what is worn may be another list's. */
  const path = shallowRef<Path<Levels>>({})
  /** What staff see marked: what is worn, but while panoramas are cut. */
  const marks = shallowRef<Path<Levels>>()
  /** What the picture shows, with the marks that belong to it. */
  const worn = shallowRef<{ marks: Path<Levels>; back: string[]; front: string[]; top: string[] }>()
  const category = computed(() => chosenOf(marks.value?.category))
  const plan = computed(() => chosenOf(marks.value?.plan))
  const scheme = computed(() => chosenOf(marks.value?.scheme))

  const hasPlans = ({ plans }: Category) => plans.length > 0
  /** What plans are made for. */
  const shapeOf = ({ category }: Path<Levels>) => chosenOf(category)?.of ?? car.shape!

  function wayDown(): Way<Levels> {
    let first: { category: number; plan: number } | undefined
    let showList: PutOn | undefined
    const open = (opened: Path<Levels>) => {
      showList?.()
      path.value = opened
    }
    return {
      offers: {
        async category(task) {
          task.busy('加载中')
          const all = task.take(await server.categories(car.shape!, task))
          if (!all) return
          const items = product.hidesEmptyCategories ? all.filter(hasPlans) : all
          if (items.length === 0) return task.stop(product.texts.noCategories ?? '该版型暂无方案', 2000)
          first = opening?.(items)
          const filled = generation === 1 ? Math.max(0, items.findIndex(hasPlans)) : 0
          return { items, index: first?.category ?? filled }
        },
        async plan(task, above) {
          task.busy('加载中')
          const category = chosenOf(above.category)!
          const items = server.plans ? task.take(await server.plans(category, task)) : category.plans
          if (!items) return
          if (items.length === 0) return task.stop(product.texts.noPlans, 2000)
          showList = await beforePlans(shapeOf(above), items, task)
          return { items, index: first?.plan ?? 0 }
        },
        async scheme(task, above) {
          task.busy('加载中')
          const items = task.take(await server.schemes(shapeOf(above), chosenOf(above.plan)!, task))
          if (!items) return
          if (items.length === 0) return task.stop(product.texts.noSchemes ?? '该方案暂无配色', 2000)
          return { items, index: 0 }
        },
      },
      async wear(task, chosen) {
        const scheme = chosenOf(chosen.scheme)!
        const use = takes?.(scheme)
        if (use)
          return () => {
            open(chosen)
            marks.value = chosen
            use()
          }
        const pictures = await load(task, scheme)
        return (
          pictures &&
          (() => {
            open(chosen)
            marks.value = chosen
            worn.value = { marks: chosen, ...pictures }
            onLook()
          })
        )
      },
      open,
    }
  }

  async function load(task: Task, scheme: Scheme) {
    const rows = (['image_path', 'image_seat_path', 'image_surface_path'] as const).map((row) =>
      schemeLayers(scheme).flatMap((layer) => layer[row] || []),
    )
    const paths = rows.flat()
    if (paths.length === 0) return task.stop('该颜色暂无数据', product.missingMs)
    task.busy('加载中')
    const fetched = await Promise.all(rows.map((row) => Promise.all(row.map(saved))))
    if (!task.isCurrent()) return
    const files = fetched.map((row) => row.filter((file) => file !== false))
    const came = files.flat()
    const isWhole = came.length === paths.length
    if (came.length === 0 || !(isWhole || product.showsWhatCame)) return task.stop('')
    await loadAll(came)
    return { back: files[0]!, front: files[1]!, top: files[2]! }
  }

  /** What a tap does when its turn comes. */
  function choose(at: keyof Levels, index: number) {
    const tapped = tappedIn(() => path.value, at, index)
    return () => line.run((task) => goDown(task, wayDown(), tapped()))
  }

  /** A scheme that was tapped just before isn't wanted any longer. */
  function chooseAbove(at: 'category' | 'plan', index: number) {
    if (taps.underWay('scheme') >= 0) taps.cancel()
    return taps.run(at, index, choose(at, index))
  }

  /** Why there is no look to go on with. */
  function trouble(): { text: string; durationMs: number } | undefined {
    // A panorama that is being cut was marked, not put on.
    if (!worn.value || worn.value.marks !== marks.value)
      return { text: product.texts.noLook ?? '请选择方案', durationMs: 2000 }
  }

  /** Waits for a scheme that is on its way. False when there is no look to go on with, which staff have been told. */
  async function isReady(): Promise<boolean> {
    if (!(await taps.finish()) || !(await line.settled())) return false
    const why = trouble()
    if (why) ui.toast(why.text, why.durationMs)
    return !why
  }

  async function open() {
    // The car's own picture may have failed to come.
    if (car.isPartial) void car.showAgain()
    isAwaited = !car.shape
    if (car.shape && !path.value.category) await line.run((task) => goDown(task, wayDown(), {}))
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
    markedPlan: computed(() => placeIn(path.value.plan, marks.value?.plan)),
    busyPlan: computed(() => busyIn(path.value.plan, marks.value?.plan, taps.underWay('plan'))),
    markedScheme: computed(() => (isAltered?.() ? -1 : placeIn(path.value.scheme, marks.value?.scheme))),
    /** Name of the scheme on screen. */
    schemeTitle: computed(() => (isAltered?.() ? undefined : scheme.value?.title)),
    category,
    plan,
    scheme,
    worn,
    /** Entering the plans; they are asked for until the shape has some. */
    open,
    choose,
    setCategory: (index: number) => chooseAbove('category', index),
    setPlan: (index: number) => chooseAbove('plan', index),
    setScheme: (index: number) => taps.tap('scheme', index, choose('scheme', index)),
    trouble,
    isReady,
    /** Another shape wears nothing yet. */
    undress() {
      line.end()
      path.value = {}
      marks.value = worn.value = undefined
      onLook()
    },
  })
}
export type Plans = ReturnType<typeof usePlans>
