import { computed, reactive, ref, shallowRef } from 'vue'
import type { Task, TaskRunner } from '@/editor/taskRunner'
import type { Body } from '@/net/apiTypes'
import type { Ask } from '@/net/ask'
import type { PlanListEntry } from './types'

type Question = Body<'getPlanList'>
const NO_LIST = '该方案未配置清单'

/** The shop's own lists of what a plan contains, of which staff choose one. */
export function usePlanLists(ask: Ask, taskRunner: TaskRunner) {
  const lists = shallowRef<PlanListEntry[]>([])
  const index = ref(0)
  const isOpen = ref(false)

  /** False when the server refused them; a plan may well have none. */
  async function load(task: Task, question: Question) {
    task.showLoading('加载中')
    const answer = task.dataOrStop(await ask('getPlanList', question, task))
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
    open: (question: Question) =>
      taskRunner.run(async (task) => {
        if (!(await load(task, question))) return
        if (lists.value.length === 0) return task.stop(NO_LIST)
        isOpen.value = true
      }),
    /** The lists of a look that is shared without staff having seen them. */
    fetch: (question: Question) => taskRunner.run(async (task) => void (await load(task, question))),
    /** False when it was closed already. */
    close() {
      const wasOpen = isOpen.value
      isOpen.value = false
      return wasOpen
    },
  })
}
export type Inventory = ReturnType<typeof usePlanLists>
