import { domToCanvas } from 'modern-screenshot'
import { FAILED_FILE_TIMEOUT_MS, fileExists } from '@/features/editor2d/pictures'
import { RequestFailed, unwrap } from '../service'
import { shares } from './appShares'
import { imageReady } from './pictures'

/** Browsers can't draw on a larger canvas, so very long lists are scaled down. */
const MAX_SIDE_PX = 16_000

interface CaptureOptions {
  /** Pixels of the picture per device pixel. */
  scale: number
  /** Wait before the capture. Otherwise the loading overlay would not appear in time. */
  delayMs: number
  /** The error message if the capture fails. */
  failureMessage: string
}

/** Like `imageReady`, but hides the image if the CDN doesn't have its file. */
async function optionalImageReady(picture: HTMLImageElement) {
  const isMissing = await imageReady(picture).then(
    () => false,
    async (error: unknown) => {
      const found = await fileExists(picture.src, undefined, FAILED_FILE_TIMEOUT_MS)
      if (!found.ok || found.data) throw error
      return true
    },
  )
  picture.style.display = isMissing ? 'none' : ''
}

/**
 * Waits until all images of an element can be drawn. Rejects if one of them fails, but ignores failed images in HTML from
 * the server, which is shown in shadow roots. Images with the attribute `data-optional` may be missing on the CDN.
 */
export async function imagesReady(element: HTMLElement) {
  const inServerHtml = [...element.querySelectorAll('*')].flatMap(({ shadowRoot }) => [
    ...(shadowRoot?.querySelectorAll('img') ?? []),
  ])
  for (const picture of inServerHtml) picture.loading = 'eager'
  await Promise.all([
    ...[...element.querySelectorAll('img')].map((picture) =>
      'optional' in picture.dataset ? optionalImageReady(picture) : imageReady(picture),
    ),
    ...inServerHtml.map((picture) => imageReady(picture).catch(() => {})),
  ])
}

/** For the list picture of a share. */
export const LIST_CAPTURE: CaptureOptions = { scale: 1.3, delayMs: 200, failureMessage: '生成失败' }

/** Captures the whole element, including parts outside the screen, and uploads the picture. Returns its address. */
export async function captureAndUpload(element: HTMLElement, capture: CaptureOptions, signal?: AbortSignal) {
  const picture = await captureElement(element, capture)
  signal?.throwIfAborted()
  return unwrap(await shares.storePicture(picture))
}

/** Returns a JPEG data URL. */
async function captureElement(element: HTMLElement, options: CaptureOptions): Promise<string> {
  await new Promise((resolve) => setTimeout(resolve, options.delayMs))
  try {
    await imagesReady(element)
    const canvas = await domToCanvas(element, {
      width: element.clientWidth,
      height: element.clientHeight,
      scale: Math.min(options.scale * devicePixelRatio, MAX_SIDE_PX / element.clientHeight),
      // Rounded corners would need transparency, which JPEG doesn't have.
      style: { borderRadius: '0' },
      fetch: { requestInit: { mode: 'cors' } },
    })
    return canvas.toDataURL('image/jpeg')
  } catch {
    throw new RequestFailed(options.failureMessage)
  }
}
