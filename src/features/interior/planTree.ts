import { computed, reactive, ref, shallowRef } from 'vue'
import type { Task, TaskRunner } from '@/editor/taskRunner'
import type { Failure } from '@/editor/ui'
import type { LoadResult } from '@/engine/core/loadTasks'
import { failureReason } from '@/net/apiResult'
import type { InteriorContext } from './editorContext'
import type { PageState, Taps } from './pageState'
import type { Look } from './look'
import { NO_PICTURE, type OtherViewpoint, type Panorama } from './panorama'
import { tileView } from './paths'
import type { InteriorPrices } from './prices'
import {
  findPlan,
  hasPictures,
  keepView,
  offeredTops,
  type PlanPosition,
  viewOrFirst,
  viewTitles,
} from './rules'
import type { BestColor, VrParts, VrPlan, VrPlanSeries, VrPlanTop, VrProduct, VrView } from './types'

const NO_PLANS = '该车型暂无方案数据'
const NO_SERIES = '该分类暂无数据'
export const NO_SCHEMES = '该方案暂无配色'
/** Message when a scheme has pictures, but they could not be loaded. */
export const NOT_LOADED = '图片加载失败'
const REFUSED: Failure = { reason: 'refused' }
const DEFAULT_VIEW: VrView = { view: { id: 116, title: '主驾', named: 'zj' } }

/** A plan with its parts, viewpoints and schemes. */
interface OpenPlan {
  position: PlanPosition
  top: VrPlanTop
  series: VrPlanSeries
  plan: VrPlan
  parts: VrParts
  views: VrView[]
  schemes: BestColor[]
}

/** One of a plan's schemes, seen from one of its viewpoints. */
interface SchemeView {
  plan: OpenPlan
  scheme: number
  viewpoint: number
}
interface ShowOptions {
  /** Staff or the batch cutting selected the scheme. False if the page shows it by itself. */
  isChosen?: boolean
  /** Keep the current picture and selection if the new picture can't be loaded. */
  isReplacing?: boolean
}

interface PlanTreeDeps {
  pageState: PageState
  taps: Taps
  look: Look
  panorama: Panorama
  prices: InteriorPrices
  taskRunner: TaskRunner
}

