/*
 * Loads the lists of the current plan and scheme, lets staff pick one, and hands it to another
 * page to be shared or ordered. `getPlanList` has to succeed first, because `createPlanList` takes
 * its entry from the loaded lists. With `host.planList`, the content travels in the query itself;
 * otherwise a share is created and its id is passed on. Both actions run on the same task line.
 */
import { reactive, ref, shallowRef } from 'vue'
import { type Task, taskLine } from '@/editor/taskLine'
import { type PlanListContent, planListContent } from '@/features/share/content'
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

  // In the hue menu a look can mix several colors, so their titles are joined: A and B give `A +
  // B`. Elsewhere the scheme's title counts, or an empty text without a scheme.
  const planColor = () =>
    frame.menusIndex === HueMenu
      ? zones.chosenColors.map(({ title }) => title).join(' + ')
      : (tree.scheme?.title ?? '')

  // Without an account, company and phone stay empty. The product of `host.planList` takes
  // precedence over the page's own.
  function receiver() {
    const account = host.account()
    return {
      company: account ? account.company : '',
      phone: account ? account.phone : '',
      product_id: host.planList?.productId ?? host.productId(),
    }
  }
  function leaveFor(task: Task, { page, pairs }: ReturnType<typeof handBack>) {
    task.uncover()
    host.handOver(page, pairs)
  }

  return reactive({
    isPlain: !!host.planList,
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
        // A successful answer can still contain no lists. The panel then stays as it was.
        if (list.length === 0) return task.stop(NO_LIST)
        planLists.value = list
        // The earlier choice is kept if it still fits. Index 3 falls back to 0 when only two lists
        // arrive, while index 1 stays.
        if (planLists_index.value >= list.length) planLists_index.value = 0
        openPlanList.value = true
      }),
    /** 1 shares the list, 2 makes an order of it. */
    createPlanList: (shareType: 1 | 2) =>
      line.run(async (task) => {
        // Read before the snapshot is awaited, so tapping another list meanwhile doesn't change
        // what is shared.
        const entry = planLists.value[planLists_index.value]
        if (!entry) return
        task.busy('生成中', 'dark')
        const merge_img = await share.takePicture(task, host.planList?.pose)
        if (!merge_img) return
        if (host.planList) {
          const plan = tree.current?.plan
          // The defaults come first, so the fields below override them.
          const planContent: PlanListContent = {
            ...planListContent(),
            merge_img,
            brand_car_title: host.launch().title,
            shareType,
            price: plan?.price ?? false,
            planList: encodeURIComponent(entry.content),
            planColor: planColor(),
            planTitle: plan?.title ?? false,
            product_id: Number(host.planList.productId),
            ...(plan && { plan_id: plan.id }),
          }
          return leaveFor(task, handBack('chyuPlanList', { ...receiver(), shareType, planContent }))
        }
        task.busy('加载中', 'dark')
        const shared = await share.createShare(task, {
          merge_img,
          type: 'planList',
          planColor: planColor(),
          planList: encodeURIComponent(entry.content),
        })
        if (!shared) return
        const { id, content } = shared
        const { plan_title } = content
        leaveFor(task, handBack('planList', { ...receiver(), share_id: id, shareType, content, plan_title }))
      }),
  })
}
export type Inventory = ReturnType<typeof useInventory>
