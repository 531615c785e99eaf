import { computed, reactive, ref, shallowRef } from 'vue'
import type { Task, TaskLine } from '@/editor/taskLine'
import type { Desk } from './desk'
import type { Frame, Taps } from './frame'
import type { Look } from './look'
import { NO_PICTURE, type Panorama } from './panorama'
import { tileView } from './paths'
import type { InteriorPrices } from './prices'
import { findPlan, hasPictures, keepView, offeredTops, type PlanPlace, viewTitles } from './rules'
import type { BestColor, VrParts, VrPlan, VrPlanSeries, VrPlanTop, VrView } from './types'

const NO_PLANS = '该车型暂无方案数据'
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

interface Around {
  frame: Frame
  taps: Taps
  look: Look
  panorama: Panorama
  prices: InteriorPrices
  line: TaskLine
}

/** The road from the car's plans to a picture: tab, series, plan, colour scheme, viewpoint. */
export function usePlanTree({ ask, host, edition, paths, takesView }: Desk, around: Around) {
  const { frame, taps, look, panorama, prices, line } = around
  const plansTop = shallowRef<VrPlanTop[]>([])
  const place = ref<PlanPlace>({ top: 0, series: 0, plan: 0 })
  const planMtls = computed(() => plansTop.value[place.value.top]?.child ?? [])
  const vrPlans = computed(() => planMtls.value[place.value.series]?.plans ?? [])
  /** While it loads, what is on screen still belongs to the plan before. */
  const loading = shallowRef<Task>()
  const isPlanLoading = computed(() => loading.value !== undefined)
  const current = shallowRef<CurrentPlan>()

  const bestColor = shallowRef<BestColor[]>([])
  const bestColorIndex = ref(0)
  const scheme = computed(() => bestColor.value[bestColorIndex.value])
  const visual = computed(() =>
    viewTitles(scheme.value?.productColor?.[0]?.productColorImage ?? [], edition.views.titles),
  )
  const visual_index = ref(0)
  /** The viewpoint on screen, which the next scheme keeps. */
  let shownView: { title: string | undefined; index: number } | undefined

  const showPlanColorTitle = ref(false)
  const firstTipsImg = ref(false)
  /** From the first plan with colour zones on, and then for good. */
  const myPlanShow = ref(false)

  async function getVrPlan(task: Task) {
    const answer = await ask('getVrPlan', { product_id: host.productId() }, task)
    if (!task.isCurrent()) return
    plansTop.value = offeredTops((answer.ok && answer.data) || [])
    if (plansTop.value.length === 0) {
      const word = edition.start.treeFailure === 'fixed' ? '' : answer.msg
      return task.stop((!answer.ok && word) || NO_PLANS)
    }
    firstTipsImg.value = true
    const { vanPlanId } = host.launch()
    const found = vanPlanId ? findPlan(plansTop.value, vanPlanId) : undefined
    await openPlan(task, found ?? { top: 0, series: 0, plan: 0 }, false)
  }

  const choosePlan = (to: PlanPlace) => {
    // A pending tap belongs to the plan that is being left.
    taps.cancel()
    return line.run((task) => openPlan(task, to))
  }

  async function openPlan(task: Task, to: PlanPlace, isChosen = true) {
    const series = planMtls.value[place.value.series]
    place.value = to
    loading.value = undefined
    if (!current.value || planMtls.value[to.series] !== series) prices.loadPlans(vrPlans.value)
    if (planMtls.value.length === 0) return task.stop('该分类暂无数据')
    const plan = vrPlans.value[to.plan]
    if (!plan) return
    loading.value = task
    const offer = await loadOffer(task, plan)
    if (loading.value === task) loading.value = undefined
    if (!task.isCurrent()) return
    if (!offer) {
      place.value = current.value?.place ?? to
      return
    }
    const { parts, schemes } = offer
    current.value = {
      place: to,
      top: plansTop.value[to.top]!,
      series: planMtls.value[to.series]!,
      plan,
      parts,
      views: parts.views?.length ? parts.views : [DEFAULT_VIEW],
    }
    if (Number(plan.is_hue) === 1) myPlanShow.value = true
    look.clear()
    showPlanColorTitle.value = false
    bestColor.value = schemes
    bestColorIndex.value = 0
    if (schemes.length > 0) await showScheme(task, 0, { isChosen })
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
    if (schemes.length === 0) task.stop('该方案暂无配色')
    return { parts, schemes }
  }

  /**
   * Shows a scheme from the viewpoint that was on screen; a view that was empty starts with the first one.
   * `goBack`: when pictures are missing, the scheme before is still there and stays chosen.
   */
  async function showScheme(
    task: Task,
    index: number,
    { fromFirstView = false, goBack = false, isChosen = false, view = undefined as number | undefined } = {},
  ) {
    const before = { scheme: bestColorIndex.value, view: visual_index.value }
    const isStart = fromFirstView || panorama.shown === 'nothing' || !shownView
    if (panorama.shown !== 'nothing') firstTipsImg.value = false
    bestColorIndex.value = index
    visual_index.value =
      view ?? (isStart ? (edition.views.first ?? 0) : keepView(visual.value, shownView!, edition.views.keep))
    look.clear()
    await showView(task, isChosen, () => {
      if (!goBack) return false
      bestColorIndex.value = before.scheme
      visual_index.value = before.view
      return true
    })
  }

  /** `goBack` marks again what is still on screen, if it can. */
  async function showView(task: Task, isChosen: boolean, goBack: () => boolean) {
    const shown = current.value
    const color = scheme.value
    if (shown && color && takesView?.(isChosen)) {
      shownView = { title: visual.value[visual_index.value], index: visual_index.value }
      return
    }
    if (!shown || !color || !hasPictures(color.productColor?.[0])) {
      panorama.clear()
      return task.stop(NO_PICTURE)
    }
    task.busy('加载中')
    const folder = paths.scheme(shown.plan.id, color.id)
    const end = await panorama.showTiles({
      ...tileView(folder, visual_index.value),
      mask: paths.mask(shown.parts.product),
    })
    if (end === 'shown') {
      shownView = { title: visual.value[visual_index.value], index: visual_index.value }
      showPlanColorTitle.value = true
      if (edition.views.colorTitle === 'toast') task.stop(color.title, 4000)
    } else if (end === 'failed' && task.isCurrent()) {
      task.stop(NO_PICTURE)
      if (panorama.shown !== 'tiles' || !goBack()) panorama.clear()
    }
  }

  return reactive({
    plansTop,
    plansTop_index: computed(() => place.value.top),
    planMtls,
    planMtls_index: computed(() => place.value.series),
    showMtls: computed(() => planMtls.value.length > 1),
    vrPlans,
    plansIndex: computed(() => place.value.plan),
    isPlanLoading,
    current,
    bestColor,
    bestColorIndex,
    scheme,
    visual,
    visual_index,
    visualShow: computed(() => visual.value.length > 1),
    showPlanColorTitle,
    firstTipsImg,
    myPlanShow,

    getVrPlan,
    showScheme,
    place,
    /** Marks an entry; of another plan the schemes are fetched first. False when they didn't come. */
    async mark(to: PlanPlace, schemeIndex: number, viewIndex: number) {
      const isThere = () =>
        (['top', 'series', 'plan'] as const).every((level) => place.value[level] === to[level])
      if (!isThere()) await choosePlan(to)
      if (!isThere()) return false
      bestColorIndex.value = schemeIndex
      visual_index.value = viewIndex
      return true
    },
    setPlansTop: (index: number) => choosePlan({ top: index, series: 0, plan: 0 }),
    setPlanMtls: (index: number) => choosePlan({ ...place.value, series: index, plan: 0 }),
    setVrPlans: (index: number) => choosePlan({ ...place.value, plan: index }),
    setVrColors(index: number) {
      if (isPlanLoading.value) return
      taps.tap('scheme', index, () => {
        firstTipsImg.value = false
        frame.showMore = false
        void line.run((task) => showScheme(task, index, { goBack: true, isChosen: true }))
      })
    },
    setVisual(index: number) {
      if (isPlanLoading.value) return
      taps.tap('view', index, () => {
        if (index === visual_index.value) return
        const before = visual_index.value
        visual_index.value = index
        void line.run((task) =>
          showView(task, true, () => {
            visual_index.value = before
            return true
          }),
        )
      })
    },
  })
}
export type PlanTree = ReturnType<typeof usePlanTree>
