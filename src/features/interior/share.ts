import { type Task, taskLine } from '@/editor/taskLine'
import type { CameraPose } from '@/engine/panorama/types'
import { type VrShareContent, vrShareContent } from '@/features/share/content'
import { handBack } from '@/features/share/routes'
import { wordOf } from '@/net/reply'
import { type Desk, sharesOf } from './desk'
import { type Frame, HueMenu, MyPlanMenu, PlanMenu } from './frame'
import type { Look } from './look'
import type { LookArchive, StoredShare } from './lookArchive'
import { type MyPlans, NO_SHARE } from './myPlans'
import type { PlanTree } from './planTree'
import type { InteriorPrices } from './prices'
import type { Tools } from './tools'
import type { Zones } from './zones'

/** 0 a poster, 1 a list of parts. */
export type ShareType = 0 | 1

/** From where posters show a car. */
export const SHARE_POSE: CameraPose = {
  position: { x: 0.7628408823642628, y: -0.6435623884337391, z: 0.9037188622481982 },
  fov: 90,
}
export const NO_LIST = '暂无清单数据'

interface Around {
  frame: Frame
  look: Look
  prices: InteriorPrices
  tree: PlanTree
  zones: Zones
  myPlans: MyPlans
  tools: Tools
  archive: LookArchive
}

/** Turns the look on screen into a stored share and hands it over to the app's share page. */
export function useShare(desk: Desk, around: Around) {
  const { engine, host, ui, edition, paths } = desk
  const service = sharesOf(desk)
  const { frame, look, prices, tree, zones, myPlans, tools, archive } = around
  const line = taskLine(ui)

  const planTitle = () => `${tree.current?.series.title ?? ''} ${tree.current?.plan.title ?? ''}`

  function priceOnScreen(): VrShareContent['price'] {
    const plan = tree.current?.plan
    if (edition.share.price === 'plan' || !plan) return plan?.price ?? false
    const total = prices.totalOf(plan.id)
    if (edition.share.price === 'detailed') return total > 0 && total
    // The shop prices plans, and zones of them; single parts have prices of their own.
    if (frame.menusIndex === PlanMenu) return total
    return frame.menusIndex === HueMenu && total > 0 && total
  }

  /** The view as a stored picture; the camera stays where the picture was taken. */
  async function takePicture(task: Task, pose = SHARE_POSE): Promise<string | undefined> {
    const isComparing = frame.is_contrast
    // Half a screen makes half a picture.
    if (isComparing) await engine.compare(null)
    engine.pose(pose)
    const picture = await engine.snapshot('share')
    if (isComparing) frame.is_contrast = await engine.compare(paths.bareInterior(tree.current?.views[0]))
    const stored = await service.storePicture(picture)
    return stored.ok ? stored.value : task.stop(wordOf(stored))
  }

  /** Stores a record of the plan and of what else is known. Nothing of an earlier share may stand in it. */
  async function createShare(
    task: Task,
    known: Partial<VrShareContent> = {},
  ): Promise<StoredShare | undefined> {
    const { current, scheme } = tree
    const content: VrShareContent = {
      ...vrShareContent(),
      image_path: current && scheme ? paths.scheme(current.plan.id, scheme.id) : [],
      plan_title: planTitle(),
      price: priceOnScreen(),
      userInfo: host.account(),
      brand_car_title: host.launch().title,
      ...known,
    }
    const stored = await service.create({ product_id: host.productId(), content, plan_id: current?.plan.id })
    return stored.ok ? { id: stored.value, content } : task.stop(wordOf(stored))
  }

  function open(task: Task, type: ShareType, { id, content }: StoredShare) {
    task.uncover()
    if (type === 1 && content.list_arr.length === 0) {
      ui.toast(NO_LIST)
      return
    }
    const account = host.account()
    const shared = {
      share_id: id,
      shareType: type,
      content,
      company: account ? account.company : '',
      phone: account ? account.phone : '',
      product_id: host.productId(),
      plan_title: content.plan_title,
    }
    const { page, pairs } =
      edition.share.price === 'plan'
        ? handBack('interior', { ...shared, price: tree.current?.plan.price })
        : handBack('interiorOwnPrice', {
            ...shared,
            factory_price: content.type !== 'mycolor' && content.price,
          })
    host.handOver(page, pairs)
  }

  /** A saved colour has its share already: it is shown again with a new picture. */
  function shareMyColor(task: Task, type: ShareType, merge_img: string) {
    const color = myPlans.color
    const stored = readContent(color?.shareInfo?.content)
    const account = host.account()
    if (!color?.share_id || !stored || !account) return task.stop(NO_SHARE)
    // Looks that were saved earlier may hold the inventory of another plan.
    const { planList: _planList, planColor: _planColor, ...look } = stored
    const image_path = paths.savedLook(account.id, color.share_id)
    open(task, type, { id: color.share_id, content: { ...look, merge_img, type: 'mycolor', image_path } })
  }

  async function shareScheme(task: Task, type: ShareType, merge_img: string) {
    if (!(await zones.initHue(task))) return
    const list_arr = archive.listArr(task, look.listArr)
    if (!list_arr) return
    task.busy('加载中')
    const shared = await createShare(task, { merge_img, list_arr, type: 'bestColor' })
    if (shared) open(task, type, shared)
  }

  async function shareLook(task: Task, type: ShareType, merge_img: string) {
    const shared = await createShare(task, { merge_img })
    if (!shared) return
    const end = await archive.store(task, shared, lookOnScreen())
    if (end === 'stored') open(task, type, shared)
  }

  const lookOnScreen = () => ({ items: look.listArr, size: tools.size })

  const goShareList = (type: ShareType) =>
    line.run(async (task) => {
      if (frame.menusIndex === MyPlanMenu && !myPlans.color) return task.stop('暂无数据')
      task.busy('生成中')
      const merge_img = await takePicture(task)
      if (!merge_img) return
      if (frame.menusIndex === MyPlanMenu) return shareMyColor(task, type, merge_img)
      await (frame.menusIndex === PlanMenu ? shareScheme : shareLook)(task, type, merge_img)
    })

  return { takePicture, createShare, lookOnScreen, goShareList }
}
export type Share = ReturnType<typeof useShare>

function readContent(text: string | undefined): VrShareContent | undefined {
  try {
    const content = JSON.parse(text ?? '') as VrShareContent | null
    return content ? { ...content, list_arr: content.list_arr ?? [] } : undefined
  } catch {
    return undefined
  }
}
