import type { Task } from '@/editor/taskLine'
import type { HdSize } from '@/engine/panorama/faces'
import type { PartGroup, VrShareContent } from '@/features/share/content'
import { cdnAddress } from '@/net/address'
import { archiveTitle } from '@/net/post'
import { wordOf } from '@/net/reply'
import { type Desk, refuseMismatch, sharesOf } from './desk'
import { type Frame, HueMenu } from './frame'
import { foldItems, sortItems } from './rules'
import type { PlanTree } from './planTree'
import type { InteriorPrices } from './prices'
import type { HueGroupItem } from './types'

export const NOT_SAVED = '保存失败，数据缺失'

/** A share as the server holds it. */
export interface StoredShare {
  id: number
  content: VrShareContent
}

/** What is known of the look on screen when it is packed. */
interface LookOnScreen {
  items: HueGroupItem[]
  size: HdSize
}

/** Stores a look that exists only on this device: packed as panorama tiles, uploaded, noted in its share. */
export function useLookArchive(
  desk: Pick<Desk, 'ask' | 'sendLook' | 'ui'> & {
    engine: Pick<Desk['engine'], 'packLook'>
    host: Pick<Desk['host'], 'account'>
    edition: { share: Pick<Desk['edition']['share'], 'price'> }
  },
  frame: Pick<Frame, 'menusIndex'>,
  tree: Pick<PlanTree, 'current'>,
  prices: InteriorPrices,
) {
  const { sendLook, engine, host, ui, edition } = desk
  const shares = sharesOf(desk)

  function partPrices() {
    const plan = tree.current?.plan
    if (edition.share.price === 'detailed' && plan && prices.plans.of(plan.id)) return prices.partsOf(plan.id)
  }

  /** The look as a list of parts; false, with a word to staff, when it doesn't match the product. */
  function listArr(task: Task, items: HueGroupItem[]): PartGroup[] | false {
    const parts = tree.current?.parts
    const sorted = sortItems(items, parts?.parts ?? [])
    if (sorted) return foldItems(parts?.types ?? [], sorted, partPrices())
    refuseMismatch(task, ui)
    return false
  }

  /** Packs the look as panorama tiles and uploads them; where they lie now, or why they don't. */
  async function upload(
    task: Task,
    shareId: number,
    size: HdSize,
  ): Promise<{ file_path: string; unzip_path: string } | 'notPacked' | 'notStored'> {
    const account = host.account()
    task.busy('加载图片中')
    const archive = await engine.packLook(`${account ? account.id : ''}/${shareId}/0/`, size)
    if (!archive) return 'notPacked'

    task.busy('上传数据中,请稍等...', 'dark')
    const sent = await sendLook(archive, { share_id: shareId, title: archiveTitle() })
    if (sent.ok) return sent.data
    task.stop(sent.why === 'refused' ? wordOf(sent, NOT_SAVED) : sent.isTold ? '' : NOT_SAVED)
    return 'notStored'
  }

  const typeOnScreen = () => (frame.menusIndex === HueMenu ? 'hueColor' : 'diyColor')

  async function store(
    task: Task,
    { id: shareId, content }: StoredShare,
    look: LookOnScreen,
  ): Promise<'stored' | 'notPacked' | 'notStored'> {
    const uploaded = await upload(task, shareId, look.size)
    if (typeof uploaded === 'string') return uploaded
    const list = listArr(task, look.items)
    if (!list) return 'notStored'
    const { file_path, unzip_path } = uploaded
    Object.assign(content, {
      type: typeOnScreen(),
      cube_zip: cdnAddress(file_path),
      image_path: cdnAddress(`${unzip_path}/`),
      list_arr: list,
    } satisfies Partial<VrShareContent>)
    const noted = await shares.replace(shareId, content, { is_save: 0 })
    if (noted.ok) return 'stored'
    task.stop(noted.msg || NOT_SAVED)
    return 'notStored'
  }

  return { listArr, typeOnScreen, upload, store }
}
export type LookArchive = ReturnType<typeof useLookArchive>
