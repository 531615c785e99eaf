import { computed, reactive, ref, shallowRef } from 'vue'
import type { Task, TaskLine } from '@/editor/taskLine'
import type { PlanListEntry } from '@/features/interior/types'
import type { Ask } from '@/net/ask'
import type { PackageLook } from './look'

/** The shop's own lists of what a package holds, of which staff choose one. */
export function useInventory(server: Ask, line: TaskLine, start: (action: 'list' | 'order') => unknown) {
  const planLists = shallowRef<PlanListEntry[]>([])
  const planLists_index = ref(0)
  const isOpen = ref(false)

  /** False when the server refused them; a package may well have none. */
  async function load(task: Task, { plan, scheme, car }: PackageLook) {
    task.busy('加载中')
    const question = { plan_id: plan.id, color_id: scheme.id, product_car_id: car.id }
    const answer = task.take(await server('getPlanList', question, task))
    if (!answer) return false
    planLists.value = answer.list ?? []
    if (!planLists.value[planLists_index.value]) planLists_index.value = 0
    return true
  }

  return reactive({
    planLists,
    planLists_index,
    isOpen,
    /** Markup of the chosen list. */
    content: computed(() => planLists.value[planLists_index.value]?.content ?? ''),
    setPlanLists: (index: number) => (planLists_index.value = index),
    open: (look: PackageLook) =>
      line.run(async (task) => {
        if (!(await load(task, look))) return
        if (planLists.value.length === 0) return task.stop('该方案未配置清单', 2000)
        isOpen.value = true
      }),
    /** The lists of a look that is shared without staff having seen them. */
    async fetch(look: PackageLook) {
      let isHere = false
      await line.run(async (task) => void (isHere = await load(task, look)))
      return isHere
    },
    close() {
      const wasOpen = isOpen.value
      isOpen.value = false
      return wasOpen
    },
    /** 1 shares the list, 2 makes an order of it. */
    createPlanList: (kind: 1 | 2) => start(kind === 1 ? 'list' : 'order'),
  })
}
