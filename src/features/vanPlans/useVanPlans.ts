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

/** A van's plans and their colours, outside and inside, and the tree of parts that can be looked through. */
export function useVanPlans({ engine, ask, ui, product_id }: Options) {
  /** Each side loads by itself: to look at the other one in the meantime ends nothing. */
  const sideOf = (view_type: Side) => ({
    view_type,
    name: NAMES[view_type],
    taskRunner: createTaskRunner(ui),
    plans: [] as SidePlan[],
    /** Its plans have come, even if there are none. */
    isKnown: false,
    plan: -1,
    cards: [] as MpvColorCard[],
  })
  const sides = reactive({ [Side.outside]: sideOf(Side.outside), [Side.inside]: sideOf(Side.inside) })

  const van = reactive({
    planType: Side.outside as Side,
    isListShown: true,
    isDiy: false,
    tree: [] as MpvClassNode[],
    top: 0,
    part: 0,
    arePartsOpen: true,
    /** The colour that the van wears, whichever plan is looked at. */
    colorId: undefined as number | undefined,
  })
  const side = computed(() => sides[van.planType])
  const card = computed(() => side.value.cards.findIndex(({ id }) => id === van.colorId))
  const parts = computed(() => van.tree[van.top]?.child ?? [])
  const treeTaskRunner = createTaskRunner(ui)

  function loadPlans(view_type: Side) {
    const own = sides[view_type]
    return own.taskRunner.run(async (task) => {
      task.showLoading('加载中')
      const plans = task.dataOrStop(await ask('getMpvPlans', { product_id, view_type }, task))
      if (!plans) return
      own.plans = Array.isArray(plans) ? plans : []
      own.isKnown = true
      task.closeLoading()
      if (own.plans.length) void setPlan(0, view_type)
      else task.stop(`${own.name}暂无方案`)
    })
  }

  /** Shows a plan's colours. A plan whose colours don't come isn't marked, and can be tapped again. */
  function setPlan(index: number, view_type = van.planType) {
    const own = sides[view_type]
    const plan = own.plans[index]
    if (!plan || index === own.plan) return
    return own.taskRunner.run(async (task) => {
      task.showLoading('加载中')
      const cards = task.dataOrStop(await ask('getMpvColors', { product_id, plan_id: plan.id }, task))
      if (!cards) return
      own.plan = index
      own.cards = cards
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
    if (van.planType === Side.inside || !side.value.isKnown) void loadPlans(van.planType)
    else ui.toast('外观暂无方案')
  }

  function setTop(index: number) {
    van.top = index
    van.part = 0
  }

  function openDiy() {
    van.isDiy = true
    van.tree = []
    setTop(0)
    return treeTaskRunner.run(async (task) => {
      task.showLoading('加载中')
      const question = { product_id, view_type: van.planType }
      van.tree = task.dataOrStop(await ask('getMpvClassTree', question, task)) ?? []
    })
  }

  return reactive({
    van,
    side,
    /** Where it stands among the colours on offer, or -1. */
    card,
    parts,
    planTitle: computed(() => side.value.plans[side.value.plan]?.title || `${side.value.name}DIY`),
    loadPlans,
    /** Folds the list of plans away or out; what didn't come is asked for again. */
    tapList() {
      if (side.value.isKnown) van.isListShown = !van.isListShown
      else void loadPlans(van.planType)
    },
    setPlan,
    setBestColor,
    switchSide,
    openDiy,
    setTop,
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
