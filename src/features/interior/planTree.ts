import { computed, reactive, ref, shallowRef } from 'vue'
import type { Task, TaskLine } from '@/editor/taskLine'
import type { Trouble } from '@/editor/ui'
import type { Desk } from './desk'
import type { Frame, Taps } from './frame'
import type { Look } from './look'
import { NO_PICTURE, type Panorama } from './panorama'
import { tileView } from './paths'
import type { InteriorPrices } from './prices'
import { findPlan, hasPictures, keepView, offeredTops, type PlanPlace, viewTitles } from './rules'
import type { BestColor, VrParts, VrPlan, VrPlanSeries, VrPlanTop, VrView } from './types'

const NO_PLANS = '该车型暂无方案数据'
const NO_SERIES = '该分类暂无数据'
export const NO_SCHEMES = '该方案暂无配色'
const REFUSED: Trouble = { why: 'refused' }
const DEFAULT_VIEW: VrView = { view: { id: 116, title: '主驾', named: 'zj' } }

/** The plan whose schemes are on offer, with everything that belongs to it. */
interface CurrentPlan {
  place: PlanPlace
  top: VrPlanTop
  series: VrPlanSeries
  plan: VrPlan
  parts: VrParts
  views: VrView[]
}

/** What a picture shows: one of the plan's schemes, from one of its viewpoints. */
interface Sight {
  scheme: number
  viewpoint: number
}
interface Manner {
  /** By staff, or by a walk through all of them; else the page shows it by itself. */
  isChosen?: boolean
  /** When pictures are missing, what is on screen stays chosen. */
  isReplacing?: boolean
}

interface Around {
  frame: Frame
  taps: Taps
  look: Look
  panorama: Panorama
  prices: InteriorPrices
  line: TaskLine
}

