/** Where the floating button stands, in per cent of the window's width and height. */
export interface ScreenPosition {
  left: number
  top: number
}
interface Window {
  widthPx: number
  heightPx: number
}

export const SERVICE_SIZE_VW = 4

/** Keeps the button under the finger that holds it at `grip`, and whole on the screen. */
export function dragTo(
  xPx: number,
  yPx: number,
  grip: ScreenPosition,
  { widthPx, heightPx }: Window,
): ScreenPosition {
  const heightVh = (SERVICE_SIZE_VW * widthPx) / heightPx
  const within = (value: number, most: number) => Math.min(Math.max(value, 0), most)
  return {
    left: within((xPx / widthPx) * 100 - grip.left, 100 - SERVICE_SIZE_VW),
    top: within((yPx / heightPx) * 100 - grip.top, 100 - heightVh),
  }
}

/** The finger's offset from the button's corner. */
export const gripAt = (
  xPx: number,
  yPx: number,
  place: ScreenPosition,
  { widthPx, heightPx }: Window,
): ScreenPosition => ({
  left: (xPx / widthPx) * 100 - place.left,
  top: (yPx / heightPx) * 100 - place.top,
})
