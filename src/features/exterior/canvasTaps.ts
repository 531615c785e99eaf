import type { ViewerPoint } from '@/engine/model/types'

export interface ViewerTap extends ViewerPoint {
  /** On the screen. */
  leftPx: number
  topPx: number
}
type Listener = (tap: ViewerTap) => void

/** A finger that moves further turns the car. */
const MAX_TAP_MOVE_PX = 10

/** Taps on the car: parts to colour and decals to place listen side by side, and neither replaces the other. */
export function useCanvasTaps() {
  const listeners: Partial<Record<'part' | 'decal', Listener>> = {}
  let from: { x: number; y: number } | undefined
  return {
    /** Nobody listens without a listener. */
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
