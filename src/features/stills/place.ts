import { load } from './pictures'

/** A part of a picture, in heights of the picture from its middle: so layers of different widths agree. */
export interface Area {
  left: number
  right: number
  top: number
  bottom: number
}

const READ_PX = 96
/** Of 255: soft shadows are no part of a thing. */
const SOLID = 96
/** What was read of layers, or is being read. */
const known = new Map<string, Promise<Area | undefined>>()

async function readLayer(address: string): Promise<Area | undefined> {
  const picture = await load(address, { isReadable: true })
  if (!picture) {
    known.delete(address)
    return
  }
  const aspect = picture.naturalWidth / picture.naturalHeight
  const [width, height] = [READ_PX, Math.round(READ_PX / aspect)]
  const pen = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
  pen.drawImage(picture, 0, 0, width, height)
  const { data } = pen.getImageData(0, 0, width, height)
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
export async function readArea(layers: string[]): Promise<Area | undefined> {
  const areas: Area[] = []
  // One after the other: each is large while it is read.
  for (const address of layers) {
    if (!known.has(address)) known.set(address, readLayer(address))
    const area = await known.get(address)!.catch(() => undefined)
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
export interface Room {
  middle: number
  width: number
}

interface Wanted {
  stage: { width: number; height: number }
  /** Width and height of the picture before it is placed. */
  picture: { width: number; height: number }
  room: Room
  area?: Area
  /** How far the area is enlarged where there is room. */
  closest: number
}

/** Where there is no such place, the middle is as good. */
const between = (from: number, value: number, to: number) =>
  from > to ? (from + to) / 2 : Math.min(to, Math.max(from, value))

/** Of the stage's width: no part touches a panel. */
const MARGIN = 0.016
/** Of the stage's height: more would lie under the header and the buttons below. */
const TALLEST = 0.82
/** Of the picture's height: how deep an edge may fade, and how deep it does even where the area begins. */
const FADE = 0.2
const LEAST_FADE = 0.04
/** However narrow the room is. */
const SMALLEST = 0.5

/**
 * Where the picture stands, from the middle of the stage, and how much its edges fade, from 0 to 1. All of the area lies
 * in the room, as near to its middle as the picture's edges allow.
 */
export function placePicture({ stage, picture, room, area, closest }: Wanted) {
  const half = room.width / 2 - MARGIN * stage.width
  const width = area && (area.right - area.left) * picture.height
  const scale = width
    ? Math.min(
        closest,
        // The margin goes before the picture shrinks.
        Math.max((2 * half) / width, width < room.width ? 1 : SMALLEST),
        Math.max(1, (TALLEST * stage.height) / ((area.bottom - area.top) * picture.height)),
      )
    : Math.max(1, (closest * room.width) / stage.width)
  const unit = picture.height * scale
  const [spareX, spareY] = [
    Math.max(0, (picture.width * scale - stage.width) / 2),
    Math.max(0, (unit - stage.height) / 2),
  ]
  const { left, right, top, bottom } = area ?? { left: 0, right: 0, top: 0, bottom: 0 }
  const wanted = between(-spareX, room.middle - (unit * (left + right)) / 2, spareX)
  const x = area
    ? between(room.middle - half - unit * left, wanted, room.middle + half - unit * right)
    : wanted
  // What is looked at from nearer, such as the back row, stands in the upper half of its picture.
  const down = area ? (-unit * (top + bottom)) / 2 : (unit - picture.height) / 2
  const y = between(-spareY, down, spareY)

  /** An edge that lies inside the stage fades, but never over the area. */
  const fade = (side: 'width' | 'height', shift: number, free: number) => {
    const inside = (stage[side] - picture[side] * scale) / 2 + shift
    return between(0, (2 * inside) / unit, area ? between(LEAST_FADE, free, FADE) : FADE) / FADE
  }
  const halfWidth = picture.width / picture.height / 2
  return {
    x,
    y,
    scale,
    fades: {
      left: fade('width', x, halfWidth + left),
      right: fade('width', -x, halfWidth - right),
      top: fade('height', y, 0.5 + top),
      bottom: fade('height', -y, 0.5 - bottom),
    },
  }
}

export const areAlike = (one?: Area, other?: Area) =>
  one === other ||
  (!!one &&
    !!other &&
    (Object.keys(one) as (keyof Area)[]).every((edge) => Math.abs(one[edge] - other[edge]) < 0.03))
