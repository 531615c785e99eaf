import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { CameraPose } from '@/engine/core/view'
import { type PartGroup, type VrShareContent, vrShareContent } from '@/features/share/content'
import { sharePageLink } from '@/features/share/routes'
import { shareService } from '@/features/share/service'
import { noResponse, refusedResult, type ApiResult, errorMessage } from '@/net/apiResult'
import { type InteriorContext, refuseMismatch } from './editorContext'
import type { Frame } from './pageState'
import type { Look } from './look'
import { type LookArchive, NOT_SAVED, type StoredShare } from './lookArchive'
import { type MyPlans, SHARE_MISSING } from './myPlans'
import type { Panorama } from './panorama'
import { NOT_LOADED, type PlanTree } from './planTree'
import type { PicturePlace } from './host'
import type { InteriorPrices } from './prices'
import { groupItemsByPart, materialLevel, sortItems } from './rules'
import type { Tools } from './tools'
import type { HueGroupItem } from './types'
import type { Zones } from './zones'

/** 0 a poster, 1 a list of parts. */
export type ShareType = 0 | 1

/** From where posters show a car. */
export const SHARE_POSE: CameraPose = {
  position: { x: 0.7628408823642628, y: -0.6435623884337391, z: 0.9037188622481982 },
  fov: 90,
}
export const NO_LIST = '暂无清单数据'

/** Staff didn't wait for it. */
export const CANCELLED = noResponse({ reason: 'cancelled' })

/** The look on screen, as a share's record tells it. */
export interface SharedLook {
  type: 'bestColor' | 'hueColor' | 'diyColor'
  list_arr: PartGroup[]
}

interface ShareDeps {
  frame: Frame
  look: Look
  panorama: Panorama
  prices: InteriorPrices
  tree: PlanTree
  zones: Zones
  myPlans: MyPlans
  tools: Tools
  archive: LookArchive
}

