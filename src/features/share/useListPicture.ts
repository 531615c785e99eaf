import { ref } from 'vue'
import { settings } from '@/settings'
import { shares } from './appShares'
import { downloadAddress, type VrShareContent } from './content'
import { drawList } from './drawList'
import { layOutList } from './listPicture'
import { loadPicture } from './pictures'
import { take } from './service'

/** The configuration list of a stored look as one picture, uploaded and noted in the share. */
export function useListPicture(
  share: { id: string; content: VrShareContent; plan_title: string },
  scanCode: () => Promise<string>,
) {
  const shareCarImg = ref('')
  const downloadUrl = ref('')

  async function makeList() {
    const { content, plan_title } = share
    const [look, code] = await Promise.all([
      loadPicture(content.merge_img || ''),
      scanCode().then(loadPicture),
    ])
    const list = layOutList(
      { ...content, plan_title },
      { width: look.naturalWidth, height: look.naturalHeight },
    )
    const address = take(await shares.uploadPicture(await drawList(list, { look, scanCode: code })))
    await loadPicture(address)
    shareCarImg.value = address
    downloadUrl.value = downloadAddress(settings.shareHost, address)
    content.list_path = address
    const stored = await shares.replace(share.id, content)
    // The picture is good all the same: it stays on show and can be downloaded.
    take(stored.ok ? stored : { ok: false, msg: '' })
  }

  return { shareCarImg, downloadUrl, makeList }
}
