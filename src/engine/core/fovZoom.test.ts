/*
 * Sends two-finger touches to a bare event target and reads the field of view after each.
 */
import { PerspectiveCamera } from 'three'
import { expect, test, vi } from 'vitest'
import { fovZoom } from './fovZoom'

test('pinching out narrows the field of view down to its minimum, pinching in widens it', () => {
  const surface = new EventTarget() as HTMLElement
  const camera = new PerspectiveCamera(32)
  const zoomed = vi.fn()
  const zoom = fovZoom(surface, camera, { wheel: false, zoomed })
  const pinch = (type: string, span: number) => {
    const touches = [0, span].map((pageX) => ({ pageX, pageY: 0 }))
    surface.dispatchEvent(Object.assign(new Event(type), { touches }))
    return camera.fov
  }
  pinch('touchstart', 100)
  // From 32, each wider span takes off one degree; at 160 the minimum of 30 holds.
  expect([120, 140, 160].map((span) => pinch('touchmove', span))).toEqual([31, 30, 30])
  expect(pinch('touchmove', 150)).toBe(31)
  // Four moves but three calls, because the move at the limit changes nothing.
  expect(zoomed).toHaveBeenCalledTimes(3)
  zoom.dispose()
  expect(pinch('touchmove', 120)).toBe(31)
})
