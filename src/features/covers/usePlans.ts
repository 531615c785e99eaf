import { computed, reactive, ref, shallowRef, watch } from 'vue'
import type { Task, TaskLine } from '@/editor/taskLine'
import { loadAll } from '@/features/stills/pictures'
import { areSaved, type PlanDesk } from './desk'
import { schemeLayers } from './record'
import type { Car } from './useCar'
import type { CoverCategory, CoverPlan, CoverScheme, CoverShape } from './types'

/** The plan and scheme that staff have marked. */
interface Marks {
  category: number
  plan: number
  schemes: CoverScheme[]
  scheme: number
}
const NO_PICTURE = '该颜色暂无数据'

interface Around {
  car: Car
  line: TaskLine
  /** Runs before the first plan of a list is opened. */
  beforePlans(shape: CoverShape, plans: CoverPlan[], task: Task): Promise<void>
  /** Where to begin, in place of the first plan; no plan is opened at -1. */
  opening?(categories: CoverCategory[]): { category: number; plan: number } | undefined
  /** True when the scheme that was just marked is wanted for something else than to be shown. */
  takes?(): boolean
}

/** From a shape's plans to a picture: category, plan, colour scheme. */
export function usePlans({ product, generation, server, ui, taps, saved, onLook }: PlanDesk, around: Around) {
  const { car, line, beforePlans, opening, takes } = around
  const categories = shallowRef<CoverCategory[]>([])
  /** The category whose plans are on offer; the marked plan may be another's. */
  const categoryIndex = ref(0)
  const plans = computed(() => categories.value[categoryIndex.value]?.plans ?? [])
  const marks = shallowRef<Marks>()
  const category = computed(() => marks.value && categories.value[marks.value.category])
  const plan = computed(() => category.value?.plans[marks.value!.plan])
  const scheme = computed(() => marks.value?.schemes[marks.value.scheme])
  /** What the picture shows, with the marks that belong to it. */
  const worn = shallowRef<{ marks: Marks; back: string[]; front: string[]; top: string[] }>()

  async function load(task: Task) {
    task.busy('加载中')
    const all = task.take(await server.categories(car.shape!, task))
    if (!all) return
    const hasPlans = ({ plans }: CoverCategory) => plans.length > 0
    const offered = product.hidesEmptyCategories ? all.filter(hasPlans) : all
    if (offered.length === 0) return task.stop(product.texts.noCategories ?? '该版型暂无方案', 2000)
    categories.value = offered
    const first = generation === 1 ? Math.max(0, offered.findIndex(hasPlans)) : 0
    const { category, plan } = opening?.(offered) ?? { category: first, plan: 0 }
    await openCategory(task, category, plan)
  }

  /** What plans are made for. */
  const shapeAt = (index: number) => categories.value[index]?.of ?? car.shape!

  async function loadPlans(task: Task, index: number) {
    task.busy('加载中')
    const category = categories.value[index]!
    const plans = task.take(await server.plans!(category, task))
    if (plans)
      categories.value = categories.value.map((each) => (each === category ? { ...each, plans } : each))
    return !!plans
  }

  async function openCategory(task: Task, index: number, plan = 0) {
    if (server.plans && !categories.value[index]?.plans.length && !(await loadPlans(task, index))) return
    const offered = categories.value[index]?.plans ?? []
    if (offered.length === 0) return task.stop(product.texts.noPlans, 2000)
    task.busy('加载中')
    categoryIndex.value = index
    await beforePlans(shapeAt(index), offered, task)
    if (task.isCurrent()) await openPlan(task, plan)
  }

  async function openPlan(task: Task, index: number) {
    const wanted = plans.value[index]
    if (!wanted) return
    task.busy('加载中')
    marks.value = { category: categoryIndex.value, plan: index, schemes: [], scheme: -1 }
    const schemes = task.take(await server.schemes(shapeAt(categoryIndex.value), wanted, task))
    if (!task.isCurrent()) return
    if (!schemes?.length) {
      markWorn()
      return schemes && task.stop(product.texts.noSchemes ?? '该方案暂无配色', 2000)
    }
    marks.value = { ...marks.value, schemes }
    await show(task, 0)
  }

  async function show(task: Task, index: number) {
    marks.value = { ...marks.value!, scheme: index }
    if (takes?.()) return
    const layers = schemeLayers(scheme.value)
    // It stays marked: whoever shares it is told the same.
    if (layers.length === 0 && !product.showsBare) return task.stop(NO_PICTURE, product.missingMs)
    task.busy('加载中')
    const fetched = (paths: (string | null | undefined)[]) =>
      Promise.all(paths.flatMap((path) => (path ? saved(path) : [])))
    const [back, front, top] = await Promise.all([
      fetched(layers.map(({ image_path }) => image_path)),
      fetched(layers.map(({ image_seat_path }) => image_seat_path)),
      fetched(layers.map(({ image_surface_path }) => image_surface_path)),
    ])
    if (!task.isCurrent()) return
    if (!areSaved(back) || !areSaved(front) || !areSaved(top)) return markWorn()
    await loadAll([...back, ...front, ...top])
    if (!task.isCurrent()) return
    worn.value = { marks: marks.value, back, front, top }
    onLook()
  }

  /** What was wanted didn't come: the marks go back to what is still on screen. */
  function markWorn() {
    marks.value = worn.value?.marks
  }

  /** Why the marked look can't be gone on with. */
  function trouble(): { text: string; durationMs: number } | undefined {
    if (scheme.value && schemeLayers(scheme.value).length === 0)
      return { text: NO_PICTURE, durationMs: product.missingMs }
    if (!scheme.value || worn.value?.marks !== marks.value)
      return { text: product.texts.noLook ?? '请选择方案', durationMs: 2000 }
  }

  /**
   * Goes on from the marked look. A scheme that was tapped just before is put on first; a plan that still loads isn't
   * overtaken.
   */
  async function goOn(work: (task: Task) => Promise<void>) {
    const tapped = taps.marked('scheme', -1)
    taps.cancel()
    const isWanting = tapped < 0 && trouble()
    if (isWanting) return ui.toast(isWanting.text, isWanting.durationMs)
    await line.run(async (task) => {
      if (tapped >= 0) await show(task, tapped)
      if (!task.isCurrent()) return
      const why = trouble()
      if (why) task.stop(why.text, why.durationMs)
      else await work(task)
    })
  }

  async function open() {
    // The car's own picture may have failed to come.
    if (car.isLost) void car.showAgain()
    isAwaited = !car.shape
    if (car.shape && categories.value.length === 0) await line.run(load)
  }
  /** Staff may be faster than the list of shapes. */
  let isAwaited = false
  watch(
    () => car.shape,
    () => void (isAwaited && open()),
  )

  return reactive({
    categories,
    categoryIndex,
    plans,
    marks,
    /** Among the plans on offer. */
    markedPlan: computed(() => (marks.value?.category === categoryIndex.value ? marks.value.plan : -1)),
    category,
    plan,
    scheme,
    worn,
    /** Nothing is marked that the picture doesn't show. */
    isWorn: computed(() => !!marks.value && worn.value?.marks === marks.value),
    /** Entering the plans; they are asked for until the shape has some. */
    open,
    setCategory(index: number) {
      taps.cancel()
      return line.run((task) => openCategory(task, index))
    },
    setPlan(index: number) {
      taps.cancel()
      return line.run((task) => openPlan(task, index))
    },
    setScheme: (index: number) => taps.tap('scheme', index, () => void line.run((task) => show(task, index))),
    trouble,
    goOn,
    /** Another shape wears nothing yet. */
    undress() {
      line.end()
      categories.value = []
      categoryIndex.value = 0
      marks.value = worn.value = undefined
      onLook()
    },
  })
}
export type Plans = ReturnType<typeof usePlans>
