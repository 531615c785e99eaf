import { MathUtils, type PerspectiveCamera } from 'three'
import { Disposables } from './disposables'

const NARROWEST = 30
const WIDEST = 90

/**
 * Changes the field of view in steps of one degree by pinch and wheel. Moving the camera instead would not work, because
 * it stands in the center of the panorama.
 */
export function fovZoom(
  surface: HTMLElement,
  camera: PerspectiveCamera,
  { wheel, zoomed }: { wheel: boolean; zoomed: () => void },
): Disposables {
  const disposables = new Disposables()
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
  disposables.listen(surface, 'touchstart', pinch, { passive: true })
  disposables.listen(surface, 'touchmove', pinch, { passive: true })

  if (wheel) {
    const turn = (event: WheelEvent) => {
      event.preventDefault()
      if (event.deltaY) widen(event.deltaY > 0 ? 1 : -1)
    }
    // Use the capture phase to run before the controls: their "end" event loads the tiles that are in view by then.
    disposables.listen(surface, 'wheel', turn, { passive: false, capture: true })
  }
  return disposables
}
