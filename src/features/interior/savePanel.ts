import { reactive } from 'vue'
import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { CameraPose } from '@/engine/core/view'
import { type ApiFailure, isUnanswered, type ApiResult, requireData } from '@/net/apiResult'
import type { InteriorContext } from './editorContext'
import type { ColorSwatch, DiyLook } from './diyLook'
import type { PageState } from './pageState'
import { NOT_SAVED } from './lookArchive'
import type { Panorama } from './panorama'
import { NOT_LOADED, type PlanTree } from './planTree'
import { CANCELLED, type Share } from './share'
import type { MyPlan } from './types'
import type { Zones } from './zones'

const COVER_POSE: CameraPose = {
  position: { x: 0.996511632623533, y: -0.5500006084357589, z: 0.8930220483755481 },
  fov: 90,
}
export const TITLE_LENGTH = 10

interface SavePanelDeps {
  pageState: PageState
  panorama: Panorama
  tree: PlanTree
  zones: Zones
  diyLook: DiyLook
  share: Share
}

const failureMessage = ({ reason, msg, isReported }: ApiFailure) =>
  reason === 'refused' ? msg || NOT_SAVED : isReported ? NOT_SAVED : '保存失败，请检查网络'

/** "保存方案": saves the look on screen as a color of one of the account's own plans. */
export function useSavePanel({ ask, ui }: InteriorContext, deps: SavePanelDeps) {
  const { pageState, panorama, tree, zones, diyLook, share } = deps
  const taskRunner = createTaskRunner(ui, { isCancelledByBackKey: true })

  const panel = reactive({
    isOpen: false,
    /** Staff create or choose a plan first, then they name the color. */
    step: 'newPlan' as 'newPlan' | 'choosePlan' | 'color',
    plans: [] as MyPlan[],
    planIndex: 0,
    /** Text of the two input fields. */
    names: { plan: '', color: '' },
    cards: [] as ColorSwatch[],
    /** Indexes of the one or two cards that are the color's preview. -1: none. */
    chosenCards: [-1, -1],
  })
  /**
   * Ids of colors whose look isn't stored, with the task that created them. They can't be opened, so they are deleted
   * before the next try.
   */
  const unfinished = new Map<number, Task>()

  /** Loads the plans to choose from. A plan that was just created is chosen, even if the list doesn't arrive. */
  async function loadPlans(task: Task, newPlan?: MyPlan) {
    const body = { product_id: tree.current?.parts.product.id }
    // The message that the plan was created must stay readable, so a failed list shows none.
    const answer = await ask('getUserPlans', body, { signal: task.signal, isQuiet: !!newPlan })
    if (!task.isCurrent()) return
    const isMissing = !answer.ok || !answer.data?.length
    const plans = isMissing && newPlan ? [...panel.plans, newPlan] : task.dataOrStop(answer)
    if (!plans) return
    panel.plans = plans.filter((plan) => plan.planSeries?.parent?.id === tree.current?.top.id)
    panel.step = panel.plans.length > 0 ? 'choosePlan' : 'newPlan'
    if (panel.plans.length === 0) return task.stop('暂无方案，请先创建方案')
    panel.cards =
      pageState.menu === 'zones'
        ? zones.chosenColors.map(({ hue_id, image_path, title }) => ({
            id: String(hue_id),
            image_path,
            named: title,
          }))
        : diyLook.cards
    panel.chosenCards = [-1, -1]
    const at = panel.plans.findIndex(({ id }) => id === newPlan?.id)
    if (at >= 0) choosePlan(at)
  }

  function toNewPlan() {
    // A request for the plans may be running. Its response would switch back to the other tab.
    taskRunner.cancel()
    panel.step = 'newPlan'
  }

  function choosePlan(index: number) {
    panel.planIndex = index
    panel.step = 'color'
  }

  async function createPlan(task: Task) {
    const title = panel.names.plan.trim()
    if (!title) return task.stop('请输入方案名称')
    if (title.length < 2) return task.stop('最少输入两个字')
    task.showLoading('获取封面图中')
    const image = await panorama.takeSnapshot(task, COVER_POSE, 'cover')
    if (!task.isCurrent()) return
    if (!image) return task.stop(NOT_LOADED)
    const cover = task.dataOrStop(await ask('base64ToImage', { image, database: 1 }), NOT_SAVED)
    if (!cover) return
    if (typeof cover === 'string') return task.stop(NOT_SAVED)
    const body = {
      product_id: tree.current?.parts.product.id,
      title,
      image: cover.id,
      plan_series_id: tree.current?.plan.plan_series_id,
    }
    const created = await ask('createUserPlan', body)
    if (!task.isCurrent() && !ui.pageClosed.aborted && created.ok && created.data)
      void ask('deleteUserPlan', { ids: created.data.id }, { isQuiet: true })
    const plan = task.dataOrStop(created, NOT_SAVED)
    if (!plan) return
    ui.toast('方案新增成功')
    panel.names.plan = ''
    await loadPlans(task, {
      id: plan.id,
      title,
      image_path: cover.path,
      sort: 0,
      planSeries: { parent: tree.current?.top },
    })
  }

  /** Stores the look as a color of a plan. If a step fails, the color's id stays in `unfinished`. */
  async function registerLook(task: Task, color: { plan_id: number; title: string; imgs: string }) {
    if (!task.isCurrent()) return CANCELLED
    const created = requireData(await ask('createUserPlanColor', color))
    if (!created.ok) return created
    const { id } = created.data
    unfinished.set(id, task)
    if (!task.isCurrent()) return CANCELLED
    const shared: ApiResult<{ id: number }> | undefined = await share.storeLook(task)
    if (!shared?.ok) return shared
    const linked = await ask('editUserPlanColor', { share_id: shared.data.id, id })
    if (linked.ok && task.isCurrent()) unfinished.delete(id)
    return linked
  }

  /** Deletes all half-saved colors, or only the one that `createdBy` has created. */
  async function deleteUnfinished({
    createdBy,
    isQuiet = true,
  }: { createdBy?: Task; isQuiet?: boolean } = {}): Promise<ApiFailure | undefined> {
    const ids = [...unfinished.keys()].filter((id) => !createdBy || unfinished.get(id) === createdBy)
    const failures = await Promise.all(
      ids.map(async (id) => {
        const deleted = await ask('deleteUserPlanColor', { ids: id }, { isQuiet })
        if (isUnanswered(deleted)) return deleted
        unfinished.delete(id)
      }),
    )
    return failures.find((failed) => failed)
  }

  async function createColor(task: Task) {
    const plan = panel.plans[panel.planIndex]
    const title = panel.names.color.trim()
    const cards = panel.chosenCards.flatMap((index) => panel.cards[index]?.image_path ?? [])
    if (!plan) return task.stop('请先创建方案')
    if (!title) return task.stop('请输入配色名称')
    if (cards.length === 0) return task.stop('请选择色卡')
    task.progress('合成图片中 ')
    const color = { plan_id: plan.id, title, imgs: JSON.stringify(cards) }
    // If staff cancel or leave the page, nothing half saved must remain. A later task may be saving another color by then.
    const deleteOwn = () => void deleteUnfinished({ createdBy: task })
    task.signal.addEventListener('abort', deleteOwn)
    const result = (await deleteUnfinished({ isQuiet: false })) ?? (await registerLook(task, color))
    if (!task.isCurrent()) return ui.pageClosed.aborted ? undefined : deleteOwn()
    if (!result?.ok) {
      await deleteUnfinished()
      // If there is no result, an error message has been shown already.
      return result && task.stop(`${failureMessage(result)}，请点击“保存”重试`, 4000)
    }
    Object.assign(panel, { isOpen: false, chosenCards: [-1, -1] })
    panel.names.color = ''
    if (pageState.menu === 'zones') zones.markSaved()
    ui.toast('已保存到我的方案', 3000)
  }

  return Object.assign(panel, {
    open() {
      panel.isOpen = true
      toNewPlan()
    },
    close: () => (panel.isOpen = false),
    chooseTab: (tab: 'newPlan' | 'plans') =>
      tab === 'newPlan' ? toNewPlan() : taskRunner.run((task) => loadPlans(task)),
    choosePlan,
    backToPlans: () => (panel.step = 'choosePlan'),
    /** Chooses a card, or removes it if it was chosen. A third card replaces the second one. */
    chooseCard(index: number) {
      const cards = panel.chosenCards
      const at = cards.indexOf(index)
      if (at >= 0) cards[at] = -1
      else cards[cards[0]! < 0 ? 0 : 1] = index
    },
    save: () => taskRunner.run(panel.step === 'newPlan' ? createPlan : createColor),
  })
}
export type SavePanel = ReturnType<typeof useSavePanel>
