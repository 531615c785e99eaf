import type { Camera, Object3D, WebGLRenderer } from 'three'

/**
 * Has the graphics card ready before there is something to show: it finishes a program only as it first draws with it.
 * One pixel is enough, and is gone with the next frame; only for a canvas on which nothing shows yet.
 */
export function drawAhead(renderer: WebGLRenderer, object: Object3D, camera: Camera) {
  renderer.setScissor(0, 0, 1, 1)
  renderer.setScissorTest(true)
  renderer.render(object, camera)
  renderer.setScissorTest(false)
}
