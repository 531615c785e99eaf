import type { Task } from '@/editor/taskRunner'
import type { EditorUi } from '@/editor/ui'
import type { InteriorEngine } from '@/engine/panorama/interiorEngine'
import type { HdSize } from '@/engine/panorama/faces'
import type { VrShareContent } from '@/features/share/content'
import { pickData, shareService } from '@/features/share/service'
import { cdnAddress } from '@/net/address'
import type { Ask } from '@/net/ask'
import { archiveTitle } from '@/net/post'
import { noResponse, type ApiResult } from '@/net/apiResult'
import type { UserInfo } from '@/net/types'
import type { SendLook } from './editorContext'

export const NOT_SAVED = '保存失败，数据缺失'
/** The engine has said which pictures are missing. */
const NOT_PACKED = noResponse({ isReported: true })

/** A share as the server holds it. */
export interface StoredShare {
  id: number
  content: VrShareContent
}

interface ArchiveContext {
  ask: Ask
  sendLook: SendLook
  ui: EditorUi
  engine: Pick<InteriorEngine, 'packLook'>
  account(): UserInfo | false
}

/** Stores the pictures of a look that exists only on this device. */
export function useLookArchive({ ask, sendLook, engine, account }: ArchiveContext) {
  const shares = shareService(ask)

  /** The look as the tiles of a panorama; false when some of its pictures are missing. */
  function pack(task: Task, shareId: number, size: HdSize) {
    const user = account()
    task.showLoading('加载图片中')
    return engine.packLook(`${user ? user.id : ''}/${shareId}/0/`, size, task.signal)
  }

  /** Uploads them for a share; where they lie from then on. */
  async function send(task: Task, shareId: number, archive: Blob) {
    task.showLoading('上传数据中,请稍等...', 'dark')
    const sent = await sendLook(archive, { share_id: shareId, title: archiveTitle() }, task)
    return pickData(sent, ({ file_path, unzip_path }) => ({
      cube_zip: cdnAddress(file_path),
      image_path: cdnAddress(`${unzip_path}/`),
    }))
  }

  /** Both, noted in the share's record with what else is known of the look. */
  async function store(
    task: Task,
    { id, content }: StoredShare,
    size: HdSize,
    known: Pick<VrShareContent, 'type' | 'list_arr'>,
  ): Promise<ApiResult<unknown>> {
    const archive = await pack(task, id, size)
    if (!archive || !task.isCurrent()) return NOT_PACKED
    const sent = await send(task, id, archive)
    if (!sent.ok || !task.isCurrent()) return sent.ok ? NOT_PACKED : sent
    Object.assign(content, known, sent.data)
    return shares.replace(id, content, { is_save: 0 })
  }

  return { pack, send, store }
}
export type LookArchive = ReturnType<typeof useLookArchive>
