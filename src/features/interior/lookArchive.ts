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
/** Marked as reported, because the engine has shown an error message. */
const NOT_PACKED = noResponse({ isReported: true })

/** A share that is stored on the server. */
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

/** Uploads the pictures of a look that exists only on this device. */
export function useLookArchive({ ask, sendLook, engine, account }: ArchiveContext) {
  const shares = shareService(ask)

  /** Packs the look into an archive of panorama tiles. Returns false if pictures are missing. */
  function pack(task: Task, shareId: number, size: HdSize) {
    const user = account()
    task.showLoading('加载图片中')
    return engine.packLook(`${user ? user.id : ''}/${shareId}/0/`, size, task.signal)
  }

  /** Uploads the archive for a share. Returns the addresses of the archive and of the unpacked pictures. */
  async function send(task: Task, shareId: number, archive: Blob) {
    task.showLoading('上传数据中,请稍等...', 'dark')
    const sent = await sendLook(archive, { share_id: shareId, title: archiveTitle() }, task)
    return pickData(sent, ({ file_path, unzip_path }) => ({
      cube_zip: cdnAddress(file_path),
      image_path: cdnAddress(`${unzip_path}/`),
    }))
  }

  /** Packs and uploads the look, then adds the addresses and the look's items to the share's record. */
  async function store(
    task: Task,
    { id, content }: StoredShare,
    size: HdSize,
    look: Pick<VrShareContent, 'type' | 'list_arr'>,
  ): Promise<ApiResult<unknown>> {
    const archive = await pack(task, id, size)
    if (!archive || !task.isCurrent()) return NOT_PACKED
    const sent = await send(task, id, archive)
    if (!sent.ok || !task.isCurrent()) return sent.ok ? NOT_PACKED : sent
    Object.assign(content, look, sent.data)
    return shares.replace(id, content, { is_save: 0 })
  }

  return { pack, send, store }
}
export type LookArchive = ReturnType<typeof useLookArchive>
