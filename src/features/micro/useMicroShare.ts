/*
 * Turns the look on screen into a stored share and then opens the app's page for it. A run takes a
 * snapshot, stores that picture, creates the share with the picture in its content, and archives
 * the look as well if products are on it. Each step needs the result of the one before, so the
 * order is fixed. After each wait the run ends silently if its task is no longer current, and a
 * failed step stops it with a message before the page opens.
 */
import { joinTitles } from '@/base/joinTitles'
import { createTaskRunner } from '@/editor/taskRunner'
import { NOT_SAVED, useLookArchive } from '@/features/interior/lookArchive'
import { NOT_LOADED } from '@/features/interior/planTree'
import type { InteriorPrices } from '@/features/interior/prices'
import { SHARE_POSE } from '@/features/interior/share'
import { type VrShareContent, vrShareContent } from '@/features/share/content'
import { sharePageLink, shopContact } from '@/features/share/routes'
import { shareService } from '@/features/share/service'
import { NETWORK_ERROR, errorMessage } from '@/net/apiResult'
import type { MicroContext } from './editorContext'
import type { PartProducts } from './usePartProducts'
import { folderOf, type MicroPlans } from './useMicroPlans'

/** Stores the look on screen as a share and opens the app's page with its poster. */
export function useMicroShare(
  editorContext: MicroContext,
  plans: MicroPlans,
  partProducts: Pick<PartProducts, 'shareList'>,
  prices: InteriorPrices,
) {
  const { ask, ui, engine, productId, account, title } = editorContext
  const taskRunner = createTaskRunner(ui, { isCancelledByBackKey: true })
  const service = shareService(ask)
  const archive = useLookArchive(editorContext)

  return () =>
    taskRunner.run(async (task) => {
      const { look, shown } = plans
      // A look alone is not enough: a color without a panorama also sets it, but leaves shown at
      // 'nothing'.
      if (!look || shown === 'nothing') return task.stop('暂无效果图')
      const { series, plan, color } = look
      const hasProducts = shown === 'layers'
      const price = prices.totalOf(plan.id)
      // With products a total of 0 is sent as false; without products 0 stays 0.
      const content: VrShareContent = {
        ...vrShareContent(),
        image_path: folderOf(color),
        list_arr: hasProducts ? partProducts.shareList() : [],
        type: 'bestColor',
        plan_title: joinTitles(series.title, plan.title),
        price: hasProducts && price === 0 ? false : price,
        userInfo: account(),
        brand_car_title: title,
        color_title: color.title,
      }
      task.showLoading('生成中')
      const snapshot = await engine.snapshot('share', { pose: SHARE_POSE, signal: task.signal })
      // Test for cancellation first, or a snapshot that was given up would be reported as a
      // failure.
      if (!task.isCurrent()) return
      if (!snapshot) return task.stop(NOT_LOADED)
      const picture = await service.storePicture(snapshot)
      if (!task.isCurrent()) return
      if (!picture.ok) return task.stop(errorMessage(picture, NETWORK_ERROR))
      // Must be set before create, which sends this content.
      content.merge_img = picture.data
      const stored = await service.create({ product_id: productId, content, plan_id: plan.id })
      if (!task.isCurrent()) return
      if (!stored.ok) return task.stop(errorMessage(stored, NETWORK_ERROR))
      // Holds the same content object, not a copy, so it includes merge_img.
      const shared = { id: stored.data, content }
      if (hasProducts) {
        // The share already exists here, so a failure leaves it stored but keeps the page closed.
        const { list_arr } = content
        const packed = await archive.store(task, shared, '6k', { type: 'hueColor', list_arr })
        if (!task.isCurrent()) return
        if (!packed.ok) return task.stop(errorMessage(packed, NOT_SAVED))
      }
      task.closeLoading()
      const { page, query } = sharePageLink('interiorOwnPrice', {
        share_id: shared.id,
        shareType: 0,
        content,
        ...shopContact(account()),
        product_id: productId,
        plan_title: content.plan_title,
        factory_price: content.price,
      })
      editorContext.openAppPage(page, query)
    })
}
