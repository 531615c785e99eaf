import { reactive } from 'vue'
import { DOUBLE_TAP_MS } from '@/base/doubleTap'
import type { CarHit } from '@/engine/model/types'
import { NETWORK_ERROR } from '@/net/apiResult'
import type { ExteriorContext } from './editorContext'
import { stickerOf } from './products'
import type { MenuState } from './menuState'
import { isDecal, type PartType } from './types'
import type { CanvasTap, CanvasTaps } from './canvasTaps'

const DECAL = 'o_velnor_map_'
export const isOnDecal = ({ mesh }: CarHit) => mesh.includes(DECAL)

/** A double tap on the body places a decal with the selected picture, or selects the decal there to change it. */
export function useDecals(
  { engine, ui }: Pick<ExteriorContext, 'engine' | 'ui'>,
  menuState: MenuState,
  canvasTaps: CanvasTaps,
) {
  let lastTapMs = 0

  const decals = reactive({
    /** The selected decal, and the screen position of its controls. */
    selected: undefined as { name: string; leftPx: number; topPx: number } | undefined,
    /** The names of all decals on the car. */
    placed: new Set<string>(),
    /** Listens for double taps if the open product type is a decal; stops listening otherwise. */
    listenForTaps(type?: PartType) {
      lastTapMs = performance.now()
      canvasTaps.listen('decal', isDecal(type) ? handleTap : undefined)
    },
    close() {
      decals.selected = undefined
    },
    remove() {
      const { selected } = decals
      decals.close()
      if (!selected) return
      engine.removeDecal(selected.name)
      decals.placed.delete(selected.name)
    },
    removeAll() {
      decals.close()
      engine.removeDecals()
      decals.placed.clear()
    },
    move: (to: 'up' | 'down' | 'left' | 'right') => engine.moveDecal(decals.selected!.name, to),
    scale: (by: 'more' | 'less') => engine.scaleDecal(decals.selected!.name, by),
    rotate: (by: 1 | -1) => engine.rotateDecal(decals.selected!.name, by),
  })

  function handleTap(tap: CanvasTap) {
    const now = performance.now()
    const isDouble = now - lastTapMs < DOUBLE_TAP_MS
    lastTapMs = now
    if (isDouble) void handleDoubleTap(tap)
  }

  async function handleDoubleTap(tap: CanvasTap) {
    const [nearest, behind] = engine.pick(tap, 'car')
    if (!nearest) return
    const decal = [nearest, nearest.mesh === 'carBody' ? behind : undefined].find(
      (hit) => hit && isOnDecal(hit),
    )
    const { leftPx, topPx } = tap
    if (decal) {
      decals.selected = { name: decal.mesh, leftPx, topPx }
      return
    }
    const { product, type } = menuState
    // Older shops store the picture of a decal in `model_path`.
    const path = isDecal(type) && product && (stickerOf(product) || product.model_path)
    if (nearest.mesh !== 'carBody' || !path) return
    const close = ui.showLoading('加载中')
    const name = await engine.placeDecal(nearest, path)
    close()
    if (!name) return ui.toast(NETWORK_ERROR)
    decals.placed.add(name)
    decals.selected = { name, leftPx, topPx }
  }

  return decals
}
export type Decals = ReturnType<typeof useDecals>
