import { findLocal } from '@/app/files'
import { type EditorShareContent, KitType } from '../content'
import { createCanvas, loadPicture, toJpeg } from '../app/pictures'
import type { OverlayTask } from '../app/useOverlayTask'
import { type CanvasSize, SIZES } from './listLayout'

/** One picture of the stack. */
interface Layer {
  src: string
  /** Seats: photographs of the car, which are wider than the layers between them. */
  isWide?: boolean
}

/** Whole interiors all come out in one shape; a photograph of the car's seats reaches out at both sides. */
const FRAMES = {
  normal: { interiorHeight: 554, wideX: -119, wideMore: 237 },
  small: { interiorHeight: 315, wideX: -89, wideMore: 178 },
}

const listOf = (pictures: string | string[] | false | undefined) => [pictures || []].flat()

/** The pictures of a look, the lowest first. */
export function layersOf(look: EditorShareContent, type: KitType): Layer[] {
  const { front = false, back = '' } = look.detail_img ?? {}
  const isSeat = type === KitType.seat
  const isInterior = type === KitType.wholeInterior
  const layers: Layer[] = [
    ...(isInterior ? [] : [{ src: back, isWide: isSeat }]),
    ...listOf(look.back_img).map((src) => ({ src })),
    ...(isSeat && front ? [{ src: front, isWide: true }] : []),
    ...listOf(look.front_img).map((src) => ({ src })),
    ...(isInterior ? listOf(look.seat_img).map((src) => ({ src })) : []),
    ...(type === KitType.wheel && front ? [{ src: front }] : []),
  ]
  return layers.filter(({ src }) => src)
}

/** The look as one flat picture. A layer that can't be had is left out. */
export async function mergePictures(
  look: EditorShareContent,
  type: KitType,
  size: CanvasSize,
  { setMessage, signal }: OverlayTask,
): Promise<Blob> {
  setMessage('生成效果图 0%')
  const layers = layersOf(look, type)
  const arrived: (Layer & { picture: HTMLImageElement })[] = []
  // One after the other: a tablet has no room for twenty pictures that are decoded at once.
  for (const [index, layer] of layers.entries()) {
    const picture = await loadPicture((await findLocal(layer.src)) || layer.src).catch(() => undefined)
    signal.throwIfAborted()
    if (picture) {
      arrived.push({ ...layer, picture })
      setMessage(`生成效果图 ${Math.ceil(((index + 1) / layers.length) * 100)}%`)
    }
  }
  const reference = (arrived.find(({ isWide }) => !isWide) ?? arrived[0])?.picture
  if (!reference) throw new Error('No picture of this look could be loaded')

  const { width } = SIZES[size]
  const { interiorHeight, wideX, wideMore } = FRAMES[size]
  const isInterior = type === KitType.wholeInterior
  const full = (width * reference.naturalHeight) / reference.naturalWidth
  // Whole pixels: half a row would come out dark.
  const { canvas, context } = createCanvas(width, isInterior ? interiorHeight : Math.floor(full))
  for (const { picture, isWide } of arrived) {
    if (isInterior) {
      const cut = (width * reference.naturalHeight) / interiorHeight
      context.drawImage(picture, 0, 0, cut, reference.naturalHeight, 0, 0, width, interiorHeight)
    } else if (isWide) {
      context.drawImage(picture, wideX, 0, width + wideMore, full)
    } else {
      context.drawImage(picture, 0, 0, width, full)
    }
  }
  return toJpeg(canvas)
}