/** The road from the car's plans to a picture: tab, series, plan, colour scheme, viewpoint. */
export function usePlanTree({ ask, host, ui, edition, paths, takesView }: Desk, around: Around) {
  const { frame, taps, look, panorama, prices, line } = around
  const tabs = shallowRef<VrPlanTop[]>([])
  /** Why the plans have left the screen empty. */
  const trouble = shallowRef<Trouble>()
  const place = ref<PlanPlace>({ top: 0, series: 0, plan: 0 })
  const series = computed(() => tabs.value[place.value.top]?.child ?? [])
  const plans = computed(() => series.value[place.value.series]?.plans ?? [])
  /** While it loads, what is on screen still belongs to the plan before. */
  const loading = shallowRef<Task>()
  const isPlanLoading = computed(() => loading.value !== undefined)
  const current = shallowRef<CurrentPlan>()

  const schemes = shallowRef<BestColor[]>([])
  const schemeIndex = ref(0)
  const scheme = computed(() => schemes.value[schemeIndex.value])
  const picturesOf = (index: number) => schemes.value[index]?.productColor?.[0]?.productColorImage ?? []
  const titlesOf = (index: number) => viewTitles(picturesOf(index), edition.views.titles)
  const viewpoints = computed(() => titlesOf(schemeIndex.value))
  const viewpoint = ref(0)
  /** The viewpoint on screen, which the next scheme keeps. */
  let shownView: { title: string | undefined; index: number } | undefined

  /** The scheme is on screen, so its name may be read. */
  const isSchemeShown = ref(false)
  /** Staff haven't chosen a scheme yet and are shown where. */
  const isHinted = ref(false)
  /** From the first plan with colour zones on, and then for good. */
  const hasSavedLooks = ref(false)

  async function open(task: Task) {
    trouble.value = undefined
    const answer = await ask('getVrPlan', { product_id: host.productId() }, task)
    if (!task.isCurrent()) return
    tabs.value = offeredTops((answer.ok && answer.data) || [])
    if (tabs.value.length === 0) {
      trouble.value = answer.ok ? { nothing: NO_PLANS } : REFUSED
      const word = edition.start.treeFailure === 'fixed' ? '' : answer.msg
      return task.stop((!answer.ok && word) || NO_PLANS)
    }
    isHinted.value = true
    const { vanPlanId } = host.launch()
    const found = vanPlanId ? findPlan(tabs.value, vanPlanId) : undefined
    await openPlan(task, found ?? { top: 0, series: 0, plan: 0 }, false)
  }

  const goTo = (to: PlanPlace) => {
    // A pending tap belongs to the plan that is being left.
    taps.cancel()
    return line.run((task) => openPlan(task, to))
  }

  async function openPlan(task: Task, to: PlanPlace, isChosen = true) {
    const before = series.value[place.value.series]
    trouble.value = undefined
    place.value = to
    loading.value = undefined
    if (!current.value || series.value[to.series] !== before) prices.loadPlans(plans.value)
    if (series.value.length === 0) {
      trouble.value = { nothing: NO_SERIES }
      return task.stop(NO_SERIES)
    }
    const plan = plans.value[to.plan]
    if (!plan) return
    loading.value = task
    const offer = await loadOffer(task, plan)
    if (loading.value === task) loading.value = undefined
    if (!task.isCurrent()) return
    if (!offer) {
      trouble.value = REFUSED
      place.value = current.value?.place ?? to
      return
    }
    const { parts } = offer
    current.value = {
      place: to,
      top: tabs.value[to.top]!,
      series: series.value[to.series]!,
      plan,
      parts,
      views: parts.views?.length ? parts.views : [DEFAULT_VIEW],
    }
    if (Number(plan.is_hue) === 1) hasSavedLooks.value = true
    look.clear()
    frame.isTrayOpen = false
    isSchemeShown.value = false
    schemes.value = offer.schemes
    schemeIndex.value = 0
    if (offer.schemes.length > 0) await showScheme(task, 0, { isChosen })
    else trouble.value = { nothing: NO_SCHEMES }
  }

  /** Parts and schemes of a plan, asked for together; without both answers a plan can't be opened. */
  async function loadOffer(task: Task, plan: VrPlan) {
    const body = { product_id: host.productId(), plan_id: plan.id }
    const askSchemes = () =>
      ask('getVrColors', { ...body, product_named: host.productNamed(), plan_named: plan.named }, task)
    const early = host.productNamed() ? askSchemes() : undefined
    const parts = task.take(await ask('getVrPartsAndOthers', body, task))
    if (!parts) return
    host.meet?.(parts.product)
    task.busy('加载中')
    const offered = task.take(await (early ?? askSchemes()))
    if (!offered) return
    const schemes = offered.filter((color) => color.productColor?.[0])
    if (schemes.length === 0) task.stop(NO_SCHEMES)
    return { parts, schemes }
  }

  /** Shows a scheme from the viewpoint that was on screen; a view that was empty starts with the first one. */
  function showScheme(
    task: Task,
    scheme: number,
    { fromFirstView = false, view, ...how }: { fromFirstView?: boolean; view?: number } & Manner = {},
  ) {
    const isStart = fromFirstView || panorama.shown === 'nothing' || !shownView
    if (panorama.shown !== 'nothing') isHinted.value = false
    const viewpoint =
      view ??
      (isStart ? (edition.views.first ?? 0) : keepView(titlesOf(scheme), shownView!, edition.views.keep))
    return show(task, { scheme, viewpoint }, how)
  }

  /** The car's viewpoint from which a scheme's was photographed; staff know both by other names. */
  function ownView({ scheme, viewpoint }: Sight): VrView | undefined {
    const { views } = current.value!
    const title = picturesOf(scheme)[viewpoint]?.view_title
    return views.find(({ view }) => view.title === title) ?? views[viewpoint]
  }

  async function show(task: Task, to: Sight, { isChosen = false, isReplacing = false }: Manner) {
    const plan = current.value
    const color = schemes.value[to.scheme]
    const mark = () => {
      look.clear()
      schemeIndex.value = to.scheme
      viewpoint.value = to.viewpoint
    }
    const noteView = () => (shownView = { title: titlesOf(to.scheme)[to.viewpoint], index: to.viewpoint })

    trouble.value = undefined
    // Where staff cut panoramas a marked view may be cut in place of being shown: there the marks lead.
    if (takesView) mark()
    if (plan && color && takesView?.(isChosen)) return void noteView()
    if (!plan || !color || !hasPictures(color.productColor?.[0])) {
      mark()
      panorama.clear()
      trouble.value = { nothing: NO_PICTURE }
      return task.stop(NO_PICTURE)
    }
    task.busy('加载中')
    const end = await panorama.showTiles({
      ...tileView(paths.scheme(plan.plan.id, color.id), to.viewpoint),
      bare: paths.bareInterior(ownView(to)),
      mask: paths.mask(plan.parts.product),
    })
    if (end === 'shown') {
      mark()
      noteView()
      isSchemeShown.value = true
      if (edition.views.colorTitle === 'toast') ui.toast(color.title, 4000)
    } else if (end === 'failed' && task.isCurrent()) {
      task.stop(NO_PICTURE)
      if (isReplacing && panorama.shown === 'tiles') return
      mark()
      panorama.clear()
      trouble.value = REFUSED
    }
  }

  return reactive({
    tabs,
    trouble: computed(() =>
      frame.menu === 'plans' && panorama.shown === 'nothing' ? trouble.value : undefined,
    ),
    place,
    series,
    plans,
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
    /** Asks once more for the pictures of what is marked. */
    showAgain: () =>
      line.run((task) =>
        scheme.value
          ? showScheme(task, schemeIndex.value, { isChosen: true, view: viewpoint.value })
          : task.stop(NO_SCHEMES),
      ),
    /** Marks an entry; of another plan the schemes are fetched first. False when they didn't come. */
    async mark(to: PlanPlace, scheme: number, view: number) {
      const isThere = () =>
        (['top', 'series', 'plan'] as const).every((level) => place.value[level] === to[level])
      if (!isThere()) await goTo(to)
      if (!isThere()) return false
      schemeIndex.value = scheme
      viewpoint.value = view
      return true
    },
    chooseTab: (index: number) => goTo({ top: index, series: 0, plan: 0 }),
    chooseSeries: (index: number) => goTo({ ...place.value, series: index, plan: 0 }),
    choosePlan: (index: number) => goTo({ ...place.value, plan: index }),
    chooseScheme(index: number) {
      if (isPlanLoading.value) return
      taps.tap('scheme', index, () => {
        isHinted.value = false
        frame.isTrayOpen = false
        return line.run((task) => showScheme(task, index, { isChosen: true, isReplacing: true }))
      })
    },
    chooseViewpoint(index: number) {
      if (isPlanLoading.value) return
      taps.tap('viewpoint', index, () => {
        // Where staff cut panoramas, what is marked may be another than what is shown; elsewhere it may be missing.
        if (index === viewpoint.value && !takesView && panorama.shown !== 'nothing') return
        const to = { scheme: schemeIndex.value, viewpoint: index }
        return line.run((task) => show(task, to, { isChosen: true, isReplacing: true }))
      })
    },
  })
}
export type PlanTree = ReturnType<typeof usePlanTree>
