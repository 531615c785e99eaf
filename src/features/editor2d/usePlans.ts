import { computed, reactive, shallowRef, watch } from 'vue'
import {
  loadingIndexIn,
  selectedItem,
  resolveCascade,
  type Path,
  appliedIndexIn,
  tappedPath,
  type Cascade,
} from '@/editor/cascade'
import type { Commit, Task, TaskRunner } from '@/editor/taskRunner'
import type { PlanContext } from './editorContext'
import { loadLayers } from './loadLayers'
import { schemeLayers } from './schemeLayers'
import { type Car, NO_PHOTO } from './useCar'
import type { Category, Plan, Scheme, SchemeLayers, Shape } from './types'

interface Levels {
  category: Category
  plan: Plan
  scheme: Scheme
}

interface Pictures {
  back: string[]
  front: string[]
  /** Saved copies by the path of the picture on the CDN. Missing pictures have none. */
  files: Map<string, string>
}

export interface PlansOptions {
  /** Loads what is shown together with a list of plans, such as prices. */
  preparePlanList(shape: Shape, plans: Plan[], task: Task): Promise<Commit>
  /** Returns the plan to open first. Otherwise the first one is opened. No plan is opened if the index is -1. */
  initialPlan?(categories: Category[]): { category: number; plan: number } | undefined
  /** May return a function that handles a chosen scheme. The scheme is then marked in the list, but not shown. */
  interceptScheme?(scheme: Scheme): (() => void) | undefined
  /** True if staff changed the colors of the scheme on screen. It isn't marked in the list then. */
  isAltered?(): boolean
}

