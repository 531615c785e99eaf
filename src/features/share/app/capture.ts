import { domToCanvas } from 'modern-screenshot'
import { RequestFailed, unwrap } from '../service'
import { shares } from './appShares'
import { imageReady } from './pictures'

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

/**
 * A picture that is still on its way would leave a hole. The element's own pictures must be there; one that is missing
 * from the server's markup, which stands in a shadow tree, doesn't hold up the rest.
 */
export async function picturesOf(element: HTMLElement) {
  const inMarkup = [...element.querySelectorAll('*')].flatMap(({ shadowRoot }) => [
    ...(shadowRoot?.querySelectorAll('img') ?? []),
  ])
  for (const picture of inMarkup) picture.loading = 'eager'
  await Promise.all([
    ...[...element.querySelectorAll('img')].map(imageReady),
    ...inMarkup.map((picture) => imageReady(picture).catch(() => {})),
  ])
}

/** A list that becomes the picture of its share. */
export const LIST_CAPTURE: Capture = { factor: 1.3, delayMs: 200, failed: '生成失败' }

/** Draws an element, the whole of it, also what lies outside the screen, and uploads it: the picture's address. */
export async function storeCapture(element: HTMLElement, capture: Capture, signal?: AbortSignal) {
  const picture = await captureElement(element, capture)
  signal?.throwIfAborted()
  return unwrap(await shares.storePicture(picture))
}

/** A JPEG data URL. */
async function captureElement(element: HTMLElement, o: Capture): Promise<string> {
  await new Promise((resolve) => setTimeout(resolve, o.delayMs))
  try {
    await picturesOf(element)
    const canvas = await domToCanvas(element, {
      width: element.clientWidth,
      height: element.clientHeight,
      scale: Math.min(o.factor * devicePixelRatio, LARGEST_SIDE_PX / element.clientHeight),
      // A JPEG has no transparent corners.
      style: { borderRadius: '0' },
      fetch: { requestInit: { mode: 'cors' } },
    })
    return canvas.toDataURL('image/jpeg')
  } catch {
    throw new RequestFailed(o.failed)
  }
}
