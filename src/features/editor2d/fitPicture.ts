import { loadImage } from './pictures'

/** A part of a picture, in heights of the picture from its middle: so layers of different widths agree. */
export interface Bounds {
  left: number
  right: number
  top: number
  bottom: number
}

const READ_PX = 96
/** Of 255: soft shadows are no part of a thing. */
const SOLID = 96
/** What was read of layers, or is being read. */
const boundsCache = new Map<string, Promise<Bounds | undefined>>()

async function readLayer(address: string): Promise<Bounds | undefined> {
  const picture = await loadImage(address, { isReadable: true })
  if (!picture) {
    boundsCache.delete(address)
    return
  }
  const aspect = picture.naturalWidth / picture.naturalHeight
  const [width, height] = [READ_PX, Math.round(READ_PX / aspect)]
  const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
  context.drawImage(picture, 0, 0, width, height)
  const { data } = context.getImageData(0, 0, width, height)
  let [left, right, top, bottom] = [width, 0, height, 0]
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      if (data[4 * (y * width + x) + 3]! < SOLID) continue
      left = Math.min(left, x)
      right = Math.max(right, x + 1)
      top = Math.min(top, y)
      bottom = y + 1
    }
  // Nothing to see, or a photograph of everything.
  if (right <= left || (right - left === width && bottom - top === height)) return
  return {
    left: (left / width - 0.5) * aspect,
    right: (right / width - 0.5) * aspect,
    top: top / height - 0.5,
    bottom: bottom / height - 0.5,
  }
}

/** Where a thing lies that was cut out into layers of its own. */
export async function measureBounds(layers: string[]): Promise<Bounds | undefined> {
  const areas: Bounds[] = []
  // One after the other: each is large while it is read.
  for (const address of layers) {
    if (!boundsCache.has(address)) boundsCache.set(address, readLayer(address))
    const area = await boundsCache.get(address)!.catch(() => undefined)
    if (area) areas.push(area)
  }
  if (areas.length === 0) return
  return {
    left: Math.min(...areas.map(({ left }) => left)),
    right: Math.max(...areas.map(({ right }) => right)),
    top: Math.min(...areas.map(({ top }) => top)),
    bottom: Math.max(...areas.map(({ bottom }) => bottom)),
  }
}

/** Room between the open panels: how far right of the screen's middle it has its own, and how wide it is. */
export interface VisibleArea {
  middle: number
  width: number
}

interface Wanted {
  stage: { width: number; height: number }
  /** Width and height of the picture before it is placed. */
  picture: { width: number; height: number }
  visibleArea: VisibleArea
  area?: Bounds
  /** How far the area is enlarged where there is room. */
  maxPartScale: number
}

/** Of the stage's width: no part touches a panel. */
const MARGIN = 0.016
/** Of the stage's height: more would lie under the header and the buttons below. */
const TALLEST = 0.82
/** However narrow the room is. */
const SMALLEST = 0.5

function scaleOf({ stage, picture, visibleArea, area, maxPartScale }: Wanted): number {
  if (!area) return Math.max(1, (maxPartScale * visibleArea.width) / stage.width)
  const width = (area.right - area.left) * picture.height
  const height = (area.bottom - area.top) * picture.height
  // The margin goes before the picture shrinks.
  const across = Math.max(
    (visibleArea.width - 2 * MARGIN * stage.width) / width,
    width < visibleArea.width ? 1 : SMALLEST,
  )
  // Of a picture that is no taller than the stage all is seen.
  const down = Math.max((TALLEST * stage.height) / height, Math.min(1, stage.height / picture.height))
  return Math.min(maxPartScale, across, down)
}

/** Where there is no such place, the middle is as good. */
const between = (from: number, value: number, to: number) =>
  from > to ? (from + to) / 2 : Math.min(to, Math.max(from, value))

/** Of the picture's height: how deep an edge may fade, and how deep it does even where the area begins. */
const FADE = 0.2
const LEAST_FADE = 0.04

/**
 * Where the picture stands, from the middle of the stage, and how much its edges fade, from 0 to 1. All of the area lies
 * in the room, as near to its middle as the picture's edges allow.
 */
export function fitPicture(wanted: Wanted) {
  const { stage, picture, visibleArea, area } = wanted
  const scale = scaleOf(wanted)
  const [width, height] = [picture.width * scale, picture.height * scale]
  const { left, right, top, bottom } = area ?? { left: 0, right: 0, top: 0, bottom: 0 }

  const spareX = Math.max(0, (width - stage.width) / 2)
  let x = between(-spareX, visibleArea.middle - (height * (left + right)) / 2, spareX)
  if (area) {
    const half = visibleArea.width / 2 - MARGIN * stage.width
    x = between(visibleArea.middle - half - height * left, x, visibleArea.middle + half - height * right)
  }
  const spareY = Math.max(0, (height - stage.height) / 2)
  // While nobody knows where it lies: what is looked at from nearer, the back row, stands in the upper half.
  const down = area ? (-height * (top + bottom)) / 2 : (height - picture.height) / 2
  const y = between(-spareY, down, spareY)

  /** An edge that lies inside the stage fades, but not over the area. */
  const fade = (inside: number, free: number) =>
    between(0, (2 * inside) / height, area ? between(LEAST_FADE, free, FADE) : FADE) / FADE
  const [besides, above] = [(stage.width - width) / 2, (stage.height - height) / 2]
  const side = width / height / 2
  return {
    x,
    y,
    scale,
    fades: {
      left: fade(besides + x, side + left),
      right: fade(besides - x, side - right),
      top: fade(above + y, 0.5 + top),
      bottom: fade(above - y, 0.5 - bottom),
    },
  }
}

export const areSimilar = (one?: Bounds, other?: Bounds) =>
  one === other ||
  (!!one &&
    !!other &&
    (Object.keys(one) as (keyof Bounds)[]).every((edge) => Math.abs(one[edge] - other[edge]) < 0.03))
