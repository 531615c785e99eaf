import { computed, reactive, ref, shallowRef } from 'vue'
import type { Task, TaskRunner } from '@/editor/taskRunner'
import type { Failure } from '@/editor/ui'
import type { LoadResult } from '@/engine/core/loadTasks'
import { failureReason } from '@/net/apiResult'
import type { InteriorContext } from './editorContext'
import type { Frame, Taps } from './pageState'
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
import type { BestColor, VrParts, VrPlan, VrPlanSeries, VrPlanTop, VrView } from './types'

const NO_PLANS = '该车型暂无方案数据'
const NO_SERIES = '该分类暂无数据'
export const NO_SCHEMES = '该方案暂无配色'
/** There are pictures, but they didn't come. */
export const NOT_LOADED = '图片加载失败'
const REFUSED: Failure = { reason: 'refused' }
const DEFAULT_VIEW: VrView = { view: { id: 116, title: '主驾', named: 'zj' } }

/** A plan with everything that belongs to it. */
interface OpenPlan {
  place: PlanPosition
  top: VrPlanTop
  series: VrPlanSeries
  plan: VrPlan
  parts: VrParts
  views: VrView[]
  schemes: BestColor[]
}

/** What a picture shows: one of a plan's schemes, from one of its viewpoints. */
interface SchemeView {
  plan: OpenPlan
  scheme: number
  viewpoint: number
}
interface ShowOptions {
  /** By staff, or by a walk through all of them; else the page shows it by itself. */
  isChosen?: boolean
  /** When pictures are missing, what is on screen stays chosen. */
  isReplacing?: boolean
}

interface PlanTreeDeps {
  frame: Frame
  taps: Taps
  look: Look
  panorama: Panorama
  prices: InteriorPrices
  taskRunner: TaskRunner
}