/** Loads and applies the plans of a shape: category, plan, color scheme. */
export function usePlans(
  { product, generation, api, ui, taps, downloadImage, onLookChange }: PlanContext,
  {
    car,
    taskRunner,
    preparePlanList,
    initialPlan,
    interceptScheme,
    isAltered,
  }: PlansOptions & { car: Car; taskRunner: TaskRunner },
) {
  /** The lists that are open. The applied scheme may belong to another list. */
  const path = shallowRef<Path<Levels>>({})
  /** The marked entries. They are those of the applied scheme, except while panoramas are cut. */
  const marks = shallowRef<Path<Levels>>()
  /** Pictures of the applied scheme, with its marked entries. */
  const applied = shallowRef<Pictures & { marks: Path<Levels> }>()
  const category = computed(() => selectedItem(marks.value?.category))
  const plan = computed(() => selectedItem(marks.value?.plan))
  const scheme = computed(() => selectedItem(marks.value?.scheme))

  const hasPlans = ({ plans }: Category) => !!plans?.length
  /** The shape or layout that the plans are made for. */
  const shapeOf = ({ category }: Path<Levels>) => selectedItem(category)?.of ?? car.shape!

  function createCascade(): Cascade<Levels> {
    let initial: { category: number; plan: number } | undefined
    let showList: Commit | undefined
    const openLists = (opened: Path<Levels>) => {
      showList?.()
      path.value = opened
    }
    return {
      loadOptions: {
        async category(task) {
          task.showLoading('加载中')
          const all = task.dataOrStop(await api.categories(car.shape!, task))
          if (!all) return
          const items = product.hidesEmptyCategories ? all.filter(hasPlans) : all
          if (items.length === 0) return task.stop(product.texts.noCategories ?? '该版型暂无方案', 2000)
          initial = initialPlan?.(items)
          const firstIndex = generation === 1 ? Math.max(0, items.findIndex(hasPlans)) : 0
          return { items, index: initial?.category ?? firstIndex }
        },
        async plan(task, above) {
          task.showLoading('加载中')
          const category = selectedItem(above.category)!
          const items = api.plans ? task.dataOrStop(await api.plans(category, task)) : (category.plans ?? [])
          if (!items) return
          if (items.length === 0) return task.stop(product.texts.noPlans, 2000)
          showList = await preparePlanList(shapeOf(above), items, task)
          return { items, index: initial?.plan ?? 0 }
        },
        async scheme(task, above) {
          task.showLoading('加载中')
          const items = task.dataOrStop(await api.schemes(shapeOf(above), selectedItem(above.plan)!, task))
          if (!items) return
          if (items.length === 0) return task.stop(product.texts.noSchemes ?? '该方案暂无配色', 2000)
          return { items, index: 0 }
        },
      },
      async prepare(task, chosen) {
        const scheme = selectedItem(chosen.scheme)!
        const use = interceptScheme?.(scheme)
        if (use)
          return () => {
            openLists(chosen)
            marks.value = chosen
            use()
          }
        const pictures = await loadPictures(task, scheme, selectedItem(chosen.category)!)
        return (
          pictures &&
          (() => {
            openLists(chosen)
            marks.value = chosen
            applied.value = { marks: chosen, ...pictures }
            onLookChange()
          })
        )
      },
      openLists,
    }
  }

  async function loadPictures(task: Task, scheme: Scheme, category: Category): Promise<Pictures | undefined> {
    const pathsOf = (row: keyof SchemeLayers) => schemeLayers(scheme).flatMap((layer) => layer[row] || [])
    const paths = [...pathsOf('image_path'), ...pathsOf('image_seat_path'), ...pathsOf('image_surface_path')]
    const noData = () => task.stop('该颜色暂无数据', product.missingMessageMs)
    if (paths.length === 0) return noData()
    task.showLoading('加载中')
    const { allowsMissingImages } = product
    const options = { signal: task.signal, isOptional: allowsMissingImages === 'notOnCdn' }
    const [areOriginalsLoaded, ...downloads] = await Promise.all([
      loadLayers(task, product.originalsOver?.(category, car.originalColor) ?? []),
      ...paths.map((path) => downloadImage(path, options)),
    ])
    if (!task.isCurrent() || !areOriginalsLoaded) return
    const files = new Map(
      paths.flatMap((path, index) => (downloads[index] ? [[path, downloads[index]]] : [])),
    )
    const hasFailed = downloads.includes(false)
    if (hasFailed && (files.size === 0 || allowsMissingImages !== 'always')) return task.stop('')
    if (files.size === 0) return noData()
    const filesOf = (row: keyof SchemeLayers) => pathsOf(row).flatMap((path) => files.get(path) ?? [])
    return { back: filesOf('image_path'), front: filesOf('image_seat_path'), files }
  }

  /** Returns the function that carries out a tap on an entry. */
  function choose(at: keyof Levels, index: number) {
    const tapped = tappedPath(() => path.value, at, index)
    return () => taskRunner.run((task) => resolveCascade(task, createCascade(), tapped()))
  }

  /** Chooses a category or plan. A tap on a scheme that is still waiting is dropped, because its list is replaced. */
  function chooseAbove(at: 'category' | 'plan', index: number) {
    if (taps.pendingIndex('scheme') >= 0) taps.cancel()
    return taps.run(at, index, choose(at, index))
  }

  /** The message that says why there is no look to share. Undefined if there is one. */
  function missingLookMessage(): { text: string; durationMs: number } | undefined {
    // While a panorama is cut, its scheme is marked but not applied.
    if (!applied.value || applied.value.marks !== marks.value)
      return { text: product.texts.noLook ?? '请选择方案', durationMs: 2000 }
  }

  /**
   * Waits for a scheme that is loading. Returns false if staff cancelled that, or if no scheme is applied; an error message
   * has been shown then.
   */
  async function isReady(): Promise<boolean> {
    if (!(await taps.flush()) || !(await taskRunner.settled())) return false
    const message = missingLookMessage()
    if (message) ui.toast(message.text, message.durationMs)
    return !message
  }

  async function open() {
    if (car.isUnavailable) {
      ui.toast(NO_PHOTO, 2000)
      return false
    }
    // Load the photo of the car again if a part of it is missing.
    if (car.isPartial) void car.retryPhoto()
    opensWithShape = !car.shape
    if (car.shape && !path.value.category)
      await taskRunner.run((task) => resolveCascade(task, createCascade(), {}))
  }
  /** The menu was opened before the shapes were loaded. The plans are opened as soon as there is a shape. */
  let opensWithShape = false
  watch(
    () => car.shape,
    () => void (opensWithShape && open()),
  )

  return reactive({
    categories: computed(() => path.value.category?.items ?? []),
    /** Index of the category whose plans are listed. */
    categoryIndex: computed(() => path.value.category?.index ?? 0),
    plans: computed(() => path.value.plan?.items ?? []),
    schemes: computed(() => path.value.scheme?.items ?? []),
    marks,
    /** Index of the marked plan in the open list, or -1. */
    markedPlan: computed(() => appliedIndexIn(path.value.plan, marks.value?.plan)),
    loadingPlan: computed(() =>
      loadingIndexIn(path.value.plan, marks.value?.plan, taps.pendingIndex('plan')),
    ),
    markedScheme: computed(() =>
      isAltered?.() ? -1 : appliedIndexIn(path.value.scheme, marks.value?.scheme),
    ),
    /** Name of the scheme on screen. */
    schemeTitle: computed(() => (isAltered?.() ? undefined : scheme.value?.title)),
    category,
    plan,
    scheme,
    applied,
    /**
     * Called when the menu opens. Loads the plans unless the shape has some already. Returns false if the car can't be shown;
     * an error message has been shown then.
     */
    open,
    choose,
    setCategory: (index: number) => chooseAbove('category', index),
    setPlan: (index: number) => chooseAbove('plan', index),
    setScheme: (index: number) => taps.tap('scheme', index, choose('scheme', index)),
    missingLookMessage,
    isReady,
    /** Removes the applied scheme and all lists, for another shape. */
    clear() {
      taskRunner.cancel()
      path.value = {}
      marks.value = applied.value = undefined
      onLookChange()
    },
  })
}
export type Plans = ReturnType<typeof usePlans>
