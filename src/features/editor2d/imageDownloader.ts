import type { EditorUi } from '@/editor/ui'
import { type CacheType, fetchLocal, removeLocalUrl, showFileError } from '@/app/files'
import { pageOverlays } from '@/kit'
import { cdnAddress } from '@/net/address'
import type { PlanContext } from './editorContext'
import { loadImage } from './pictures'

/** Returns the `downloadImage` function of an editor whose pictures are saved in this folder of the device's file cache. */
export const imageDownloader =
  (ui: EditorUi, type: CacheType): PlanContext['downloadImage'] =>
  async (path, { signal, isOptional }) => {
    const address = cdnAddress(path)
    const page = pageOverlays()
    const file = await fetchLocal(address, type, { signal })
    if (!file.ok) {
      if (isOptional && file.reason === 'missing') return ''
      if (!signal.aborted) showFileError(file, page)
      return false
    }
    if (await loadImage(file.path, { signal })) return file.path
    if (signal.aborted) return false
    // The file is damaged. Remove the saved copy, so that the next tap downloads it again.
    await removeLocalUrl(address)
    ui.toast('图片加载失败')
    return false
  }
