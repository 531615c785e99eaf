import { computed, reactive, ref, shallowRef } from 'vue'
import type { Task, TaskRunner } from '@/editor/taskRunner'
import type { RequestParams } from '@/net/apiTypes'
import type { Ask } from '@/net/ask'
import type { PlanListEntry } from './types'

type PlanListParams = RequestParams<'getPlanList'>
const NO_LIST = '该方案未配置清单'

/** The shop's own lists of what a plan contains. Staff choose one of them. */
export function usePlanLists(ask: Ask, taskRunner: TaskRunner) {
  const lists = shallowRef<PlanListEntry[]>([])
  const index = ref(0)
  const isOpen = ref(false)

  /** Returns false if the request failed. A plan without lists is no failure. */
  async function load(task: Task, params: PlanListParams) {
    task.showLoading('加载中')
    const answer = task.dataOrStop(await ask('getPlanList', params, task))
    if (!answer) return false
    lists.value = answer.list ?? []
    if (!lists.value[index.value]) index.value = 0
    return true
  }

  return reactive({
    lists,
    index,
    isOpen,
    /** Markup of the chosen list. */
    content: computed(() => lists.value[index.value]?.content ?? ''),
    choose: (to: number) => (index.value = to),
    open: (params: PlanListParams) =>
      taskRunner.run(async (task) => {
        if (!(await load(task, params))) return
        if (lists.value.length === 0) return task.stop(NO_LIST)
        isOpen.value = true
      }),
    /** Loads the lists without opening the dialog, for a look that is shared at once. */
    fetch: (params: PlanListParams) => taskRunner.run(async (task) => void (await load(task, params))),
    /** Returns false if the dialog was closed already. */
    close() {
      const wasOpen = isOpen.value
      isOpen.value = false
      return wasOpen
    },
  })
}
export type PlanLists = ReturnType<typeof usePlanLists>
