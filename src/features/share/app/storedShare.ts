import { reactive } from 'vue'
import type { EditorShareContent, VrShareContent } from '../content'
import { RequestFailed, unwrap } from '../service'
import { shares } from './appShares'
import { loadImage } from './pictures'

type ShareId = number | string

/**
 * The share of one look: its id (false until the look is stored), its scan code and its list picture. Each look needs an
 * object of its own, so that late responses for an earlier look don't change the next one.
 */
export function storedShare(share_id: ShareId | false = false) {
  const share = reactive({ share_id, scanCode: '', listImg: '' })

  return Object.assign(share, {
    /** Stores the look, unless this was done before. Returns the share's id. */
    async store(look: Parameters<typeof shares.create>[0]): Promise<ShareId> {
      return (share.share_id ||= unwrap(await shares.create(look)))
    },

    /** Requests the scan code once. After a failure the next call tries again. */
    async getQrcode(): Promise<string> {
      return (share.scanCode ||= unwrap(await shares.scanCode(share.share_id || '')))
    },

    /** Stores the address of an uploaded list picture in the share, then in `content`. Throws if this request fails. */
    async saveListPicture(
      address: string,
      content: VrShareContent | EditorShareContent,
      signal?: AbortSignal,
    ) {
      await loadImage(address)
      signal?.throwIfAborted()
      // Set before the request: even if it fails, the picture can be shown and downloaded.
      share.listImg = address
      const updated = await shares.replace(share.share_id || '', { ...content, list_path: address })
      if (!updated.ok) throw new RequestFailed('', updated.isReported)
      content.list_path = address
    },
  })
}
