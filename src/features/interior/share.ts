import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { CameraPose } from '@/engine/core/view'
import { type PartGroup, type VrShareContent, vrShareContent } from '@/features/share/content'
import { sharePageLink, shopContact } from '@/features/share/routes'
import { shareService } from '@/features/share/service'
import { noResponse, refusedResult, type ApiResult, errorMessage } from '@/net/apiResult'
import { type InteriorContext, stopForMismatch } from './editorContext'
import type { PageState } from './pageState'
import type { Look } from './look'
import { type LookArchive, NOT_SAVED, type StoredShare } from './lookArchive'
import { type MyPlans, SHARE_MISSING } from './myPlans'
import type { Panorama } from './panorama'
import { NOT_LOADED, type PlanTree } from './planTree'
import type { SnapshotPosition } from './host'
import type { InteriorPrices } from './prices'
import { groupItemsByPart, materialLevel, sortItems } from './rules'
import type { Tools } from './tools'
import type { HueGroupItem } from './types'
import type { Zones } from './zones'

/** 0: poster, 1: list of parts. */
export type ShareType = 0 | 1

/** Camera pose for posters. */
export const SHARE_POSE: CameraPose = {
  position: { x: 0.7628408823642628, y: -0.6435623884337391, z: 0.9037188622481982 },
  fov: 90,
}
export const NO_LIST = '暂无清单数据'

export const CANCELLED = noResponse({ reason: 'cancelled' })

/** The fields of a share's record that describe the look on screen. */
export interface SharedLook {
  type: 'bestColor' | 'hueColor' | 'diyColor'
  list_arr: PartGroup[]
}

interface ShareDeps {
  pageState: PageState
  look: Look
  panorama: Panorama
  prices: InteriorPrices
  tree: PlanTree
  zones: Zones
  myPlans: MyPlans
  tools: Tools
  archive: LookArchive
}

