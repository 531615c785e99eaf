import { type Task, taskLine } from '@/editor/taskLine'
import type { ExteriorShareContent } from '@/features/share/content'
import { handBack } from '@/features/share/routes'
import { shareService } from '@/features/share/service'
import type { Failed } from '@/net/reply'
import type { ExteriorDesk } from './desk'
import { wornFilm } from './look'
import { exteriorRecord, type Shown } from './record'

const NO_PICTURE = '跳转失败，图片生成错误'
/** Empty if staff have already read why the request failed. */
const failureMessage = ({ isTold, msg }: Failed) => (isTold ? '' : msg || NO_PICTURE)

/** Photographs the look, stores it, and hands it over to the app's pages. */
export function useExteriorShare(
  desk: ExteriorDesk,
  shown: Shown & { logo(): string | false; settled(): Promise<void> },
) {
  const { engine, host, ask, ui, edition } = desk
  const service = shareService(ask)
  const line = taskLine(ui, { isEndedByBack: true })

  /** The look with its stored picture, once all has come that was tapped; the car stays turned to the camera. */
  async function photograph(task: Task): Promise<ExteriorShareContent | undefined> {
    await shown.settled()
    if (!task.isCurrent()) return
    engine.lookAt(1.2, -0.9, 0)
    if (edition.record.pose) engine.pose(edition.record.pose)
    // Of the same moment as the picture, whatever comes while that is sent.
    const content = exteriorRecord(desk, shown)
    const picture = await engine.snapshot()
    if (!task.isCurrent()) return
    if (!picture) return task.stop(NO_PICTURE)
    const stored = await service.storePicture(picture)
    if (!task.isCurrent()) return
    if (!stored.ok) return task.stop(failureMessage(stored))
    return { ...content, merge_img: stored.data }
  }
  const planId = () => wornFilm(shown.look)?.product.id ?? false

  return {
    photograph,
    planId,
    goShare: (shareType = 0) =>
      line.run(async (task) => {
        task.busy('保存配置中')
        const photographed = await photograph(task)
        if (!photographed) return
        const content = { ...photographed, ...(edition.record.logo && { logo: shown.logo() }) }
        const product_id = host.productId()
        const stored = await service.create({ product_id, content, plan_id: planId() })
        if (!task.isCurrent()) return
        if (!stored.ok) return task.stop(failureMessage(stored))
        const account = host.account()
        const { page, pairs } = handBack('exterior', {
          company: account && account.company,
          phone: account && account.phone,
          content,
          shareType,
          share_id: stored.data,
          scenes_type: shown.scenes.index,
          product_id,
        })
        task.uncover()
        host.handOver(page, pairs)
      }),

    /** The price list goes to a page of its own, which stores the look itself. */
    toListPage: () =>
      line.run(async (task) => {
        task.busy('生成跳转中')
        const content = await photograph(task)
        if (!content) return
        const { page, pairs } = handBack('exteriorPriceList', {
          content,
          product_id: host.productId(),
          plan_id: planId(),
        })
        task.uncover()
        host.handOver(page, pairs)
      }),
  }
}
