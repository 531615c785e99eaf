import { FACE_PLACES, type Face } from '../panorama/faces'

export interface PixelImage {
  width: number
  height: number
  data: Uint8ClampedArray
}

/** A rectangle of a larger picture. */
export interface Part {
  left: number
  top: number
  width: number
  height: number
}

export type Interpolation = 'linear' | 'cubic' | 'lanczos' | 'nearest'

export interface FaceRequest {
  panorama: PixelImage
  /** Set if `panorama` is only the part of a larger one that contains this face. */
  part?: { of: Pick<PixelImage, 'width' | 'height'>; left: number; top: number }
  face: Face
  /** Added to every longitude. With π the center of the panorama is in front. */
  rotation?: number
  /** No page sets `rotation` or uses a filter other than "lanczos"; these options are kept on purpose. */
  interpolation?: Interpolation
  maxSidePx?: number
  /** Resamples the alpha channel, too. Otherwise "cubic" and "lanczos" make every pixel opaque. */
  transparent?: boolean
}

/** Direction of a point of a face in the panorama's coordinates, in which z points up. */
const directions = {
  pz: (a: number, b: number) => [-1, -a, -b],
  nz: (a: number, b: number) => [1, a, -b],
  px: (a: number, b: number) => [a, -1, -b],
  nx: (a: number, b: number) => [-a, 1, -b],
  py: (a: number, b: number) => [-b, -a, 1],
  ny: (a: number, b: number) => [b, -a, -1],
} as const satisfies Record<string, (a: number, b: number) => readonly [number, number, number]>

interface Kernel {
  halfWidth: number
  /** Writes the weights of the pixels around a point, from left to right. `past` (0 to 1) is its distance from the pixel left of it. */
  weigh(past: number, weights: Float64Array): void
}

const FIFTHS = Array.from({ length: 10 }, (_, tap) => {
  const angle = ((4 - tap) * Math.PI) / 5
  return { sin: Math.sin(angle), cos: Math.cos(angle) }
})

const kernels: Record<'cubic' | 'lanczos', Kernel> = {
  cubic: {
    halfWidth: 2,
    weigh(past, weights) {
      for (let tap = 0; tap < 4; tap++) {
        const t = Math.abs(past + 1 - tap)
        weights[tap] = t <= 1 ? 1.5 * t ** 3 - 2.5 * t ** 2 + 1 : -0.5 * t ** 3 + 2.5 * t ** 2 - 4 * t + 2
      }
    },
  },
  lanczos: {
    halfWidth: 5,
    /** 5 sin(πt) sin(πt/5) / (πt)². The sines for all pixels are computed from three, because `Math.sin` is slow. */
    weigh(past, weights) {
      const whole = Math.sin(Math.PI * past)
      const sin = Math.sin((Math.PI * past) / 5)
      const cos = Math.cos((Math.PI * past) / 5)
      for (let tap = 0; tap < 10; tap++) {
        const t = past + 4 - tap
        const fifth = sin * FIFTHS[tap]!.cos + cos * FIFTHS[tap]!.sin
        weights[tap] = t === 0 ? 1 : (5 * (tap % 2 ? -whole : whole) * fifth) / (Math.PI * t) ** 2
      }
    },
  },
}

type Sampler = (to: Uint8ClampedArray, at: number, x: number, y: number) => void

const clamp = (value: number, max: number) => (value < 0 ? 0 : value > max ? max : value)

function nearest({ data, width, height }: PixelImage): Sampler {
  return (to, at, x, y) => {
    const from = 4 * (clamp(Math.round(y), height - 1) * width + clamp(Math.round(x), width - 1))
    for (let channel = 0; channel < 4; channel++) to[at + channel] = data[from + channel]!
  }
}

function bilinear({ data, width, height }: PixelImage): Sampler {
  return (to, at, x, y) => {
    const x0 = clamp(Math.floor(x), width - 1)
    const y0 = clamp(Math.floor(y), height - 1)
    const x1 = clamp(Math.ceil(x), width - 1)
    const y1 = clamp(Math.ceil(y), height - 1)
    const fx = x - x0
    const fy = y - y0
    for (let channel = 0; channel < 4; channel++) {
      const pixel = (px: number, py: number) => data[4 * (py * width + px) + channel]!
      const top = pixel(x0, y0) * (1 - fx) + pixel(x1, y0) * fx
      const bottom = pixel(x0, y1) * (1 - fx) + pixel(x1, y1) * fx
      to[at + channel] = Math.ceil(top * (1 - fy) + bottom * fy)
    }
  }
}

