import { reactive, ref, shallowRef } from 'vue'
import { taskLine } from '@/editor/taskLine'
import { handBack } from '@/features/share/routes'
import type { Desk } from './desk'
import { type Frame, HueMenu } from './frame'
import type { PlanTree } from './planTree'
import type { Share } from './share'
import type { PlanListEntry } from './types'
import type { Zones } from './zones'

interface Around {
  frame: Frame
  tree: PlanTree
  zones: Zones
  share: Share
}

const NO_LIST = '该方案未配置清单'

/** Plans that can't be dressed part by part have lists instead, written by the shop: to share or to order. */
export function useInventory({ ask, host, ui }: Desk, { frame, tree, zones, share }: Around) {
  const line = taskLine(ui)
  const planLists = shallowRef<PlanListEntry[]>([])
  const planLists_index = ref(0)
  const openPlanList = ref(false)

  const planColor = () =>
    frame.menusIndex === HueMenu
      ? zones.chosenColors.map(({ title }) => title).join(' + ')
      : (tree.scheme?.title ?? '')

  return reactive({
    planLists,
    planLists_index,
    openPlanList,
    setPlanLists: (index: number) => (planLists_index.value = index),
    close: () => (openPlanList.value = false),
    getPlanList: () =>
      line.run(async (task) => {
        task.busy('加载中')
        const body = {
          plan_id: tree.current?.plan.id,
          color_id: tree.scheme?.id,
          product_car_id: host.productId(),
        }
        const answer = task.take(await ask('getPlanList', body, task), NO_LIST)
        if (!answer) return
        const list = answer.list ?? []
        if (list.length === 0) return task.stop(NO_LIST)
        planLists.value = list
        if (planLists_index.value >= list.length) planLists_index.value = 0
        openPlanList.value = true
      }),
    /** 1 shares the list, 2 makes an order of it. */
    createPlanList: (shareType: 1 | 2) =>
      line.run(async (task) => {
        const entry = planLists.value[planLists_index.value]
        if (!entry) return
        task.busy('生成中', 'dark')
        const merge_img = await share.takePicture(task)
        if (!merge_img) return
        task.busy('加载中', 'dark')
        const shared = await share.createShare(task, {
          merge_img,
          type: 'planList',
          planColor: planColor(),
          planList: encodeURIComponent(entry.content),
        })
        if (!shared) return
        const { id, content } = shared
        const account = host.account()
        const { page, pairs } = handBack('planList', {
          share_id: id,
          shareType,
          content,
          company: account ? account.company : '',
          phone: account ? account.phone : '',
          product_id: host.productId(),
          plan_title: content.plan_title,
        })
        task.uncover()
        host.handOver(page, pairs)
      }),
  })
}
export type Inventory = ReturnType<typeof useInventory>
