import type { EditorUi } from '@/editor/ui'
import { type CacheType, getLocalUrl, removeLocalUrl } from '@/app/files'
import { cdnAddress } from '@/net/address'
import type { PlanContext } from './editorContext'
import { loadImage } from './pictures'

/** Returns the `downloadImage` function of an editor whose pictures are saved in this folder of the device's file cache. */
export const imageDownloader =
  (ui: EditorUi, type: CacheType): PlanContext['downloadImage'] =>
  async (path, { signal }) => {
    const address = cdnAddress(path)
    const file = await getLocalUrl(address, type, signal)
    if (!file || (await loadImage(file, { signal }))) return file
    if (signal.aborted) return false
    // The file is damaged. Remove the saved copy, so that the next tap downloads it again.
    await removeLocalUrl(address)
    ui.toast('图片加载失败')
    return false
  }