/** Samples with a filter kernel. Weights aren't normalized. Beyond the edges the last pixel is repeated, also where left and right edge meet. */
function resampled(image: PixelImage, kernel: keyof typeof kernels, transparent: boolean): Sampler {
  const { data, width, height } = image
  const { halfWidth, weigh } = kernels[kernel]
  const taps = 2 * halfWidth
  const weightsX = new Float64Array(taps)
  const weightsY = new Float64Array(taps)
  const columns = new Int32Array(taps)
  const channels = transparent ? 4 : 3
  return (to, at, x, y) => {
    const left = Math.floor(x) - halfWidth + 1
    const top = Math.floor(y) - halfWidth + 1
    weigh(x - Math.floor(x), weightsX)
    weigh(y - Math.floor(y), weightsY)
    for (let tap = 0; tap < taps; tap++) columns[tap] = 4 * clamp(left + tap, width - 1)
    let red = 0
    let green = 0
    let blue = 0
    let alpha = 0
    for (let row = 0; row < taps; row++) {
      const start = 4 * width * clamp(top + row, height - 1)
      let r = 0
      let g = 0
      let b = 0
      let a = 0
      for (let tap = 0; tap < taps; tap++) {
        const from = start + columns[tap]!
        const w = weightsX[tap]!
        r += w * data[from]!
        g += w * data[from + 1]!
        b += w * data[from + 2]!
        if (channels === 4) a += w * data[from + 3]!
      }
      const w = weightsY[row]!
      red += w * r
      green += w * g
      blue += w * b
      alpha += w * a
    }
    to[at] = Math.floor(red + 0.5)
    to[at + 1] = Math.floor(green + 0.5)
    to[at + 2] = Math.floor(blue + 0.5)
    to[at + 3] = channels === 4 ? Math.floor(alpha + 0.5) : 255
  }
}

/** More than the radius of the widest kernel. */
const MARGIN_PX = 6

/**
 * Returns the part of a panorama that contains a face. The center of the panorama is in front. Only the face behind needs the
 * whole width, because the left and right edges of the panorama meet there.
 */
export function partOf(face: Face, { width, height }: Pick<PixelImage, 'width' | 'height'>): Part {
  const center = { 0: 1 / 2, 1: 3 / 4, 3: 1 / 4 }[face as number]
  const [left, right] = center ? [center - 1 / 8, center + 1 / 8] : [0, 1]
  // The corners of the top and bottom faces are 54.8 degrees away from the pole.
  const [top, bottom] = face === 4 ? [0, 0.305] : face === 5 ? [0.695, 1] : [1 / 4, 3 / 4]
  const from = (fraction: number, size: number) => Math.max(0, Math.floor(fraction * size) - MARGIN_PX)
  const to = (fraction: number, size: number) => Math.min(size, Math.ceil(fraction * size) + MARGIN_PX)
  const x = from(left, width)
  const y = from(top, height)
  return { left: x, top: y, width: to(right, width) - x, height: to(bottom, height) - y }
}

/** Extracts one cube face from an equirectangular panorama. Its side length is a quarter of the panorama's width. */
export function sampleFace(request: FaceRequest): PixelImage {
  const { panorama, interpolation, rotation = Math.PI, maxSidePx = Infinity, transparent = false } = request
  const { of: whole, left, top } = request.part ?? { of: panorama, left: 0, top: 0 }
  const side = Math.floor(Math.min(maxSidePx, whole.width / 4))
  const direction = directions[FACE_PLACES[request.face].cutter]
  const sample =
    interpolation === 'cubic' || interpolation === 'lanczos'
      ? resampled(panorama, interpolation, transparent)
      : interpolation === 'linear'
        ? bilinear(panorama)
        : nearest(panorama)

  const data = new Uint8ClampedArray(4 * side * side)
  const turn = 2 * Math.PI
  for (let row = 0; row < side; row++)
    for (let column = 0; column < side; column++) {
      const [x, y, z] = direction((2 * (column + 0.5)) / side - 1, (2 * (row + 0.5)) / side - 1)
      const longitude = (((Math.atan2(y, x) + rotation) % turn) + turn) % turn
      const latitude = Math.acos(z / Math.sqrt(x * x + y * y + z * z))
      sample(
        data,
        4 * (row * side + column),
        (whole.width * longitude) / turn - 0.5 - left,
        (whole.height * latitude) / Math.PI - 0.5 - top,
      )
    }
  return { width: side, height: side, data }
}