/** The plans menu: staff choose tab, series, plan, color scheme and viewpoint. */
export function usePlanTree(
  { ask, host, ui, edition, paths, interceptView }: InteriorContext,
  deps: PlanTreeDeps,
) {
  const { pageState, taps, look, panorama, prices, taskRunner } = deps
  const tabs = shallowRef<VrPlanTop[]>([])
  /** Why there is no picture. */
  const failure = shallowRef<Failure>()
  /** The open tab, series and plan. They change with the tap, before the plan has loaded. */
  const position = ref<PlanPosition>({ top: 0, series: 0, plan: 0 })
  const series = computed(() => tabs.value[position.value.top]?.child ?? [])
  const plans = computed(() => series.value[position.value.series]?.plans ?? [])
  /** The task that loads a plan. Until it ends, everything else belongs to the previous plan. */
  const loading = shallowRef<Task>()
  const isPlanLoading = computed(() => loading.value !== undefined)
  /** The plan on screen. If there is no picture, the one that was selected last. */
  const current = shallowRef<OpenPlan>()
  /** The plan that was tapped last, until it or another scheme is selected. A retry loads it. */
  let notOpenedYet: PlanPosition | undefined
  /** The car's record. It arrives before the first picture. */
  const product = shallowRef<VrProduct>()

  const schemes = computed(() => current.value?.schemes ?? [])
  const schemeIndex = ref(0)
  const scheme = computed(() => schemes.value[schemeIndex.value])
  const picturesOf = (plan: OpenPlan | undefined, scheme: number) =>
    plan?.schemes[scheme]?.productColor?.[0]?.productColorImage ?? []
  const titlesOf = (plan: OpenPlan | undefined, scheme: number) =>
    viewTitles(picturesOf(plan, scheme), edition.views.titles)
  const viewpoints = computed(() => titlesOf(current.value, schemeIndex.value))
  const viewpoint = ref(0)
  /** The viewpoint that was selected last, which the next scheme keeps. */
  let lastView: { title: string | undefined; index: number } | undefined

  /** Set while the previous view loads again after a snapshot from another viewpoint. */
  let restoringView: SchemeView | undefined

  /** Whether the scheme's picture is on screen, so that its name can be shown. */
  const isSchemeShown = ref(false)
  /** Whether to show the hint that tells where schemes are chosen. */
  const isHinted = ref(false)
  /** Becomes true with the first plan that has color zones, and stays true. */
  const hasSavedLooks = ref(false)

  /** Loads the car's plans and shows the first picture. If a plan is open already, loads its picture again. */
  async function open(task: Task) {
    if (current.value) return showAgain(task)
    failure.value = undefined
    const answer = await ask('getVrPlan', { product_id: host.productId() }, task)
    if (!task.isCurrent()) return
    const isFirst = tabs.value.length === 0
    tabs.value = offeredTops((answer.ok && answer.data) || [])
    if (tabs.value.length === 0) {
      failure.value = answer.ok ? { emptyMessage: NO_PLANS } : { reason: failureReason(answer) }
      // The empty page says that there was no response.
      if (!answer.ok && answer.reason === 'lost') return task.stop('')
      const message = edition.start.treeFailure === 'fixed' ? '' : answer.msg
      return task.stop((!answer.ok && message) || NO_PLANS)
    }
    isHinted.value = true
    const { vanPlanId } = host.launch()
    const found = isFirst && vanPlanId ? findPlan(tabs.value, vanPlanId) : undefined
    await openPlan(task, found ?? position.value, false)
  }

  function showAgain(task: Task) {
    taps.cancel()
    return scheme.value && !notOpenedYet
      ? showScheme(task, schemeIndex.value, { isChosen: true, view: viewpoint.value })
      : openPlan(task, notOpenedYet ?? position.value)
  }

  /** Opens a tab or series with its first plan. If it contains the plan on screen, that one stays selected. */
  function openList(to: PlanPosition, isSame: (at: PlanPosition) => boolean) {
    const applied = !interceptView && panorama.shown === 'tiles' ? current.value?.position : undefined
    if (!applied || !isSame(applied) || isSame(position.value)) return goTo(to)
    taskRunner.cancel()
    position.value = applied
  }

  const goTo = (to: PlanPosition) => {
    // A pending tap belongs to the previous plan.
    taps.cancel()
    return runTap((task) => openPlan(task, to))
  }

  async function openPlan(task: Task, to: PlanPosition, isChosen = true) {
    const previousSeries = series.value[position.value.series]
    failure.value = undefined
    position.value = notOpenedYet = to
    loading.value = undefined
    prices.loadPlans(plans.value, !current.value || series.value[to.series] !== previousSeries)
    if (series.value.length === 0) {
      failure.value = { emptyMessage: NO_SERIES }
      return task.stop(NO_SERIES)
    }
    const plan = plans.value[to.plan]
    if (!plan) return
    loading.value = task
    try {
      await showPlan(task, to, plan, isChosen)
    } finally {
      if (loading.value === task) loading.value = undefined
    }
  }

  /** Loads a plan and shows its first scheme. Nothing on screen changes before that. */
  async function showPlan(task: Task, to: PlanPosition, plan: VrPlan, isChosen: boolean) {
    const loaded = await loadPartsAndSchemes(task, plan)
    if (!task.isCurrent()) return
    if (!loaded) {
      failure.value = REFUSED
      // On the cutting pages the previous plan stays selected, so that staff can continue there.
      if (interceptView) {
        position.value = current.value?.position ?? to
        notOpenedYet = undefined
      }
      return
    }
    const { parts } = loaded
    const next: OpenPlan = {
      position: to,
      top: tabs.value[to.top]!,
      series: series.value[to.series]!,
      plan,
      views: parts.views?.length ? parts.views : [DEFAULT_VIEW],
      ...loaded,
    }
    const isReplacing = panorama.shown !== 'nothing'
    if (next.schemes.length > 0) return showScheme(task, 0, { plan: next, isChosen, isReplacing })
    if (isReplacing && !interceptView) return
    apply({ plan: next, scheme: 0, viewpoint: 0 })
    failure.value = { emptyMessage: NO_SCHEMES }
  }

  /** Loads the parts and schemes of a plan. Returns undefined if one of the two requests failed. */
  async function loadPartsAndSchemes(task: Task, plan: VrPlan) {
    const body = { product_id: host.productId(), plan_id: plan.id }
    const askSchemes = () =>
      ask('getVrColors', { ...body, product_named: host.productNamed(), plan_named: plan.named }, task)
    const schemesRequest = host.productNamed() ? askSchemes() : undefined
    const parts = task.dataOrStop(await ask('getVrPartsAndOthers', body, task))
    if (!parts) return
    product.value = parts.product
    host.onProductLoaded?.(parts.product)
    task.showLoading('加载中')
    const offered = task.dataOrStop(await (schemesRequest ?? askSchemes()))
    if (!offered) return
    const schemes = offered.filter((color) => color.productColor?.[0])
    if (schemes.length === 0) task.stop(NO_SCHEMES)
    return { parts, schemes }
  }

  /** Selects the plan, scheme and viewpoint of the picture together. */
  function apply({ plan, scheme, viewpoint: view }: SchemeView) {
    if (plan !== current.value) {
      pageState.isTrayOpen = false
      isSchemeShown.value = false
    }
    current.value = plan
    notOpenedYet = undefined
    if (Number(plan.plan.is_hue) === 1) hasSavedLooks.value = true
    look.clear()
    schemeIndex.value = scheme
    viewpoint.value = view
  }

  /**
   * Shows a scheme from the last viewpoint. After a missing picture it starts at the edition's first viewpoint again,
   * unless `keepsWithoutPicture` is set.
   */
  async function showScheme(
    task: Task,
    scheme: number,
    {
      plan = current.value,
      fromFirstView = false,
      view,
      ...options
    }: { plan?: OpenPlan; fromFirstView?: boolean; view?: number } & ShowOptions = {},
  ) {
    if (!plan) return
    const isStart =
      fromFirstView || !lastView || (panorama.shown === 'nothing' && !edition.views.keepsWithoutPicture)
    if (panorama.shown !== 'nothing') isHinted.value = false
    const titles = titlesOf(plan, scheme)
    const viewpoint =
      view ??
      (isStart
        ? viewOrFirst(edition.views.first, titles.length)
        : keepView(titles, lastView!, edition.views.keep))
    await show(task, { plan, scheme, viewpoint }, options)
  }

  /** The car's viewpoint that belongs to a scheme's picture. Compares the server's titles, not those on screen. */
  function carViewOf({ plan, scheme, viewpoint }: SchemeView): VrView | undefined {
    const title = picturesOf(plan, scheme)[viewpoint]?.view_title
    return plan.views.find(({ view }) => view.title === title) ?? plan.views[viewpoint]
  }

  /** Loads the picture, then selects what it shows. */
  async function load(to: SchemeView, signal?: AbortSignal): Promise<LoadResult> {
    const { plan, parts, schemes } = to.plan
    const view = {
      ...tileView(paths.scheme(plan.id, schemes[to.scheme]!.id), to.viewpoint),
      originalInterior: paths.originalInterior(carViewOf(to)),
      mask: paths.mask(parts.product),
    }
    const result = await panorama.showTiles(view, signal)
    if (result === 'shown') apply(to)
    return result
  }

  /** Lets a snapshot show another viewpoint. Returns undefined if the wanted viewpoint is on screen already. */
  function otherViewpoint(wanted: number): OtherViewpoint | undefined {
    const plan = current.value
    if (pageState.menu !== 'plans' || !plan) return
    const currentView = restoringView ?? { plan, scheme: schemeIndex.value, viewpoint: viewpoint.value }
    const other = { ...currentView, viewpoint: viewOrFirst(wanted, viewpoints.value.length) }
    if (other.viewpoint === currentView.viewpoint) return
    let isMissing = false
    return {
      async show() {
        const result = await load(other)
        isMissing = result === 'failed'
        return result
      },
      async restore() {
        if (isMissing) return
        restoringView = currentView
        await load(currentView)
        if (restoringView === currentView) restoringView = undefined
      },
    }
  }

  const rememberView = ({ plan, scheme, viewpoint }: SchemeView) =>
    (lastView = { title: titlesOf(plan, scheme)[viewpoint], index: viewpoint })

  async function show(task: Task, to: SchemeView, { isChosen = false, isReplacing = false }: ShowOptions) {
    const { schemes } = to.plan
    const color = schemes[to.scheme]
    failure.value = undefined
    // On the cutting pages a view may be cut instead of shown, so select it before anything loads.
    if (interceptView) apply(to)
    if (color && interceptView?.(isChosen)) return void rememberView(to)
    if (!color || !hasPictures(color.productColor?.[0])) {
      const emptyMessage = schemes.length > 0 ? NO_PICTURE : NO_SCHEMES
      if (titlesOf(to.plan, to.scheme).length > 0) rememberView(to)
      apply(to)
      panorama.clear()
      failure.value = { emptyMessage }
      return task.stop(emptyMessage)
    }
    task.showLoading('加载中')
    const result = await load(to, task.signal)
    if (result === 'shown') {
      rememberView(to)
      isSchemeShown.value = true
      if (edition.views.colorTitle === 'toast') ui.toast(color.title, 4000)
    } else if (result === 'failed' && task.isCurrent()) {
      task.stop(NOT_LOADED)
      if (isReplacing && panorama.shown === 'tiles') return
      apply(to)
      panorama.clear()
      failure.value = REFUSED
    }
  }

  /**
   * Whether the back key cancels a tap, because there is a picture to keep. The cutting pages select a view before it is loaded, so
   * they can't return to the previous one.
   */
  const isCancellable = () => !interceptView && panorama.shown === 'tiles'

  /** Runs a tap on a plan, scheme or viewpoint. */
  const runTap = (work: (task: Task) => Promise<void>) =>
    isCancellable() ? taskRunner.runCancellable(work) : taskRunner.run(work)

  return reactive({
    tabs,
    failure: computed(() =>
      pageState.menu === 'plans' && panorama.shown === 'nothing' ? failure.value : undefined,
    ),
    position,
    series,
    plans,
    /** Index of the selected plan in the open series, or -1. */
    markedPlan: computed(() =>
      interceptView ? position.value.plan : plans.value.indexOf(current.value?.plan as VrPlan),
    ),
    /** Index of the plan that is loading, or -1. */
    loadingPlan: computed(() => (isPlanLoading.value ? position.value.plan : -1)),
    isPlanLoading,
    current,
    product,
    schemes,
    schemeIndex,
    scheme,
    viewpoints,
    viewpoint,
    isSchemeShown,
    isHinted,
    hasSavedLooks,

    open,
    /** Cancels the loading of another plan. Returns false if none is loading, or if there is no picture to keep. */
    cancelPlan(): boolean {
      if (!isPlanLoading.value || !isCancellable()) return false
      taskRunner.cancel()
      return true
    },
    showScheme,
    otherViewpoint,
    /** Selects a view. Loads its plan first if another one is open. Returns false if that failed. */
    async mark(to: PlanPosition, scheme: number, view: number) {
      const isOpen = () =>
        (['top', 'series', 'plan'] as const).every((level) => position.value[level] === to[level])
      if (!isOpen()) await goTo(to)
      if (!isOpen()) return false
      schemeIndex.value = scheme
      viewpoint.value = view
      rememberView({ plan: current.value!, scheme, viewpoint: view })
      return true
    },
    chooseTab: (index: number) => openList({ top: index, series: 0, plan: 0 }, ({ top }) => top === index),
    chooseSeries(index: number) {
      const { top } = position.value
      return openList({ top, series: index, plan: 0 }, (at) => at.top === top && at.series === index)
    },
    choosePlan: (index: number) => goTo({ ...position.value, plan: index }),
    chooseScheme(index: number) {
      if (isPlanLoading.value) return
      taps.tap('scheme', index, () => {
        isHinted.value = false
        pageState.isTrayOpen = false
        return runTap((task) => showScheme(task, index, { isChosen: true, isReplacing: true }))
      })
    },
    chooseViewpoint(index: number) {
      if (isPlanLoading.value) return
      taps.tap('viewpoint', index, () => {
        // On the cutting pages the selected view may not be the one on screen, so every tap counts there.
        const isShown = index === viewpoint.value && !restoringView && panorama.shown !== 'nothing'
        if (isShown && !interceptView) return
        const to = { plan: current.value!, scheme: schemeIndex.value, viewpoint: index }
        return runTap((task) => show(task, to, { isChosen: true, isReplacing: true }))
      })
    },
  })
}
export type PlanTree = ReturnType<typeof usePlanTree>
