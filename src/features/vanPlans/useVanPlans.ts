import { computed, reactive } from 'vue'
import { createTaskRunner } from '@/editor/taskRunner'
import type { EditorUi } from '@/editor/ui'
import type { CarEngine } from '@/engine/model/types'
import type { Ask } from '@/net/ask'
import { type MpvClassNode, type MpvColorCard, Side, type SidePlan } from './types'

interface Options {
  engine: Pick<CarEngine, 'paint'>
  ask: Ask
  ui: EditorUi
  product_id: string
}

const NAMES = { [Side.outside]: '外观', [Side.inside]: '内饰' }

/**
 * State and actions for the plans of a van, with their colors, for exterior and interior, and for its tree of parts.
 */
export function useVanPlans({ engine, ask, ui, product_id }: Options) {
  /** Each side has its own task runner, so that opening the other side doesn't cancel its loading. */
  const createSide = (view_type: Side) => ({
    view_type,
    name: NAMES[view_type],
    taskRunner: createTaskRunner(ui, {
      /** Before the van's first plan is open, the back key leaves the page. */
      get isCancelledByBackKey(): boolean {
        return sides[Side.outside].plan >= 0
      },
    }),
    plans: [] as SidePlan[],
    /** True if the list of plans has loaded, even if it is empty. */
    isLoaded: false,
    plan: -1,
    cards: [] as MpvColorCard[],
  })
  const sides = reactive({ [Side.outside]: createSide(Side.outside), [Side.inside]: createSide(Side.inside) })

  const van = reactive({
    planType: Side.outside as Side,
    isListShown: true,
    isDiy: false,
    tree: [] as MpvClassNode[],
    tab: 0,
    part: 0,
    arePartsOpen: true,
    /** Id of the applied color. It may belong to a plan that isn't open. */
    colorId: undefined as number | undefined,
  })
  const side = computed(() => sides[van.planType])
  const card = computed(() => side.value.cards.findIndex(({ id }) => id === van.colorId))
  const parts = computed(() => van.tree[van.tab]?.child ?? [])
  const treeTaskRunner = createTaskRunner(ui, { isCancelledByBackKey: true })

  function loadPlans(view_type: Side) {
    const sidePlans = sides[view_type]
    return sidePlans.taskRunner.run(async (task) => {
      task.showLoading('加载中')
      const plans = task.dataOrStop(await ask('getMpvPlans', { product_id, view_type }, task))
      if (!plans) return
      sidePlans.plans = Array.isArray(plans) ? plans : []
      sidePlans.isLoaded = true
      task.closeLoading()
      if (sidePlans.plans.length) void setPlan(0, view_type)
      else task.stop(`${sidePlans.name}暂无方案`)
    })
  }

  /** Loads the colors of a plan. If that fails, the plan isn't selected and can be tapped again. */
  function setPlan(index: number, view_type = van.planType) {
    const sidePlans = sides[view_type]
    const plan = sidePlans.plans[index]
    if (!plan || index === sidePlans.plan) return
    return sidePlans.taskRunner.run(async (task) => {
      task.showLoading('加载中')
      const cards = task.dataOrStop(await ask('getMpvColors', { product_id, plan_id: plan.id }, task))
      if (!cards) return
      sidePlans.plan = index
      sidePlans.cards = cards
      if (!cards.length) task.stop('暂无配色')
    })
  }

  function setBestColor(index: number) {
    const card = side.value.cards[index]
    if (!card || van.planType === Side.inside) return
    van.colorId = card.id
    engine.paint('carBody', card.color_hex1)
    void ask('getMpvAttrColorGroup', { product_color_id: card.id }, { isQuiet: true })
  }

  function switchSide() {
    van.isListShown = true
    van.planType = van.planType === Side.outside ? Side.inside : Side.outside
    if (side.value.plans.length) return
    if (van.planType === Side.inside || !side.value.isLoaded) void loadPlans(van.planType)
    else ui.toast('外观暂无方案')
  }

  function setTab(index: number) {
    van.tab = index
    van.part = 0
  }

  function openDiy() {
    return treeTaskRunner.run(async (task) => {
      // If staff cancel the loading, return to the plans.
      task.signal.addEventListener('abort', () => (van.isDiy = false))
      van.isDiy = true
      van.tree = []
      setTab(0)
      task.showLoading('加载中')
      const params = { product_id, view_type: van.planType }
      van.tree = task.dataOrStop(await ask('getMpvClassTree', params, task)) ?? []
    })
  }

  return reactive({
    van,
    side,
    /** Index of the applied color in the open list, or -1. */
    card,
    parts,
    planTitle: computed(() => side.value.plans[side.value.plan]?.title || `${side.value.name}DIY`),
    loadPlans,
    /** Shows or hides the list of plans. Loads it again if that failed before. */
    togglePlanList() {
      if (side.value.isLoaded) van.isListShown = !van.isListShown
      else void loadPlans(van.planType)
    },
    setPlan,
    setBestColor,
    switchSide,
    openDiy,
    setTab,
    setPart(index: number) {
      if (index === van.part) van.arePartsOpen = !van.arePartsOpen
      else van.part = index
    },
    async leaveDiy() {
      const content = '返回DIY定制效果将消失，是否返回'
      if (await ui.confirm({ title: '返回方案', content, enter: '返回' })) van.isDiy = false
    },
  })
}
export type VanPlans = ReturnType<typeof useVanPlans>
