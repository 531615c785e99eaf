/*
 * Turns the current look into a picture, pairs it with the chosen list and the color names, and
 * prepares the jump to an app page. The work runs as one task that gives back a function which
 * opens the page, instead of opening it midway. If the host supplies its own `planList`, the whole
 * content travels in the page query. Otherwise `createShare` runs first and the page also gets the
 * resulting id.
 */
import { createTaskRunner } from '@/editor/taskRunner'
import { type PlanListContent, planListContent } from '@/features/share/content'
import { sharePageLink, shopContact } from '@/features/share/routes'
import { errorMessage } from '@/net/apiResult'
import type { InteriorContext } from './editorContext'
import type { PageState } from './pageState'
import type { PlanLists } from './planLists'
import type { PlanTree } from './planTree'
import type { Share } from './share'
import type { Zones } from './zones'

interface PlanListShareDeps {
  pageState: PageState
  planLists: PlanLists
  tree: PlanTree
  zones: Zones
  share: Share
}

/** Opens the app's page with the chosen list and a picture of the look. 1: share the list, 2: create an order. */
export function usePlanListShare(
  { host, ui }: InteriorContext,
  { pageState, planLists, tree, zones, share }: PlanListShareDeps,
) {
  const taskRunner = createTaskRunner(ui, { isCancelledByBackKey: true })

  return (shareType: 1 | 2) =>
    taskRunner.run(async (task) => {
      task.showLoading('生成中', 'dark')
      const picture = await share.takePicture(task, host.planList)
      // Taking the picture is asynchronous, so a task that was replaced or cancelled meanwhile
      // must end here without a message or a page.
      if (!task.isCurrent()) return
      if (!picture.ok) return task.stop(errorMessage(picture))
      const merge_img = picture.data
      // The list is markup, so it is percent-encoded once here, and both branches below pass on
      // this encoded form.
      const planList = encodeURIComponent(planLists.content)
      // In the zones menu the titles are joined, so "Red" and "Black" give "Red + Black".
      // Elsewhere it is the selected scheme's title, or empty if there is none.
      const planColor =
        pageState.menu === 'zones'
          ? zones.chosenColors.map(({ title }) => title).join(' + ')
          : (tree.scheme?.title ?? '')
      const openSharePage =
        ({ page, query }: ReturnType<typeof sharePageLink>) =>
        () =>
          host.openAppPage(page, query)

      if (host.planList) {
        const plan = tree.current?.plan
        // The defaults come first so that the fields below override them. Without an open plan,
        // price and title are false and `plan_id` is left out.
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
        return openSharePage(
          sharePageLink('chyuPlanList', {
            ...shopContact(host.account()),
            product_id: host.planList.productId,
            shareType,
            planContent,
          }),
        )
      }
      task.showLoading('加载中', 'dark')
      const shared = await share.createShare({ merge_img, type: 'planList', planColor, planList })
      if (!shared.ok) return task.stop(errorMessage(shared))
      const { id, content } = shared.data
      const { plan_title } = content
      return openSharePage(
        sharePageLink('planList', {
          ...shopContact(host.account()),
          product_id: host.productId(),
          share_id: id,
          shareType,
          content,
          plan_title,
        }),
      )
    })
}
