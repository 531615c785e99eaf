import { MathUtils, type PerspectiveCamera } from 'three'
import { Disposables } from './disposables'

const NARROWEST = 30
const WIDEST = 90

/**
 * Pinch and wheel change the field of view by whole degrees: the camera stands inside the picture, where
 * coming nearer would show nothing new.
 */
export function fovZoom(
  surface: HTMLElement,
  camera: PerspectiveCamera,
  { wheel, zoomed }: { wheel: boolean; zoomed: () => void },
): Disposables {
  const owner = new Disposables()
  let lastSpan: number | undefined

  const widen = (degrees: 1 | -1) => {
    if (degrees > 0 ? camera.fov >= WIDEST : camera.fov <= NARROWEST) return
    camera.fov = MathUtils.clamp(camera.fov + degrees, NARROWEST, WIDEST)
    camera.updateProjectionMatrix()
    zoomed()
  }

  const pinch = ({ touches }: TouchEvent) => {
    const [a, b] = touches
    if (touches.length !== 2 || !a || !b) return
    const span = Math.hypot(Math.ceil(a.pageX) - Math.ceil(b.pageX), Math.ceil(a.pageY) - Math.ceil(b.pageY))
    if (lastSpan !== undefined) widen(span > lastSpan ? -1 : 1)
    lastSpan = span
  }
  owner.listen(surface, 'touchstart', pinch, { passive: true })
  owner.listen(surface, 'touchmove', pinch, { passive: true })

  if (wheel) {
    const turn = (event: WheelEvent) => {
      event.preventDefault()
      if (event.deltaY) widen(event.deltaY > 0 ? 1 : -1)
    }
    // Ahead of the controls, which report the end of a movement: what is in view by then gets loaded.
    owner.listen(surface, 'wheel', turn, { passive: false, capture: true })
  }
  return owner
}
