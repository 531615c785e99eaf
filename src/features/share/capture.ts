import { domToCanvas } from 'modern-screenshot'
import { Refused } from './service'

/** Browsers refuse to draw on a larger canvas; a very long list comes out smaller instead. */
const LARGEST_SIDE_PX = 16_000

interface Capture {
  /** Picture pixels for each device pixel of the element. */
  factor: number
  /** Leaves time for the overlay that covers the work to appear. */
  delayMs: number
  /** What the user is told when it can't be done. */
  failed: string
}

/** Draws an element as a JPEG data URL: the whole of it, also what lies outside the screen. */
export async function captureElement(element: HTMLElement, o: Capture): Promise<string> {
  await new Promise((resolve) => setTimeout(resolve, o.delayMs))
  try {
    const canvas = await domToCanvas(element, {
      width: element.clientWidth,
      height: element.clientHeight,
      scale: Math.min(o.factor * devicePixelRatio, LARGEST_SIDE_PX / element.clientHeight),
      fetch: { requestInit: { mode: 'cors' } },
    })
    return canvas.toDataURL('image/jpeg')
  } catch {
    throw new Refused(o.failed)
  }
}
