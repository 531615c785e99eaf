import type { PerspectiveCamera } from 'three'
import { Owner } from './owner'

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
): Owner {
  const owner = new Owner()
  let lastSpan: number | undefined

  const widen = (degrees: 1 | -1) => {
    const fov = camera.fov + degrees
    if (degrees > 0 ? camera.fov >= WIDEST : camera.fov <= NARROWEST) return
    camera.fov = Math.min(WIDEST, Math.max(NARROWEST, fov))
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
    owner.listen(surface, 'wheel', turn, { passive: false })
  }
  return owner
}
