import { computed, ref } from 'vue'
import { settings } from '@/settings'
import { shares } from './appShares'
import { downloadAddress, type VrShareContent } from '../content'
import { loadPicture } from './pictures'
import { Refused } from '../service'

/** The list of a stored look as an uploaded picture: shown, offered for download and noted in the share. */
export function useListPicture(share_id: string, content: VrShareContent) {
  const listImg = ref('')
  const downloadUrl = computed(() => listImg.value && downloadAddress(settings.shareHost, listImg.value))

  async function keepList(address: string) {
    await loadPicture(address)
    listImg.value = content.list_path = address
    // Refused or not, the picture is good: it stays on show and can be downloaded.
    const { ok } = await shares.replace(share_id, content)
    if (!ok) throw new Refused()
  }

  return { listImg, downloadUrl, keepList }
}
