import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { ExteriorShareContent } from '@/features/share/content'
import { sharePageLink } from '@/features/share/routes'
import { shareService } from '@/features/share/service'
import type { ApiFailure } from '@/net/apiResult'
import type { ExteriorContext } from './editorContext'
import { appliedFilm } from './look'
import { buildExteriorShare, type ShareSource } from './shareContent'

const NO_PICTURE = '跳转失败，图片生成错误'
/** Empty if staff have already read why the request failed. */
const failureMessage = ({ isReported, msg }: ApiFailure) => (isReported ? '' : msg || NO_PICTURE)

/** Photographs the look, stores it, and hands it over to the app's pages. */
export function useExteriorShare(
  editorContext: ExteriorContext,
  shown: ShareSource & { logo(): string | false; settled(): Promise<void> },
) {
  const { engine, host, ask, ui, edition } = editorContext
  const service = shareService(ask)
  const taskRunner = createTaskRunner(ui, { isEndedByBack: true })

  /** The look with its stored picture, once all has come that was tapped; the car stays turned to the camera. */
  async function takeSnapshot(task: Task): Promise<ExteriorShareContent | undefined> {
    await shown.settled()
    if (!task.isCurrent()) return
    engine.lookAt(1.2, -0.9, 0)
    if (edition.record.pose) engine.pose(edition.record.pose)
    // Of the same moment as the picture, whatever comes while that is sent.
    const content = buildExteriorShare(editorContext, shown)
    const picture = await engine.snapshot()
    if (!task.isCurrent()) return
    if (!picture) return task.stop(NO_PICTURE)
    const stored = await service.storePicture(picture)
    if (!task.isCurrent()) return
    if (!stored.ok) return task.stop(failureMessage(stored))
    return { ...content, merge_img: stored.data }
  }
  const planId = () => appliedFilm(shown.look)?.product.id ?? false

  return {
    takeSnapshot,
    planId,
    goShare: (shareType = 0) =>
      taskRunner.run(async (task) => {
        task.showLoading('保存配置中')
        const photographed = await takeSnapshot(task)
        if (!photographed) return
        const content = { ...photographed, ...(edition.record.logo && { logo: shown.logo() }) }
        const product_id = host.productId()
        const stored = await service.create({ product_id, content, plan_id: planId() })
        if (!task.isCurrent()) return
        if (!stored.ok) return task.stop(failureMessage(stored))
        const account = host.account()
        const { page, query } = sharePageLink('exterior', {
          company: account && account.company,
          phone: account && account.phone,
          content,
          shareType,
          share_id: stored.data,
          scenes_type: shown.scenes.index,
          product_id,
        })
        task.closeLoading()
        host.openAppPage(page, query)
      }),

    /** The price list goes to a page of its own, which stores the look itself. */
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
