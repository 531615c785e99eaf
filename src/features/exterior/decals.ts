import { reactive } from 'vue'
import { DOUBLE_TAP_MS } from '@/base/doubleTap'
import type { CarHit } from '@/engine/model/types'
import { NO_ANSWER } from '@/net/apiResult'
import type { ExteriorContext } from './editorContext'
import { stickerOf } from './products'
import type { MenuState } from './menuState'
import { isDecal, type PartType } from './types'
import type { ViewerTap, CanvasTaps } from './canvasTaps'

const DECAL = 'o_velnor_map_'
export const isOnDecal = ({ mesh }: CarHit) => mesh.includes(DECAL)

/** Sticks the chosen picture on the body where staff tap twice, and changes the decal that is there. */
export function useDecals(
  { engine, ui }: Pick<ExteriorContext, 'engine' | 'ui'>,
  menuState: MenuState,
  canvasTaps: CanvasTaps,
) {
  let lastTapMs = 0

  const decals = reactive({
    /** Of the decal whose handles show. */
    selected: undefined as { name: string; leftPx: number; topPx: number } | undefined,
    /** The names of all decals on the car. */
    placed: new Set<string>(),
    /** Taps count while decals are on offer. */
    arm(type?: PartType) {
      lastTapMs = performance.now()
      canvasTaps.listen('decal', isDecal(type) ? tap : undefined)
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
    turn: (by: 1 | -1) => engine.turnDecal(decals.selected!.name, by),
  })

  function tap(at: ViewerTap) {
    const now = performance.now()
    const isDouble = now - lastTapMs < DOUBLE_TAP_MS
    lastTapMs = now
    if (isDouble) void place(at)
  }

  async function place(at: ViewerTap) {
    const [nearest, behind] = engine.pick(at, 'car')
    if (!nearest) return
    const decal = [nearest, nearest.mesh === 'carBody' ? behind : undefined].find(
      (hit) => hit && isOnDecal(hit),
    )
    const { leftPx, topPx } = at
    if (decal) {
      decals.selected = { name: decal.mesh, leftPx, topPx }
      return
    }
    const { product, type } = menuState
    // Earlier shops file the picture as the decal's model.
    const path = isDecal(type) && product && (stickerOf(product) || product.model_path)
    if (nearest.mesh !== 'carBody' || !path) return
    const close = ui.showLoading('加载中')
    const name = await engine.placeDecal(nearest, path)
    close()
    if (!name) return ui.toast(NO_ANSWER)
    decals.placed.add(name)
    decals.selected = { name, leftPx, topPx }
  }

  return decals
}
export type Decals = ReturnType<typeof useDecals>
