/*
 * Turns the inventory on screen into a hand-over to another page. Both ways start with a picture
 * and add the receiver's fields. If the host carries a plan list, the content travels in the
 * page's parameters; otherwise a share is created first and its id goes along. A failed step stops
 * the task with its message, and the hand-over is returned as a function for after the last step.
 */
import { taskLine } from '@/editor/taskLine'
import { type PlanListContent, planListContent } from '@/features/share/content'
import { handBack } from '@/features/share/routes'
import { wordOf } from '@/net/reply'
import type { Desk } from './desk'
import type { Frame } from './frame'
import type { Inventory } from './inventory'
import type { PlanTree } from './planTree'
import type { Share } from './share'
import type { Zones } from './zones'

interface Around {
  frame: Frame
  inventory: Inventory
  tree: PlanTree
  zones: Zones
  share: Share
}

/** Hands the chosen inventory over with the look on screen: 1 shares it, 2 makes an order of it. */
export function useInventoryShare({ host, ui }: Desk, { frame, inventory, tree, zones, share }: Around) {
  const line = taskLine(ui, { isEndedByBack: true })

  function receiver() {
    const account = host.account()
    return {
      company: account ? account.company : '',
      phone: account ? account.phone : '',
      product_id: host.planList?.productId ?? host.productId(),
    }
  }

  return (shareType: 1 | 2) =>
    line.run(async (task) => {
      task.busy('生成中', 'dark')
      const picture = await share.takePicture(task, host.planList)
      // Staff may have left while the picture was taken, so neither a message nor a page change
      // may follow.
      if (!task.isCurrent()) return
      if (!picture.ok) return task.stop(wordOf(picture))
      const merge_img = picture.data
      const planList = encodeURIComponent(inventory.content)
      // In the zones menu, the colors "Red" and "Black" give "Red + Black". The other menus use
      // the scheme's title, or an empty string without a scheme.
      const planColor =
        frame.menu === 'zones'
          ? zones.chosenColors.map(({ title }) => title).join(' + ')
          : (tree.scheme?.title ?? '')
      const leaveFor =
        ({ page, pairs }: ReturnType<typeof handBack>) =>
        () =>
          host.handOver(page, pairs)

      if (host.planList) {
        const plan = tree.current?.plan
        // The defaults come first, so the fields below override them. Without a current plan,
        // price and title are false and `plan_id` isn't set here.
        const planContent: PlanListContent = {
          ...planListContent(),
          merge_img,
          brand_car_title: host.launch().title,
          shareType,
          price: plan?.price ?? false,
          planList,
          planColor,
          planTitle: plan?.title ?? false,
          product_id: Number(host.planList.productId),
          ...(plan && { plan_id: plan.id }),
        }
        return leaveFor(handBack('chyuPlanList', { ...receiver(), shareType, planContent }))
      }
      task.busy('加载中', 'dark')
      const shared = await share.createShare({ merge_img, type: 'planList', planColor, planList })
      if (!shared.ok) return task.stop(wordOf(shared))
      const { id, content } = shared.data
      const { plan_title } = content
      return leaveFor(handBack('planList', { ...receiver(), share_id: id, shareType, content, plan_title }))
    })
}