/** Turns the look on screen into a stored share and hands it over to the app's share page. */
export function useShare({ ask, host, ui, edition, paths }: InteriorContext, deps: ShareDeps) {
  const service = shareService(ask)
  const { frame, look, panorama, prices, tree, zones, myPlans, tools, archive } = deps
  const taskRunner = createTaskRunner(ui, { isEndedByBack: true })

  /** Where the current scheme's pictures lie. */
  const schemeFolder = () =>
    tree.current && tree.scheme ? paths.scheme(tree.current.plan.id, tree.scheme.id) : undefined
  const planTitle = () => `${tree.current?.series.title ?? ''} ${tree.current?.plan.title ?? ''}`

  function priceOnScreen(): VrShareContent['price'] {
    const plan = tree.current?.plan
    if (edition.share.price === 'plan' || !plan) return plan?.price ?? false
    const total = prices.totalOf(plan.id)
    if (edition.share.price === 'detailed') return total > 0 && total
    // The shop prices plans, and zones of them; single parts have prices of their own.
    if (frame.menu === 'plans') return total
    return frame.menu === 'zones' && total > 0 && total
  }

  function partPrices() {
    const plan = tree.current?.plan
    if (edition.share.price === 'detailed' && plan && prices.plans.get(plan.id)?.price)
      return prices.partsOf(plan.id)
  }

  /** What is dressed by hand tells what its materials cost. */
  function withPrice(item: HueGroupItem): HueGroupItem {
    const { plan, parts } = tree.current!
    const part = parts.types.find(({ named }) => named === item.type_named)
    const material = Number(item[`attr_id${materialLevel(item, edition.diy)}`])
    const known = part && prices.ofMaterial({ plan, part, subPart: { id: item.attr_id3 } }, material)
    return known?.price ? { ...item, factory_price: known.price, price_id: known.id } : item
  }

  /** What the customer sees, part by part; nothing, with a word to staff, when that can't be told. */
  async function readLook(task: Task): Promise<SharedLook | undefined> {
    const isScheme = frame.menu === 'plans'
    // A scheme is the colours that it names for each zone.
    if (isScheme && !(await zones.takeScheme(task))) return
    if (!task.isCurrent()) return
    const plan = tree.current?.plan
    // A look that is shared together with another one names no price.
    if (plan && !host.share && !(await prices.isPlanKnown(plan.id, task))) return
    const { types = [], parts = [] } = tree.current?.parts ?? {}
    const sorted = sortItems(look.applied, parts)
    if (!sorted) return refuseMismatch(task, ui)
    const type = isScheme ? 'bestColor' : frame.menu === 'zones' ? 'hueColor' : 'diyColor'
    const items = type === 'diyColor' ? sorted.map(withPrice) : sorted
    return { type, list_arr: groupItemsByPart(types, items, partPrices()) }
  }

  /** The view as a stored picture; false where there is nothing to see. */
  async function takePicture(
    task: Task,
    { pose, view }: PicturePlace = { pose: SHARE_POSE },
  ): Promise<ApiResult<string | false>> {
    if (panorama.shown === 'nothing') return { ok: true, data: false, msg: '' }
    const viewpoint = view === undefined ? undefined : tree.otherViewpoint(view)
    const picture = await panorama.takeSnapshot(task, pose, 'share', viewpoint)
    if (!task.isCurrent()) return CANCELLED
    return picture ? service.storePicture(picture) : refusedResult(NOT_LOADED)
  }

  /** Stores a record of the plan and of what else is known. Nothing of an earlier share may stand in it. */
  async function createShare(known: Partial<VrShareContent>): Promise<ApiResult<StoredShare>> {
    const plan_id = tree.current?.plan.id
    const content: VrShareContent = {
      ...vrShareContent(),
      image_path: schemeFolder() ?? [],
      plan_title: planTitle(),
      price: priceOnScreen(),
      userInfo: host.account(),
      brand_car_title: host.launch().title,
      ...known,
    }
    const stored = await service.create({ product_id: host.productId(), content, plan_id })
    return stored.ok ? { ...stored, data: { id: stored.data, content } } : stored
  }

  function open(task: Task, type: ShareType, { id, content }: StoredShare) {
    if (type === 1 && content.list_arr.length === 0) return task.stop(NO_LIST)
    task.closeLoading()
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
    const { page, query } =
      edition.share.price === 'plan'
        ? sharePageLink('interior', { ...shared, price: tree.current?.plan.price })
        : sharePageLink('interiorOwnPrice', {
            ...shared,
            factory_price: content.type !== 'mycolor' && content.price,
          })
    host.openAppPage(page, query)
  }

  /** A saved colour has its share already: it is shown again with a new picture. */
  async function shareSaved(task: Task, type: ShareType) {
    const { color } = myPlans
    const stored = readContent(color?.shareInfo?.content)
    const account = host.account()
    if (myPlans.colors.length === 0) return task.stop('暂无数据')
    if (!color || myPlans.isColorPending) return task.stop(edition.saved.lateText)
    if (!color.share_id || !stored || !account) return task.stop(SHARE_MISSING)
    const picture = await takePicture(task)
    if (!task.isCurrent()) return
    if (!picture.ok) return task.stop(errorMessage(picture))
    // Looks that were saved earlier may hold the inventory of another plan.
    const { planList: _planList, planColor: _planColor, ...look } = stored
    const image_path = paths.savedLook(account.id, color.share_id)
    const content = { ...look, merge_img: picture.data, type: 'mycolor' as const, image_path }
    open(task, type, { id: color.share_id, content })
  }

  /** A scheme is shared as it is sold, any other look with pictures of its own. */
  async function storeLook(task: Task): Promise<ApiResult<StoredShare> | undefined> {
    const known = await readLook(task)
    if (!known) return
    // One that comes while the picture is stored would be another than the list's.
    const price = priceOnScreen()
    const picture = await takePicture(task)
    if (!task.isCurrent()) return CANCELLED
    if (!picture.ok) return picture
    task.showLoading('加载中')
    const isScheme = known.type === 'bestColor'
    const shared = await createShare({ price, merge_img: picture.data, ...(isScheme && known) })
    if (!task.isCurrent()) return CANCELLED
    if (isScheme || !shared.ok) return shared
    const stored = await archive.store(task, shared.data, tools.size, known)
    if (!task.isCurrent()) return CANCELLED
    return stored.ok ? shared : stored
  }

  return {
    schemeFolder,
    readLook,
    takePicture,
    createShare,
    storeLook,
    share: (type: ShareType) =>
      taskRunner.run(async (task) => {
        task.showLoading('生成中')
        if (frame.menu === 'saved') return shareSaved(task, type)
        const shared = await storeLook(task)
        if (!task.isCurrent()) return
        if (shared?.ok) open(task, type, shared.data)
        else if (shared) task.stop(errorMessage(shared, NOT_SAVED))
      }),
  }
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
