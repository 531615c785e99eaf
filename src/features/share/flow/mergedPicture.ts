import { findLocal } from '@/app/files'
import { fetchFile, isServerFailure } from '@/engine/core/pictures'
import { FAILED_FILE_TIMEOUT_MS } from '@/features/editor2d/pictures'
import { type EditorShareContent, KitType } from '../content'
import { createCanvas, loadImage, toJpeg } from '../app/pictures'
import type { OverlayTask } from '../app/useOverlayTask'
import { type CanvasSize, SIZES } from './listLayout'

/** One image of the merged picture. */
interface Layer {
  src: string
  /** Seats only: photos of the car, which are wider than the other layers. */
  isWide?: boolean
}

/** In pixels: height of every whole interior; position and extra width of wide layers. */
const LAYER_SIZES = {
  normal: { interiorHeight: 554, wideX: -119, wideExtraWidth: 237 },
  small: { interiorHeight: 315, wideX: -89, wideExtraWidth: 178 },
}

const toList = (pictures: string | string[] | false | undefined) => [pictures || []].flat()

/** The layers of a look, the bottom one first. */
export function layersOf(look: EditorShareContent, type: KitType): Layer[] {
  const { front = false, back = '' } = look.detail_img ?? {}
  const isSeat = type === KitType.seat
  const isInterior = type === KitType.wholeInterior
  const layers: Layer[] = [
    ...(isInterior ? [] : [{ src: back, isWide: isSeat }]),
    ...toList(look.back_img).map((src) => ({ src })),
    ...(isSeat && front ? [{ src: front, isWide: true }] : []),
    ...toList(look.front_img).map((src) => ({ src })),
    ...(isInterior ? toList(look.seat_img).map((src) => ({ src })) : []),
    ...(type === KitType.wheel && front ? [{ src: front }] : []),
  ]
  return layers.filter(({ src }) => src)
}

/**
 * Loads one layer. Returns undefined if the CDN doesn't have it or the file is damaged. Rejects if the server fails to send it,
 * because the customer would get a picture without this part of the look.
 */
async function loadLayer({ src }: Layer, signal: AbortSignal): Promise<HTMLImageElement | undefined> {
  const address = (await findLocal(src)) || src
  try {
    return await loadImage(address)
  } catch (error) {
    if ((error as Error).name === 'TimeoutError') throw error
  }
  // An <img> element reports the same error for a missing file, a damaged one and one that the server failed to send.
  const options = { signal, idleTimeoutMs: FAILED_FILE_TIMEOUT_MS }
  const file = await fetchFile(address, options).catch((error: unknown) => {
    if (signal.aborted || isServerFailure(error)) throw error
    return undefined
  })
  if (!file) return undefined
  const url = URL.createObjectURL(file)
  return loadImage(url)
    .catch((error: Error) => {
      if (error.name !== 'EncodingError') throw error
      return undefined
    })
    .finally(() => URL.revokeObjectURL(url))
}

/** Merges the layers of a look into one JPEG. Missing layers are left out. Rejects if the server fails to send one. */
export async function mergePictures(
  look: EditorShareContent,
  type: KitType,
  size: CanvasSize,
  { setMessage, signal }: OverlayTask,
): Promise<Blob> {
  setMessage('生成效果图 0%')
  const layers = layersOf(look, type)
  const loaded: (Layer & { picture: HTMLImageElement })[] = []
  // Loads one layer at a time, because decoding twenty at once needs too much memory on a tablet.
  for (const [index, layer] of layers.entries()) {
    const picture = await loadLayer(layer, signal)
    signal.throwIfAborted()
    if (picture) {
      loaded.push({ ...layer, picture })
      setMessage(`生成效果图 ${Math.ceil(((index + 1) / layers.length) * 100)}%`)
    }
  }
  const reference = (loaded.find(({ isWide }) => !isWide) ?? loaded[0])?.picture
  if (!reference) throw new Error('No picture of this look could be loaded')

  const { width } = SIZES[size]
  const { interiorHeight, wideX, wideExtraWidth } = LAYER_SIZES[size]
  const isInterior = type === KitType.wholeInterior
  const fullHeight = (width * reference.naturalHeight) / reference.naturalWidth
  // Rounded down: a last pixel row that is only half covered would look dark.
  const { canvas, context } = createCanvas(width, isInterior ? interiorHeight : Math.floor(fullHeight))
  for (const { picture, isWide } of loaded) {
    if (isInterior) {
      const sourceWidth = (width * reference.naturalHeight) / interiorHeight
      context.drawImage(picture, 0, 0, sourceWidth, reference.naturalHeight, 0, 0, width, interiorHeight)
    } else if (isWide) {
      context.drawImage(picture, wideX, 0, width + wideExtraWidth, fullHeight)
    } else {
      context.drawImage(picture, 0, 0, width, fullHeight)
    }
  }
  return toJpeg(canvas)
}
