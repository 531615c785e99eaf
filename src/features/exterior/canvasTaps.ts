import type { CanvasPoint } from '@/engine/model/types'

export interface CanvasTap extends CanvasPoint {
  /** Position on the screen. */
  leftPx: number
  topPx: number
}
type Listener = (tap: CanvasTap) => void

/** A longer movement is a drag, which rotates the car. */
const MAX_TAP_MOVE_PX = 10

/** Detects taps on the 3D canvas. There is one listener for the color-mix and one for decals. */
export function useCanvasTaps() {
  const listeners: Partial<Record<'part' | 'decal', Listener>> = {}
  let from: { x: number; y: number } | undefined
  return {
    /** Sets a listener, or removes it if none is given. */
    listen(slot: 'part' | 'decal', listener?: Listener) {
      listeners[slot] = listener
    },
    pointerdown({ clientX: x, clientY: y }: PointerEvent) {
      from = { x, y }
    },
    click({ clientX: leftPx, clientY: topPx }: MouseEvent) {
      if (from && Math.hypot(leftPx - from.x, topPx - from.y) > MAX_TAP_MOVE_PX) return
      const x = (leftPx / innerWidth) * 2 - 1
      const y = 1 - (topPx / innerHeight) * 2
      for (const listener of Object.values(listeners)) listener?.({ x, y, leftPx, topPx })
    },
  }
}
export type CanvasTaps = ReturnType<typeof useCanvasTaps>
