/*
 * Lists the account's saved plans in groups and shows their colors as panoramas. Opening runs down
 * a chain: `load` fetches the groups, `openPlan` the colors of one plan, and `showColor` the
 * picture of one color. The open plan and the shown color are kept as ids and looked up in the
 * current lists, so they survive a reload or a new order. Deleting and unpinning feed back into
 * the same chain.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import { startIdleTimeout } from '@/base/idleTimeout'
import type { Task, TaskRunner } from '@/editor/taskRunner'
import { errorMessage } from '@/net/apiResult'
import type { InteriorContext } from './editorContext'
import type { PageState } from './pageState'
import type { Look } from './look'
import type { Panorama } from './panorama'
import { tileView } from './paths'
import type { PlanTree } from './planTree'
import { groupMyPlans, type MyPlanGroup } from './rules'
import type { MyColor, MyPlan } from './types'

/** Longest time without data for the pictures of a saved look. The server may still be unpacking them. */
const TIMEOUT_MS = 4000
/** Further taps on a pin button are ignored for this time. */
const PIN_PAUSE_MS = 400
export const SHARE_MISSING = '数据保存失败，share_id为空'

interface MyPlansDeps {
  pageState: PageState
  look: Look
  panorama: Panorama
  tree: PlanTree
  taskRunner: TaskRunner
}

