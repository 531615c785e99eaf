import { computed, reactive, ref, shallowRef } from 'vue'
import type { Task, TaskLine } from '@/editor/taskLine'
import { wordOf } from '@/net/reply'
import type { Desk } from './desk'
import type { Frame } from './frame'
import type { Look } from './look'
import type { Panorama } from './panorama'
import { tileView } from './paths'
import type { PlanTree } from './planTree'
import { groupMyPlans, type MyPlanGroup } from './rules'
import type { MyColor, MyPlan } from './types'

/** So long staff wait for a look that the server may still be unpacking. */
const PATIENCE_MS = 4000
export const NO_SHARE = '数据保存失败，share_id为空'

interface Around {
  frame: Frame
  look: Look
  panorama: Panorama
  tree: PlanTree
  line: TaskLine
}

/** The looks that the account keeps: plans, each with its colours. */
export function useMyPlans({ ask, host, ui, edition, paths }: Desk, around: Around) {
  const { frame, look, panorama, tree, line } = around
  const myPlanParent = shallowRef<MyPlanGroup[]>([])
  const myPlanParent_index = ref(0)
  const myPlan = computed(() => myPlanParent.value[myPlanParent_index.value]?.plans ?? [])
  const myPlan_id = ref<number>()
  const plan = computed(() => myPlan.value.find(({ id }) => id === myPlan_id.value))
  const myColor = shallowRef<MyColor[]>([])
  const myColor_index = ref(0)
  const color = computed(() => myColor.value[myColor_index.value])
  const showMyColorTitle = ref(false)
  /** The account has saved nothing yet. */
  const isEmpty = ref(false)

  const isDelete = ref(false)
  /** Plans or colours that staff have marked; never both at once. */
  const marked = ref<{ kind: 'plan' | 'color'; ids: number[] }>({ kind: 'plan', ids: [] })

  async function getMyPlan(task: Task, mode: 'get' | 'refresh') {
    const plans = task.take(await ask('getUserPlans', { product_id: host.productId() }, task))
    if (!plans) return
    const groupId = myPlanParent.value[myPlanParent_index.value]?.id
    myPlanParent.value = groupMyPlans(plans, tree.plansTop)
    isEmpty.value = myPlanParent.value.length === 0
    if (isEmpty.value) {
      myColor.value = []
      return task.stop('暂无数据')
    }
    // Another group comes up: what was marked would be deleted unseen.
    if (mode === 'get') unmark()
    const group = mode === 'refresh' ? myPlanParent.value.findIndex(({ id }) => id === groupId) : 0
    myPlanParent_index.value = Math.max(0, group)
    if (mode === 'get' || !plan.value) await openPlan(task, myPlan.value[0])
  }

  async function openPlan(task: Task, next: MyPlan | undefined) {
    myPlan_id.value = next?.id
    showMyColorTitle.value = false
    // Colours go with their plan, and so do their marks.
    myColor.value = []
    if (marked.value.kind === 'color') unmark()
    if (!next) return
    const colors = task.take(await ask('getUserPlanColors', { plan_id: next.id }, task))
    if (!colors) return
    myColor.value = colors
    await showColor(task, 0)
  }

  async function showColor(task: Task, index: number) {
    task.busy('加载中')
    frame.showMore = false
    showMyColorTitle.value = false
    myColor_index.value = index
    if (!color.value) return task.stop('该方案未创建色卡，请删除')
    const account = host.account()
    if (!color.value.share_id || !account) return task.stop(NO_SHARE)
    look.clear()

    const guard = setTimeout(() => task.stop(edition.saved.lateText), PATIENCE_MS)
    const end = await panorama.showTiles({
      ...tileView(paths.savedLook(account.id, color.value.share_id), 0),
      mask: paths.mask(tree.current?.parts.product),
    })
    clearTimeout(guard)
    if (end === 'shown') {
      showMyColorTitle.value = true
      if (edition.views.colorTitle === 'toast') task.stop(color.value.title)
    }
    if (end !== 'failed' || !task.isCurrent()) return
    panorama.clear()
    task.stop(edition.saved.lateText)
  }

  const idsOf = (kind: 'plan' | 'color') => (marked.value.kind === kind ? marked.value.ids : [])
  const unmark = () => (marked.value = { kind: 'plan', ids: [] })

  async function deletePlans(task: Task, ids: number[]) {
    task.busy('删除方案中')
    const answer = await ask('deleteUserPlan', { ids: ids.join(',') })
    if (!answer.ok) return task.stop(wordOf(answer))
    task.stop(answer.msg)
    unmark()
    myPlanParent.value = myPlanParent.value.map((group) => ({
      ...group,
      plans: group.plans.filter(({ id }) => !ids.includes(id)),
    }))
    if (myPlan.value.length > 0) await openPlan(task, plan.value ?? myPlan.value[0])
    else await getMyPlan(task, 'get')
  }

  async function deleteColors(task: Task, ids: number[]) {
    task.busy('删除色卡中')
    const answer = await ask('deleteUserPlanColor', { ids: ids.join(',') })
    if (!answer.ok) return task.stop(wordOf(answer))
    task.stop(answer.msg)
    await openPlan(task, myPlan.value[0])
  }

  return reactive({
    myPlanParent,
    myPlanParent_index,
    myPlan,
    myPlan_index: computed(() => myPlan.value.findIndex(({ id }) => id === myPlan_id.value)),
    myColor,
    myColor_index,
    color,
    showMyColorTitle,
    isEmpty,
    isDelete,
    isDeleteBtn: computed(() => marked.value.ids.length > 0),
    isEditPlan: computed(() => isDelete.value && idsOf('color').length === 0),
    isDeleteColor: computed(() => isDelete.value && idsOf('plan').length === 0),
    isMarked: (kind: 'plan' | 'color', id: number) => idsOf(kind).includes(id),

    getMyPlan,
    setMyPlanParent(index: number) {
      myPlanParent_index.value = index
      return line.run((task) => openPlan(task, myPlan.value[0]))
    },
    setMyPlan: (index: number) => line.run((task) => openPlan(task, myPlan.value[index])),
    setMyColor: (index: number) => line.run((task) => showColor(task, index)),
    setIsDelete() {
      isDelete.value = !isDelete.value
      unmark()
    },
    setDelece(id: number, kind: 'plan' | 'color') {
      const ids = idsOf(kind)
      marked.value = { kind, ids: ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id] }
    },
    async setDeleteBtn() {
      const { kind, ids } = marked.value
      if (ids.length === 0) return
      if (kind === 'color' && myColor.value.length === 1) {
        ui.toast('方案至少拥有一个色卡')
        return
      }
      const content = kind === 'plan' ? '是否永久删除方案？' : '是否永久删除色卡？'
      if (!(await ui.ask({ title: '提示', content }))) return
      await line.run((task) => (kind === 'plan' ? deletePlans(task, ids) : deleteColors(task, ids)))
    },
    async setUserPlanTop(item: MyPlan, top: 0 | 1) {
      const answer = await ask('setTopUserPlan', { user_plan_id: item.id, top })
      if (!answer.ok) {
        ui.toast(wordOf(answer))
        return
      }
      if (top === 0) return line.run((task) => getMyPlan(task, 'refresh'))
      const pinned = { ...item, sort: (plan.value?.sort ?? 0) + 1 }
      myPlanParent.value = myPlanParent.value.map((group) =>
        group.plans.includes(item)
          ? { ...group, plans: [pinned, ...group.plans.filter((other) => other !== item)] }
          : group,
      )
    },
  })
}
export type MyPlans = ReturnType<typeof useMyPlans>

/** One or two colour cards. */
export function cardsOf({ imgs }: MyColor): string[] {
  try {
    const paths = JSON.parse(imgs) as unknown
    return Array.isArray(paths) ? paths.map(String) : []
  } catch {
    return []
  }
}