/** The road from the car's plans to a picture: tab, series, plan, colour scheme, viewpoint. */
export function usePlanTree(
  { ask, host, ui, edition, paths, interceptView }: InteriorContext,
  deps: PlanTreeDeps,
) {
  const { frame, taps, look, panorama, prices, taskRunner } = deps
  const tabs = shallowRef<VrPlanTop[]>([])
  /** Why the plans have left the screen empty. */
  const failure = shallowRef<Failure>()
  /** What lies open: tabs and series open at once, whatever becomes of the plan that was tapped in them. */
  const place = ref<PlanPosition>({ top: 0, series: 0, plan: 0 })
  const series = computed(() => tabs.value[place.value.top]?.child ?? [])
  const plans = computed(() => series.value[place.value.series]?.plans ?? [])
  /** While it loads, everything else still belongs to the plan before. */
  const loading = shallowRef<Task>()
  const isPlanLoading = computed(() => loading.value !== undefined)
  /** The one on screen; where nothing is, the one that was tapped last. */
  const current = shallowRef<OpenPlan>()

  const schemes = computed(() => current.value?.schemes ?? [])
  const schemeIndex = ref(0)
  const scheme = computed(() => schemes.value[schemeIndex.value])
  const picturesOf = (plan: OpenPlan | undefined, scheme: number) =>
    plan?.schemes[scheme]?.productColor?.[0]?.productColorImage ?? []
  const titlesOf = (plan: OpenPlan | undefined, scheme: number) =>
    viewTitles(picturesOf(plan, scheme), edition.views.titles)
  const viewpoints = computed(() => titlesOf(current.value, schemeIndex.value))
  const viewpoint = ref(0)
  /** The viewpoint on screen, which the next scheme keeps. */
  let shownView: { title: string | undefined; index: number } | undefined

  /** What staff see again after a picture from another viewpoint, while it loads. */
  let returningTo: SchemeView | undefined

  /** The scheme is on screen, so its name may be read. */
  const isSchemeShown = ref(false)
  /** Staff haven't chosen a scheme yet and are shown where. */
  const isHinted = ref(false)
  /** From the first plan with colour zones on, and then for good. */
  const hasSavedLooks = ref(false)

  /** From the car's plans to the first picture; where one didn't come, it is asked for once more. */
  async function open(task: Task) {
    if (current.value) return showAgain(task)
    failure.value = undefined
    const answer = await ask('getVrPlan', { product_id: host.productId() }, task)
    if (!task.isCurrent()) return
    const isFirst = tabs.value.length === 0
    tabs.value = offeredTops((answer.ok && answer.data) || [])
    if (tabs.value.length === 0) {
      failure.value = answer.ok ? { nothing: NO_PLANS } : { reason: failureReason(answer) }
      // That no answer came stands on the empty page.
      if (!answer.ok && answer.reason === 'lost') return task.stop('')
      const word = edition.start.treeFailure === 'fixed' ? '' : answer.msg
      return task.stop((!answer.ok && word) || NO_PLANS)
    }
    isHinted.value = true
    const { vanPlanId } = host.launch()
    const found = isFirst && vanPlanId ? findPlan(tabs.value, vanPlanId) : undefined
    await openPlan(task, found ?? place.value, false)
  }

  function showAgain(task: Task) {
    taps.cancel()
    const isMarked = plans.value[place.value.plan] === current.value?.plan && scheme.value
    return isMarked
      ? showScheme(task, schemeIndex.value, { isChosen: true, view: viewpoint.value })
      : openPlan(task, place.value)
  }

  /** A tab or series opens with its first plan; the one that holds the plan on screen opens as it was left. */
  function openList(to: PlanPosition, isSame: (at: PlanPosition) => boolean) {
    const applied = !interceptView && panorama.shown === 'tiles' ? current.value?.place : undefined
    if (!applied || !isSame(applied) || isSame(place.value)) return goTo(to)
    taskRunner.end()
    place.value = applied
  }

  const goTo = (to: PlanPosition) => {
    // A pending tap belongs to the plan that is being left.
    taps.cancel()
    return taskRunner.run((task) => openPlan(task, to))
  }

  async function openPlan(task: Task, to: PlanPosition, isChosen = true) {
    const before = series.value[place.value.series]
    failure.value = undefined
    place.value = to
    loading.value = undefined
    prices.loadPlans(plans.value, !current.value || series.value[to.series] !== before)
    if (series.value.length === 0) {
      failure.value = { nothing: NO_SERIES }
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

  /** What is on screen stays as a whole until the plan's first scheme is there. */
  async function showPlan(task: Task, to: PlanPosition, plan: VrPlan, isChosen: boolean) {
    const offer = await loadOffer(task, plan)
    if (!task.isCurrent()) return
    if (!offer) {
      failure.value = REFUSED
      // Staff cut plan after plan, and go on where they were.
      if (interceptView) place.value = current.value?.place ?? to
      return
    }
    const { parts } = offer
    const next: OpenPlan = {
      place: to,
      top: tabs.value[to.top]!,
      series: series.value[to.series]!,
      plan,
      views: parts.views?.length ? parts.views : [DEFAULT_VIEW],
      ...offer,
    }
    const isReplacing = panorama.shown !== 'nothing'
    if (next.schemes.length > 0) return showScheme(task, 0, { plan: next, isChosen, isReplacing })
    if (isReplacing && !interceptView) return
    wear({ plan: next, scheme: 0, viewpoint: 0 })
    failure.value = { nothing: NO_SCHEMES }
  }

  /** Parts and schemes of a plan, asked for together; without both answers a plan can't be opened. */
  async function loadOffer(task: Task, plan: VrPlan) {
    const body = { product_id: host.productId(), plan_id: plan.id }
    const askSchemes = () =>
      ask('getVrColors', { ...body, product_named: host.productNamed(), plan_named: plan.named }, task)
    const early = host.productNamed() ? askSchemes() : undefined
    const parts = task.dataOrStop(await ask('getVrPartsAndOthers', body, task))
    if (!parts) return
    host.onProductLoaded?.(parts.product)
    task.showLoading('加载中')
    const offered = task.dataOrStop(await (early ?? askSchemes()))
    if (!offered) return
    const schemes = offered.filter((color) => color.productColor?.[0])
    if (schemes.length === 0) task.stop(NO_SCHEMES)
    return { parts, schemes }
  }

  /** Marks what a picture shows: plan, scheme and viewpoint at once. */
  function wear({ plan, scheme, viewpoint: view }: SchemeView) {
    if (plan !== current.value) {
      frame.isTrayOpen = false
      isSchemeShown.value = false
    }
    current.value = plan
    if (Number(plan.plan.is_hue) === 1) hasSavedLooks.value = true
    look.clear()
    schemeIndex.value = scheme
    viewpoint.value = view
  }

  /** Shows a scheme from the viewpoint that was on screen; a view that was empty starts with the first one. */
  async function showScheme(
    task: Task,
    scheme: number,
    {
      plan = current.value,
      fromFirstView = false,
      view,
      ...how
    }: { plan?: OpenPlan; fromFirstView?: boolean; view?: number } & ShowOptions = {},
  ) {
    if (!plan) return
    const isStart = fromFirstView || panorama.shown === 'nothing' || !shownView
    if (panorama.shown !== 'nothing') isHinted.value = false
    const titles = titlesOf(plan, scheme)
    const viewpoint =
      view ??
      (isStart
        ? viewOrFirst(edition.views.first, titles.length)
        : keepView(titles, shownView!, edition.views.keep))
    await show(task, { plan, scheme, viewpoint }, how)
  }

  /** The car's viewpoint from which a scheme's was photographed; staff know both by other names. */
  function ownView({ plan, scheme, viewpoint }: SchemeView): VrView | undefined {
    const title = picturesOf(plan, scheme)[viewpoint]?.view_title
    return plan.views.find(({ view }) => view.title === title) ?? plan.views[viewpoint]
  }

  /** Marks follow the picture. */
  async function load(to: SchemeView): Promise<LoadResult> {
    const { plan, parts, schemes } = to.plan
    const end = await panorama.showTiles({
      ...tileView(paths.scheme(plan.id, schemes[to.scheme]!.id), to.viewpoint),
      bare: paths.originalInterior(ownView(to)),
      mask: paths.mask(parts.product),
    })
    if (end === 'shown') wear(to)
    return end
  }

  /** For a picture of the scheme from a given viewpoint; nothing where staff see it from there. */
  function otherViewpoint(wanted: number): OtherViewpoint | undefined {
    const plan = current.value
    if (frame.menu !== 'plans' || !plan) return
    const own = returningTo ?? { plan, scheme: schemeIndex.value, viewpoint: viewpoint.value }
    const other = { ...own, viewpoint: viewOrFirst(wanted, viewpoints.value.length) }
    if (other.viewpoint === own.viewpoint) return
    let isMissing = false
    return {
      async show() {
        const end = await load(other)
        isMissing = end === 'failed'
        return end
      },
      async putBack() {
        if (isMissing) return
        returningTo = own
        await load(own)
        if (returningTo === own) returningTo = undefined
      },
    }
  }

  async function show(task: Task, to: SchemeView, { isChosen = false, isReplacing = false }: ShowOptions) {
    const { schemes } = to.plan
    const color = schemes[to.scheme]
    const noteView = () =>
      (shownView = { title: titlesOf(to.plan, to.scheme)[to.viewpoint], index: to.viewpoint })

    failure.value = undefined
    // Where staff cut panoramas a marked view may be cut in place of being shown: there the marks lead.
    if (interceptView) wear(to)
    if (color && interceptView?.(isChosen)) return void noteView()
    if (!color || !hasPictures(color.productColor?.[0])) {
      const nothing = schemes.length > 0 ? NO_PICTURE : NO_SCHEMES
      wear(to)
      panorama.clear()
      failure.value = { nothing }
      return task.stop(nothing)
    }
    task.showLoading('加载中')
    const end = await load(to)
    if (end === 'shown') {
      noteView()
      isSchemeShown.value = true
      if (edition.views.colorTitle === 'toast') ui.toast(color.title, 4000)
    } else if (end === 'failed' && task.isCurrent()) {
      task.stop(NOT_LOADED)
      if (isReplacing && panorama.shown === 'tiles') return
      wear(to)
      panorama.clear()
      failure.value = REFUSED
    }
  }

  return reactive({
    tabs,
    failure: computed(() =>
      frame.menu === 'plans' && panorama.shown === 'nothing' ? failure.value : undefined,
    ),
    place,
    series,
    plans,
    /** The plan on screen, among those that lie open. */
    markedPlan: computed(() =>
      interceptView ? place.value.plan : plans.value.indexOf(current.value?.plan as VrPlan),
    ),
    /** The one that was tapped and is on its way. */
    loadingPlan: computed(() => (isPlanLoading.value ? place.value.plan : -1)),
    isPlanLoading,
    current,
    schemes,
    schemeIndex,
    scheme,
    viewpoints,
    viewpoint,
    isSchemeShown,
    isHinted,
    hasSavedLooks,

    open,
    showScheme,
    otherViewpoint,
    /** Marks an entry; of another plan the schemes are fetched first. False when they didn't come. */
    async mark(to: PlanPosition, scheme: number, view: number) {
      const isThere = () =>
        (['top', 'series', 'plan'] as const).every((level) => place.value[level] === to[level])
      if (!isThere()) await goTo(to)
      if (!isThere()) return false
      schemeIndex.value = scheme
      viewpoint.value = view
      return true
    },
    chooseTab: (index: number) => openList({ top: index, series: 0, plan: 0 }, ({ top }) => top === index),
    chooseSeries(index: number) {
      const { top } = place.value
      return openList({ top, series: index, plan: 0 }, (at) => at.top === top && at.series === index)
    },
    choosePlan: (index: number) => goTo({ ...place.value, plan: index }),
    chooseScheme(index: number) {
      if (isPlanLoading.value) return
      taps.tap('scheme', index, () => {
        isHinted.value = false
        frame.isTrayOpen = false
        return taskRunner.run((task) => showScheme(task, index, { isChosen: true, isReplacing: true }))
      })
    },
    chooseViewpoint(index: number) {
      if (isPlanLoading.value) return
      taps.tap('viewpoint', index, () => {
        // Where staff cut panoramas, what is marked may be another than what is shown; elsewhere it may be missing.
        const isShown = index === viewpoint.value && !returningTo && panorama.shown !== 'nothing'
        if (isShown && !interceptView) return
        const to = { plan: current.value!, scheme: schemeIndex.value, viewpoint: index }
        return taskRunner.run((task) => show(task, to, { isChosen: true, isReplacing: true }))
      })
    },
  })
}
export type PlanTree = ReturnType<typeof usePlanTree>
