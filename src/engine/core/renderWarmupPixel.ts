import type { Object3D } from 'three'
import type { View } from './view'

/**
 * Has the graphics card ready before there is something to show: it finishes a program only as it first draws with it.
 * One pixel is enough, and is gone with the next frame; where something shows already, nothing happens.
 */
export function renderWarmupPixel(view: View, object: Object3D = view.scene) {
  const { stage, camera } = view
  if (!view.isBlank || !stage.isShowing(view)) return
  const { renderer } = stage
  renderer.setScissor(0, 0, 1, 1)
  renderer.setScissorTest(true)
  renderer.render(object, camera)
  renderer.setScissorTest(false)
}
