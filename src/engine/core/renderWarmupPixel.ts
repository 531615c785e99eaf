import type { Object3D } from 'three'
import type { View } from './view'

/**
 * Renders a single pixel, because the GPU driver finishes compiling a shader program only when it is first used. The next
 * frame overwrites the pixel. Does nothing if the view shows something already.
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
