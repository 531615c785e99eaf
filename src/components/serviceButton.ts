/** Position of the floating button, in per cent of the window's width and height. */
export interface ScreenPosition {
  left: number
  top: number
}
interface Window {
  widthPx: number
  heightPx: number
}

export const SERVICE_SIZE_VW = 4

/** Position of the button during a drag. The button follows the touch point and never leaves the screen. */
export function positionAfterDrag(
  xPx: number,
  yPx: number,
  offset: ScreenPosition,
  { widthPx, heightPx }: Window,
): ScreenPosition {
  const heightVh = (SERVICE_SIZE_VW * widthPx) / heightPx
  const clamp = (value: number, max: number) => Math.min(Math.max(value, 0), max)
  return {
    left: clamp((xPx / widthPx) * 100 - offset.left, 100 - SERVICE_SIZE_VW),
    top: clamp((yPx / heightPx) * 100 - offset.top, 100 - heightVh),
  }
}

/** Offset of the touch point from the top left corner of the button. */
export const touchOffset = (
  xPx: number,
  yPx: number,
  position: ScreenPosition,
  { widthPx, heightPx }: Window,
): ScreenPosition => ({
  left: (xPx / widthPx) * 100 - position.left,
  top: (yPx / heightPx) * 100 - position.top,
})