/** Stores the look on screen as a share and opens the app's share page with it. */
export function useShare({ ask, host, ui, edition, paths }: InteriorContext, deps: ShareDeps) {
  const service = shareService(ask)
  const { pageState, look, panorama, prices, tree, zones, myPlans, tools, archive } = deps
  const taskRunner = createTaskRunner(ui, { isCancelledByBackKey: true })

  /** CDN folder of the current scheme's pictures. */
  const schemeFolder = () =>
    tree.current && tree.scheme ? paths.scheme(tree.current.plan.id, tree.scheme.id) : undefined
  const planTitle = () => `${tree.current?.series.title ?? ''} ${tree.current?.plan.title ?? ''}`

  function priceOnScreen(): VrShareContent['price'] {
    const plan = tree.current?.plan
    if (edition.share.price === 'plan' || !plan) return plan?.price ?? false
    const total = prices.totalOf(plan.id)
    if (edition.share.price === 'detailed') return total > 0 && total
    // The total is valid for plans and their zones. In the parts menu each material has its own price.
    if (pageState.menu === 'plans') return total
    return pageState.menu === 'zones' && total > 0 && total
  }

  function partPrices() {
    const plan = tree.current?.plan
    if (edition.share.price === 'detailed' && plan && prices.plans.get(plan.id)?.price)
      return prices.partsOf(plan.id)
  }

  /** Adds the shop's price of the item's material, if there is one. */
  function withPrice(item: HueGroupItem): HueGroupItem {
    const { plan, parts } = tree.current!
    const part = parts.types.find(({ named }) => named === item.type_named)
    const material = Number(item[`attr_id${materialLevel(item, edition.diy)}`])
    const price = part && prices.ofMaterial({ plan, part, subPart: { id: item.attr_id3 } }, material)
    return price?.price ? { ...item, factory_price: price.price, price_id: price.id } : item
  }

  function lookType(): SharedLook['type'] {
    if (pageState.menu === 'plans') return 'bestColor'
    return pageState.menu === 'zones' ? 'hueColor' : 'diyColor'
  }

  /** The items of the look on screen, part by part. Shows a message and returns undefined if they can't be listed. */
  async function readLook(task: Task): Promise<SharedLook | undefined> {
    const type = lookType()
    // The items of a scheme are those of its zone colors.
    if (type === 'bestColor' && !(await zones.applySchemeColors(task))) return
    if (!task.isCurrent()) return
    const plan = tree.current?.plan
    // A look that is shared together with another one has no price.
    if (plan && !host.share && !(await prices.ensurePlanPrice(plan.id, task))) return
    const { types = [], parts = [] } = tree.current?.parts ?? {}
    const sorted = sortItems(look.applied, parts)
    if (!sorted) return stopForMismatch(task, ui)
    const items = type === 'diyColor' ? sorted.map(withPrice) : sorted
    return { type, list_arr: groupItemsByPart(types, items, partPrices()) }
  }

  /** Takes a snapshot and stores it. `data` is the stored path, or false if there is no picture on screen. */
  async function takePicture(
    task: Task,
    { pose, view }: SnapshotPosition = { pose: SHARE_POSE },
  ): Promise<ApiResult<string | false>> {
    if (panorama.shown === 'nothing') return { ok: true, data: false, msg: '' }
    const viewpoint = view === undefined ? undefined : tree.otherViewpoint(view)
    const picture = await panorama.takeSnapshot(task, pose, 'share', viewpoint)
    if (!task.isCurrent()) return CANCELLED
    return picture ? service.storePicture(picture) : refusedResult(NOT_LOADED)
  }

  /** Stores a new share of the plan. It must not contain anything of an earlier share. */
  async function createShare(fields: Partial<VrShareContent>): Promise<ApiResult<StoredShare>> {
    const plan_id = tree.current?.plan.id
    const content: VrShareContent = {
      ...vrShareContent(),
      image_path: schemeFolder() ?? [],
      plan_title: planTitle(),
      price: priceOnScreen(),
      userInfo: host.account(),
      brand_car_title: host.launch().title,
      ...fields,
    }
    const stored = await service.create({ product_id: host.productId(), content, plan_id })
    return stored.ok ? { ...stored, data: { id: stored.data, content } } : stored
  }

  function open(task: Task, type: ShareType, { id, content }: StoredShare) {
    if (type === 1 && content.list_arr.length === 0) return task.stop(NO_LIST)
    task.closeLoading()
    const shared = {
      share_id: id,
      shareType: type,
      content,
      ...shopContact(host.account()),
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

  /** Shares a saved color. Its share exists already and only gets a new picture. */
  async function shareSaved(task: Task, type: ShareType) {
    const { color } = myPlans
    const stored = readContent(color?.shareInfo?.content)
    const account = host.account()
    if (myPlans.colors.length === 0) return task.stop('暂无数据')
    if (!color || myPlans.isColorPending) return task.stop(edition.saved.timeoutText)
    if (!color.share_id || !stored || !account) return task.stop(SHARE_MISSING)
    const picture = await takePicture(task)
    if (!task.isCurrent()) return
    if (!picture.ok) return task.stop(errorMessage(picture))
    // Older saved looks may contain the list of another plan.
    const { planList: _planList, planColor: _planColor, ...look } = stored
    const image_path = paths.savedLook(account.id, color.share_id)
    const content = { ...look, merge_img: picture.data, type: 'mycolor' as const, image_path }
    open(task, type, { id: color.share_id, content })
  }

  /** Stores the look on screen as a share. Uploads its pictures, except those of schemes: the server has them. */
  async function storeLook(task: Task): Promise<ApiResult<StoredShare> | undefined> {
    const sharedLook = await readLook(task)
    if (!sharedLook) return
    // Read the price now. If it changed while the picture is stored, it would no longer match the list.
    const price = priceOnScreen()
    const picture = await takePicture(task)
    if (!task.isCurrent()) return CANCELLED
    if (!picture.ok) return picture
    task.showLoading('加载中')
    const isScheme = sharedLook.type === 'bestColor'
    const shared = await createShare({ price, merge_img: picture.data, ...(isScheme && sharedLook) })
    if (!task.isCurrent()) return CANCELLED
    if (isScheme || !shared.ok) return shared
    const stored = await archive.store(task, shared.data, tools.size, sharedLook)
    if (!task.isCurrent()) return CANCELLED
    return stored.ok ? shared : stored
  }

  return {
    schemeFolder,
    lookType,
    readLook,
    takePicture,
    createShare,
    storeLook,
    share: (type: ShareType) =>
      taskRunner.run(async (task) => {
        task.showLoading('生成中')
        if (pageState.menu === 'saved') return shareSaved(task, type)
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
