import { reactive } from 'vue'
import { type Task, taskLine } from '@/editor/taskLine'
import type { CameraPose } from '@/engine/panorama/types'
import { wordOf } from '@/net/reply'
import type { Desk } from './desk'
import type { Diy, SaveColorCard } from './diy'
import { type Frame, HueMenu } from './frame'
import { type LookArchive, NOT_SAVED } from './lookArchive'
import type { PlanTree } from './planTree'
import type { Share } from './share'
import type { MyPlan } from './types'
import type { Zones } from './zones'

const COVER_POSE: CameraPose = {
  position: { x: 0.996511632623533, y: -0.5500006084357589, z: 0.8930220483755481 },
  fov: 90,
}
export const TITLE_LENGTH = 10

interface Around {
  frame: Frame
  tree: PlanTree
  zones: Zones
  diy: Diy
  share: Share
  archive: LookArchive
}

/** "保存方案": keeps the look on screen as a colour of one of the account's own plans. */
export function useSavePanel({ ask, engine, ui }: Desk, around: Around) {
  const { frame, tree, zones, diy, share, archive } = around
  const line = taskLine(ui)

  const panel = reactive({
    show: false,
    /** 0 a new plan, 1 a plan that is there. */
    type: 0 as 0 | 1,
    /** Within the second tab: 0 choose the plan, 1 name the colour. */
    saveUsePlanType: 0 as 0 | 1,
    plans: [] as MyPlan[],
    plans_index: 0,
    colors: [] as SaveColorCard[],
    /** Up to two cards stand for the colour; -1 is an empty place. */
    colors_index_0: -1,
    colors_index_1: -1,
    new_plan: { title: '' },
    new_color: { title: '' },
  })

  const clearCards = () => Object.assign(panel, { colors_index_0: -1, colors_index_1: -1 })
  const chosenCards = () =>
    [panel.colors_index_0, panel.colors_index_1].flatMap((index) => panel.colors[index] ?? [])

  async function getUserPlans(task: Task, newId?: number) {
    const body = { product_id: tree.current?.parts.product.id }
    const plans = task.take(await ask('getUserPlans', body, task))
    if (!plans) return
    panel.plans = plans.filter((plan) => plan.planSeries?.parent?.id === tree.current?.top.id)
    panel.saveUsePlanType = 0
    if (panel.plans.length === 0) {
      panel.type = 0
      return task.stop('暂无方案，请先创建方案')
    }
    panel.type = 1
    panel.colors =
      frame.menusIndex === HueMenu
        ? zones.chosenColors.map(({ hue_id, image_path, title }) => ({
            id: String(hue_id),
            image_path,
            named: title,
          }))
        : diy.colors
    clearCards()
    const at = panel.plans.findIndex(({ id }) => id === newId)
    if (at >= 0) choosePlan(at)
  }

  function toNewPlan() {
    // Plans that are still asked for would turn to the other tab.
    line.end()
    Object.assign(panel, { type: 0, saveUsePlanType: 0 })
  }

  function choosePlan(index: number) {
    panel.plans_index = index
    panel.saveUsePlanType = 1
  }

  async function createPlan(task: Task) {
    const title = panel.new_plan.title.trim()
    if (!title) return task.stop('请输入方案名称')
    if (title.length < 2) return task.stop('最少输入两个字')
    task.busy('获取封面图中')
    engine.pose(COVER_POSE)
    const picture = { image: await engine.snapshot('cover'), database: 1 }
    const cover = task.take(await ask('base64ToImage', picture), NOT_SAVED)
    if (!cover) return
    if (typeof cover === 'string') return task.stop(NOT_SAVED)
    const body = {
      product_id: tree.current?.parts.product.id,
      title,
      image: cover.id,
      plan_series_id: tree.current?.plan.plan_series_id,
    }
    const plan = task.take(await ask('createUserPlan', body), NOT_SAVED)
    if (!plan) return
    task.stop('方案新增成功')
    panel.new_plan.title = ''
    await getUserPlans(task, plan.id)
  }

  async function createColor(task: Task) {
    const plan = panel.plans[panel.plans_index]
    const title = panel.new_color.title.trim()
    if (!plan) return task.stop('请先创建方案')
    if (!title) return task.stop('请输入配色名称')
    const cards = chosenCards()
    if (cards.length === 0) return task.stop('请选择色卡')
    task.progress('合成图片中 ')
    const imgs = JSON.stringify(cards.map((card) => card.image_path))
    const color = task.take(await ask('createUserPlanColor', { plan_id: plan.id, title, imgs }), NOT_SAVED)
    if (!color) return
    Object.assign(panel, { show: false, saveUsePlanType: 0 })
    panel.new_color.title = ''
    clearCards()

    const shared = await share.createShare(task)
    if (!shared) return
    const end = await archive.store(task, shared, share.lookOnScreen())
    if (end === 'notPacked') {
      task.stop(NOT_SAVED)
      await ask('deleteUserPlanColor', { ids: color.id })
    }
    if (end !== 'stored') return
    const linked = await ask('editUserPlanColor', { share_id: shared.id, id: color.id })
    if (!linked.ok) return task.stop(wordOf(linked, NOT_SAVED))
    task.uncover()
    ui.toast('已保存到我的方案', 3000)
  }

  return Object.assign(panel, {
    open() {
      panel.show = true
      toNewPlan()
    },
    close: () => (panel.show = false),
    setUserPlanType: (type: 0 | 1) => (type === 0 ? toNewPlan() : line.run((task) => getUserPlans(task))),
    choosePlan,
    backToPlans: () => (panel.saveUsePlanType = 0),
    /** A tap on a chosen card frees its place; a third card takes the place of the second. */
    setUserPlanColorsIndex(index: number) {
      if (panel.colors_index_0 === index) panel.colors_index_0 = -1
      else if (panel.colors_index_1 === index) panel.colors_index_1 = -1
      else if (panel.colors_index_0 < 0) panel.colors_index_0 = index
      else panel.colors_index_1 = index
    },
    userPlanEnter: () => line.run(panel.type === 0 ? createPlan : createColor),
  })
}
export type SavePanel = ReturnType<typeof useSavePanel>
