import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { ExteriorShareContent } from '@/features/share/content'
import { sharePageLink, shopContact } from '@/features/share/routes'
import { shareService } from '@/features/share/service'
import type { ApiFailure } from '@/net/apiResult'
import type { ExteriorContext } from './editorContext'
import { appliedFilm } from './look'
import { buildExteriorShare, type ShareSource } from './shareContent'

const NO_PICTURE = '跳转失败，图片生成错误'
/** Returns '' if staff have already seen the error. */
const failureMessage = ({ isReported, msg }: ApiFailure) => (isReported ? '' : msg || NO_PICTURE)

/** Takes a snapshot of the look, stores both as a share, and opens the app page for it. */
export function useExteriorShare(
  editorContext: ExteriorContext,
  source: ShareSource & { logo(): string | false; settled(): Promise<void> },
) {
  const { engine, host, ask, ui, edition } = editorContext
  const service = shareService(ask)
  const taskRunner = createTaskRunner(ui, { isCancelledByBackKey: true })

  /**
   * Waits for pending products, takes a snapshot and uploads it. Returns the share content with the picture, or
   * undefined if that failed.
   */
  async function takeSnapshot(task: Task): Promise<ExteriorShareContent | undefined> {
    await source.settled()
    if (!task.isCurrent()) return
    engine.lookAt(1.2, -0.9, 0)
    if (edition.shareContent.pose) engine.pose(edition.shareContent.pose)
    // Build the content before the upload, so that it matches the picture if the look changes meanwhile.
    const content = buildExteriorShare(editorContext, source)
    const picture = await engine.snapshot()
    if (!task.isCurrent()) return
    if (!picture) return task.stop(NO_PICTURE)
    const stored = await service.storePicture(picture)
    if (!task.isCurrent()) return
    if (!stored.ok) return task.stop(failureMessage(stored))
    return { ...content, merge_img: stored.data }
  }
  const planId = () => appliedFilm(source.look)?.product.id ?? false

  return {
    takeSnapshot,
    planId,
    goShare: (shareType = 0) =>
      taskRunner.run(async (task) => {
        task.showLoading('保存配置中')
        const snapshot = await takeSnapshot(task)
        if (!snapshot) return
        const content = { ...snapshot, ...(edition.shareContent.logo && { logo: source.logo() }) }
        const product_id = host.productId()
        const stored = await service.create({ product_id, content, plan_id: planId() })
        if (!task.isCurrent()) return
        if (!stored.ok) return task.stop(failureMessage(stored))
        const { page, query } = sharePageLink('exterior', {
          ...shopContact(host.account()),
          content,
          shareType,
          share_id: stored.data,
          scenes_type: source.scenes.index,
          product_id,
        })
        task.closeLoading()
        host.openAppPage(page, query)
      }),

    /** Opens the page with the price list. That page stores the share itself. */
    toListPage: () =>
      taskRunner.run(async (task) => {
        task.showLoading('生成跳转中')
        const content = await takeSnapshot(task)
        if (!content) return
        const { page, query } = sharePageLink('exteriorPriceList', {
          content,
          product_id: host.productId(),
          plan_id: planId(),
        })
        task.closeLoading()
        host.openAppPage(page, query)
      }),
  }
}
