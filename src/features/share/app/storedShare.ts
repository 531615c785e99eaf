import { reactive } from 'vue'
import type { EditorShareContent, VrShareContent } from '../content'
import { RequestFailed, unwrap } from '../service'
import { shares } from './appShares'
import { loadPicture } from './pictures'

type ShareId = number | string

/**
 * A look as the server knows it: its share, which may come later, the scan code and the picture of its list. Each look
 * has one of its own, so that what arrives for an earlier look never reaches the next.
 */
export function storedShare(share_id: ShareId | false = false) {
  const share = reactive({ share_id, scanCode: '', listImg: '' })

  return Object.assign(share, {
    /** Stores the look, unless it is a share already. */
    async store(look: Parameters<typeof shares.create>[0]): Promise<ShareId> {
      return (share.share_id ||= unwrap(await shares.create(look)))
    },

    /** Asked for once; after a failure the next use asks again. */
    async getQrcode(): Promise<string> {
      return (share.scanCode ||= unwrap(await shares.scanCode(share.share_id || '')))
    },

    /** Notes an uploaded list picture in the share; the look holds it once the server does. */
    async keepList(address: string, content: VrShareContent | EditorShareContent, signal?: AbortSignal) {
      await loadPicture(address)
      signal?.throwIfAborted()
      // Refused or not, the picture is good: it stays on show and can be downloaded.
      share.listImg = address
      const noted = await shares.replace(share.share_id || '', { ...content, list_path: address })
      if (!noted.ok) throw new RequestFailed('', noted.isReported)
      content.list_path = address
    },
  })
}
