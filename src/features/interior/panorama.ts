import { reactive, ref } from 'vue'
import type { Outcome } from '@/engine/core/tasks'
import type { HdSize } from '@/engine/panorama/faces'
import type { LayeredLook } from '@/engine/panorama/types'
import type { Desk } from './desk'
import type { Frame } from './frame'
import type { TileView } from './ports'

export const NO_PICTURE = '暂无效果图'

/** What is on screen: a whole panorama as tiles, or layers over the unchanged interior. */
export type Shown = 'nothing' | 'tiles' | 'zones' | 'parts' | 'composite'

/** Knows what the engine shows, so that everybody else only says what should be shown next. */
export function usePanorama({ engine, host, ui, edition }: Desk, frame: Frame) {
  const shown = ref<Shown>('nothing')

  /** Replaces whatever is shown. When pictures are missing, what was shown stays. */
  async function showTiles(view: TileView & { mask?: string }): Promise<Outcome> {
    const before = shown.value
    const end = await (before === 'tiles' ? engine.swap(view) : engine.start(view))
    if (end === 'shown') shown.value = 'tiles'
    return end
  }

  /** For looks that have no pictures: there is nothing to compare either. */
  function clear() {
    engine.release()
    shown.value = 'nothing'
    frame.is_contrast = false
  }

  async function showLayers(look: LayeredLook, as: 'zones' | 'parts', progress?: string) {
    if (!look.base) {
      ui.toast('该方案未上底图')
      return false
    }
    // Looks made of many parts are too much for some tablets.
    const isMerged = as === 'parts' && edition.diy.mergedOnIos && host.launch().isIos
    const isShown = await engine.showLayers(look, { progress, isMerged })
    if (isShown) shown.value = as
    return isShown
  }

  async function showComposite(look: LayeredLook, size: HdSize) {
    const isShown = await engine.composeHd(look, size)
    if (isShown) shown.value = 'composite'
    return isShown
  }

  return reactive({
    shown,
    showTiles,
    clear,
    showLayers,
    showComposite,
  })
}
export type Panorama = ReturnType<typeof usePanorama>
