import { loadImage } from './pictures'

/**
 * Bounding box of a part, measured from the center of the picture. The unit is the height of the picture, so that the
 * values are the same in layers of different widths.
 */
export interface Bounds {
  left: number
  right: number
  top: number
  bottom: number
}

const SAMPLE_WIDTH_PX = 96
/** Alpha from 0 to 255. Pixels below it are soft shadows, which don't belong to the part. */
const MIN_ALPHA = 96
/** Measured layers by address, including those that are still loading. */
const boundsCache = new Map<string, Promise<Bounds | undefined>>()

async function measureLayer(address: string): Promise<Bounds | undefined> {
  const picture = await loadImage(address, { isReadable: true })
  if (!picture) {
    boundsCache.delete(address)
    return
  }
  const aspect = picture.naturalWidth / picture.naturalHeight
  const [width, height] = [SAMPLE_WIDTH_PX, Math.round(SAMPLE_WIDTH_PX / aspect)]
  const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
  context.drawImage(picture, 0, 0, width, height)
  const { data } = context.getImageData(0, 0, width, height)
  let [left, right, top, bottom] = [width, 0, height, 0]
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      if (data[4 * (y * width + x) + 3]! < MIN_ALPHA) continue
      left = Math.min(left, x)
      right = Math.max(right, x + 1)
      top = Math.min(top, y)
      bottom = y + 1
    }
  // The layer is empty, or it is a photo of the whole car.
  if (right <= left || (right - left === width && bottom - top === height)) return
  return {
    left: (left / width - 0.5) * aspect,
    right: (right / width - 0.5) * aspect,
    top: top / height - 0.5,
    bottom: bottom / height - 0.5,
  }
}

/** Bounding box of all given layers together. Undefined if none of them has one. */
export async function measureBounds(layers: string[]): Promise<Bounds | undefined> {
  const allBounds: Bounds[] = []
  // One after another, because each picture needs much memory while it is measured.
  for (const address of layers) {
    if (!boundsCache.has(address)) boundsCache.set(address, measureLayer(address))
    const bounds = await boundsCache.get(address)!.catch(() => undefined)
    if (bounds) allBounds.push(bounds)
  }
  if (allBounds.length === 0) return
  return {
    left: Math.min(...allBounds.map(({ left }) => left)),
    right: Math.max(...allBounds.map(({ right }) => right)),
    top: Math.min(...allBounds.map(({ top }) => top)),
    bottom: Math.max(...allBounds.map(({ bottom }) => bottom)),
  }
}

/** Area between the open panels, in pixels. `centerX` is measured from the center of the screen to the right. */
export interface VisibleArea {
  centerX: number
  width: number
}

interface FitOptions {
  stage: { width: number; height: number }
  /** Size of the picture before it is scaled. */
  picture: { width: number; height: number }
  visibleArea: VisibleArea
  bounds?: Bounds
  /** Greatest scale of the part. */
  maxPartScale: number
}

/** Distance between the part and the panels, as a fraction of the stage's width. */
const MARGIN = 0.016
/**
 * Greatest height of the part, as a fraction of the stage's height. A taller one would lie under header and buttons.
 */
const MAX_HEIGHT = 0.82
/** Smallest scale, even if the part is wider than the visible area. */
const MIN_SCALE = 0.5

function scaleOf({ stage, picture, visibleArea, bounds, maxPartScale }: FitOptions): number {
  if (!bounds) return Math.max(1, (maxPartScale * visibleArea.width) / stage.width)
  const width = (bounds.right - bounds.left) * picture.height
  const height = (bounds.bottom - bounds.top) * picture.height
  // A part that fits without the margins isn't scaled down.
  const scaleX = Math.max(
    (visibleArea.width - 2 * MARGIN * stage.width) / width,
    width < visibleArea.width ? 1 : MIN_SCALE,
  )
  // A picture that fits the height of the stage isn't scaled down. A taller one is, at most until it fits.
  const scaleY = Math.max((MAX_HEIGHT * stage.height) / height, Math.min(1, stage.height / picture.height))
  return Math.min(maxPartScale, scaleX, scaleY)
}

/** Limits a value to a range. If the range is empty, returns the middle between its ends. */
const clamp = (from: number, value: number, to: number) =>
  from > to ? (from + to) / 2 : Math.min(to, Math.max(from, value))

/**
 * Greatest and smallest width of a faded edge, as a fraction of the picture's height. The smallest may overlap the
 * part.
 */
const MAX_FADE = 0.2
const MIN_FADE = 0.04

/**
 * Scales and moves the picture so that the whole part is visible between the panels, as near to their center as the
 * edges of the picture allow. Returns the offset from the center of the stage, the scale, and how much each edge fades
 * (0 to 1).
 */
export function fitPicture(options: FitOptions) {
  const { stage, picture, visibleArea, bounds } = options
  const scale = scaleOf(options)
  const [width, height] = [picture.width * scale, picture.height * scale]
  const { left, right, top, bottom } = bounds ?? { left: 0, right: 0, top: 0, bottom: 0 }

  const maxX = Math.max(0, (width - stage.width) / 2)
  let x = clamp(-maxX, visibleArea.centerX - (height * (left + right)) / 2, maxX)
  if (bounds) {
    const half = visibleArea.width / 2 - MARGIN * stage.width
    x = clamp(visibleArea.centerX - half - height * left, x, visibleArea.centerX + half - height * right)
  }
  const maxY = Math.max(0, (height - stage.height) / 2)
  // Without bounds, an enlarged picture shows its upper half, where the back row is.
  const wantedY = bounds ? (-height * (top + bottom)) / 2 : (height - picture.height) / 2
  const y = clamp(-maxY, wantedY, maxY)

  /** Fades an edge that is visible on the stage, but not over the part. */
  const fade = (inside: number, free: number) =>
    clamp(0, (2 * inside) / height, bounds ? clamp(MIN_FADE, free, MAX_FADE) : MAX_FADE) / MAX_FADE
  const [marginX, marginY] = [(stage.width - width) / 2, (stage.height - height) / 2]
  const halfWidth = width / height / 2
  return {
    x,
    y,
    scale,
    fades: {
      left: fade(marginX + x, halfWidth + left),
      right: fade(marginX - x, halfWidth - right),
      top: fade(marginY + y, 0.5 + top),
      bottom: fade(marginY - y, 0.5 - bottom),
    },
  }
}

export const areSimilar = (one?: Bounds, other?: Bounds) =>
  one === other ||
  (!!one &&
    !!other &&
    (Object.keys(one) as (keyof Bounds)[]).every((edge) => Math.abs(one[edge] - other[edge]) < 0.03))