/** The menu of saved looks: the account's own plans, each with its colors. */
export function useMyPlans({ ask, host, ui, edition, paths }: InteriorContext, deps: MyPlansDeps) {
  const { pageState, look, panorama, tree, taskRunner } = deps
  const groups = shallowRef<MyPlanGroup[]>([])
  const groupIndex = ref(0)
  const plans = computed(() => groups.value[groupIndex.value]?.plans ?? [])
  const planId = ref<number>()
  // Undefined once the open plan has left the group, for instance because it was deleted. `load`
  // and `deletePlans` then choose another one.
  const plan = computed(() => plans.value.find(({ id }) => id === planId.value))
  const colors = shallowRef<MyColor[]>([])
  /** Id of the color on screen. */
  const shownId = ref<number>()
  const color = computed(() => colors.value.find(({ id }) => id === shownId.value))
  /** The task that loads another color. */
  const pendingTask = shallowRef<Task>()
  /** The account has saved nothing yet. */
  const isEmpty = ref(false)
  /** Whether the plans have loaded. */
  const isLoaded = ref(false)

  const isEditing = ref(false)
  /** Ids of the plans or colors that staff have marked to delete them. Never both kinds at once. */
  const marked = ref<{ kind: 'plan' | 'color'; ids: number[] }>({ kind: 'plan', ids: [] })
  /** True while a plan is pinned and shortly after. The list has moved, so a second tap would hit another plan. */
  let isPinning = false

  // "open" starts at the first group and plan. "refresh" stays in the same group and leaves the
  // open plan and its picture alone while that plan still exists.
  async function load(task: Task, mode: 'open' | 'refresh') {
    if (mode === 'open') isLoaded.value = false
    const saved = task.dataOrStop(await ask('getUserPlans', { product_id: host.productId() }, task))
    if (!saved) return
    isLoaded.value = true
    // Read this before the groups are replaced, because the index may point to another group
    // afterwards.
    const groupId = groups.value[groupIndex.value]?.id
    groups.value = groupMyPlans(saved, tree.tabs)
    isEmpty.value = groups.value.length === 0
    if (isEmpty.value) {
      colors.value = []
      return task.stop('暂无数据')
    }
    // Another group opens. Marked entries of the previous one would be deleted without being visible.
    if (mode === 'open') unmark()
    const group = mode === 'refresh' ? groups.value.findIndex(({ id }) => id === groupId) : 0
    // If the previous group is gone, `findIndex` gives -1, which becomes 0, the first group.
    groupIndex.value = Math.max(0, group)
    if (mode === 'open' || !plan.value) await openPlan(task, plans.value[0])
  }

  async function openPlan(task: Task, next: MyPlan | undefined) {
    // Set before the request, so the list marks the new plan while its colors load.
    planId.value = next?.id
    // The colors and their marks belong to the previous plan.
    colors.value = []
    if (marked.value.kind === 'color') unmark()
    if (!next) return
    const saved = task.dataOrStop(await ask('getUserPlanColors', { plan_id: next.id }, task))
    if (!saved) return
    colors.value = saved
    await showColor(task, 0)
  }

  async function showColor(task: Task, index: number) {
    task.showLoading('加载中')
    pageState.isTrayOpen = false
    const next = colors.value[index]
    if (!next) return task.stop('该方案未创建色卡，请删除')
    const account = host.account()
    // The path of the pictures is built from both ids, so without either of them there is nothing
    // to load.
    if (!next.share_id || !account) return task.stop(SHARE_MISSING)

    pendingTask.value = task
    // Stops the task with the edition's message when no data arrives in time. It must be cancelled
    // after any result, or it could fire later.
    const cancelTimeout = startIdleTimeout(TIMEOUT_MS, () => task.stop(edition.saved.timeoutText))
    const result = await panorama.showTiles({
      ...tileView(paths.savedLook(account.id, next.share_id), 0),
      originalInterior: paths.originalInterior(tree.current?.views[0]),
      mask: paths.mask(tree.current?.parts.product),
    })
    cancelTimeout()
    // A newer call may have stored its own task here meanwhile. Clearing that one would end the
    // pending state too early.
    if (pendingTask.value === task) pendingTask.value = undefined
    // Only a picture that is really on screen changes the state. The look's items are cleared
    // because they describe the previous look, not this picture. A result other than "shown" or
    // "failed" passes without a message.
    if (result === 'shown') {
      shownId.value = next.id
      look.clear()
      if (edition.views.colorTitle === 'toast') ui.toast(next.title)
    } else if (result === 'failed') task.stop(edition.saved.timeoutText)
  }

  // Ids of the other kind count as none. If plan 3 is marked and `mark` is called for color 7, the
  // marks become color 7 alone.
  const idsOf = (kind: 'plan' | 'color') => (marked.value.kind === kind ? marked.value.ids : [])
  const unmark = () => (marked.value = { kind: 'plan', ids: [] })

  async function deletePlans(task: Task, ids: number[]) {
    task.showLoading('删除方案中')
    const answer = await ask('deleteUserPlan', { ids: ids.join(',') })
    if (!answer.ok) return task.stop(errorMessage(answer))
    task.stop(answer.msg)
    unmark()
    // Removes the plans locally instead of loading the list again. A group that loses its last
    // plan stays in the list until the next load.
    groups.value = groups.value.map((group) => ({
      ...group,
      plans: group.plans.filter(({ id }) => !ids.includes(id)),
    }))
    // The open plan stays open if it wasn't deleted; otherwise the first one opens. If the group
    // is empty now, everything loads again from the first group.
    if (plans.value.length > 0) await openPlan(task, plan.value ?? plans.value[0])
    else await load(task, 'open')
  }

  async function deleteColors(task: Task, ids: number[]) {
    task.showLoading('删除色卡中')
    const answer = await ask('deleteUserPlanColor', { ids: ids.join(',') })
    if (!answer.ok) return task.stop(errorMessage(answer))
    task.stop(answer.msg)
    await openPlan(task, plans.value[0])
  }

  async function pin(item: MyPlan, top: 0 | 1) {
    const answer = await ask('setTopUserPlan', { user_plan_id: item.id, top })
    if (!answer.ok) return ui.toast(errorMessage(answer))
    // The place of an unpinned plan comes from the server's list, so load it again. A pinned plan
    // simply moves to the front below.
    if (top === 0) return taskRunner.run((task) => load(task, 'refresh'))
    // `togglePin` takes a nonzero `sort` as pinned. Without an open plan this gives 0 + 1 = 1, so
    // the next tap unpins.
    const pinned = { ...item, sort: (plan.value?.sort ?? 0) + 1 }
    // Compares objects, not ids. If the groups were loaded again during the request, no group
    // contains `item` and the new list stays as it is.
    groups.value = groups.value.map((group) =>
      group.plans.includes(item)
        ? { ...group, plans: [pinned, ...group.plans.filter((other) => other !== item)] }
        : group,
    )
  }

  return reactive({
    groups,
    groupIndex,
    plans,
    planIndex: computed(() => plans.value.findIndex(({ id }) => id === planId.value)),
    colors,
    colorIndex: computed(() => colors.value.findIndex(({ id }) => id === shownId.value)),
    color,
    isColorPending: computed(() => pendingTask.value !== undefined),
    isEmpty,
    isLoaded,
    isEditing,
    hasMarks: computed(() => marked.value.ids.length > 0),
    canMarkPlans: computed(() => isEditing.value && idsOf('color').length === 0),
    canMarkColors: computed(() => isEditing.value && idsOf('plan').length === 0),
    isMarked: (kind: 'plan' | 'color', id: number) => idsOf(kind).includes(id),

    open(task: Task) {
      // The picture on screen belongs to another menu.
      shownId.value = undefined
      return load(task, 'open')
    },
    chooseGroup(index: number) {
      groupIndex.value = index
      return taskRunner.run((task) => openPlan(task, plans.value[0]))
    },
    // The index is looked up when the task runs, so it applies to the list of that moment.
    choosePlan: (index: number) => taskRunner.run((task) => openPlan(task, plans.value[index])),
    chooseColor: (index: number) => taskRunner.run((task) => showColor(task, index)),
    toggleEditing() {
      isEditing.value = !isEditing.value
      unmark()
    },
    mark(kind: 'plan' | 'color', id: number) {
      const ids = idsOf(kind)
      marked.value = { kind, ids: ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id] }
    },
    async deleteMarked() {
      // Taken before the dialog opens, so exactly the entries that staff were asked about are
      // deleted.
      const { kind, ids } = marked.value
      if (ids.length === 0) return
      if (kind === 'color' && colors.value.length === 1) {
        ui.toast('方案至少拥有一个色卡')
        return
      }
      const content = kind === 'plan' ? '是否永久删除方案？' : '是否永久删除色卡？'
      if (!(await ui.confirm({ title: '提示', content }))) return
      await taskRunner.run((task) => (kind === 'plan' ? deletePlans(task, ids) : deleteColors(task, ids)))
    },
    async togglePin(item: MyPlan) {
      if (isPinning) return
      isPinning = true
      await pin(item, item.sort ? 0 : 1)
      // The pause starts after the request, so taps are ignored for its duration plus 400 ms.
      setTimeout(() => (isPinning = false), PIN_PAUSE_MS)
    },
  })
}
export type MyPlans = ReturnType<typeof useMyPlans>

/** Paths of the one or two color cards of a saved look. */
export function cardsOf({ imgs }: MyColor): string[] {
  // `imgs` holds JSON text. '["a.jpg",5]' gives "a.jpg" and "5"; invalid text, or JSON that isn't
  // an array, gives an empty list.
  try {
    const paths = JSON.parse(imgs) as unknown
    return Array.isArray(paths) ? paths.map(String) : []
  } catch {
    return []
  }
}
