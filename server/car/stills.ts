import type { Body } from '../shop/cars'
import type { Camera } from './camera'
import type { ShotOrder } from './shots'
import type { Scenery } from './scene'

type Point = readonly [x: number, y: number, z: number]
interface Stand {
  eye: Point
  /** The point in the middle of the picture. */
  at: Point
  /** Of the lens, from top to bottom, in degrees. */
  angle: number
}

/** Where the photographer stands for each body. */
const SEATS: Record<Body, Stand> = {
  sedan: { eye: [-0.85, 1.8, -2.2], at: [0, 0.43, 0.3], angle: 35.5 },
  suv: { eye: [0.85, 1.86, -2.2], at: [0, 0.46, 0.32], angle: 36.5 },
  van: { eye: [-1.05, 2.35, -2.6], at: [0, 0.5, 0.72], angle: 33 },
}
const WHEELS: Record<Body, Stand> = {
  sedan: { eye: [-0.375, 1, 0.1], at: [-0.375, 0.7, -0.56], angle: 34 },
  suv: { eye: [-0.375, 1.06, 0.15], at: [-0.375, 0.76, -0.5], angle: 34 },
  van: { eye: [-0.375, 1.08, 0.13], at: [-0.375, 0.78, -0.52], angle: 34 },
}

/**
 * From high over the driver's door: seats then hide nothing but what lies beside them. The mats lie left of the picture's
 * middle, between panel and colours of their editors.
 */
const FLOORS: Record<Body, Stand> = {
  sedan: { eye: [-1.35, 3.9, -0.05], at: [0.02, 0.12, -0.05], angle: 32 },
  suv: { eye: [-1.35, 3.95, 0], at: [0.02, 0.12, 0], angle: 32 },
  van: { eye: [-1.75, 5, 0.62], at: [0.02, 0.1, 0.62], angle: 38 },
}
/** Over the driver's door: the front row is the nearest. */
const INSIDES: Record<Body, Stand> = {
  sedan: { eye: [-1.72, 2.3, 0.32], at: [0, 0.34, 0.02], angle: 47 },
  suv: { eye: [-1.75, 2.4, 0.36], at: [0, 0.37, 0.06], angle: 47 },
  van: { eye: [-2.2, 2.9, 0.8], at: [0.03, 0.4, 0.5], angle: 44 },
}
const BOOTS: Record<Body, Stand> = {
  sedan: { eye: [0.2, 1.7, 3.3], at: [0, 0.5, 1.72], angle: 34 },
  suv: { eye: [0.2, 1.85, 3.6], at: [0.02, 0.52, 1.86], angle: 35 },
  van: { eye: [0.25, 1.8, 4.6], at: [0, 0.42, 2.85], angle: 36 },
}

/** Around the seats that a van has behind its front row; the last row stands alone. */
const AVIATION = {
  ep: {
    zm: { eye: [-1.05, 1.4, -1.35], at: [0.22, 0.46, 1.3], angle: 38 },
    cm: { eye: [-3, 1.2, 0.85], at: [0, 0.5, 1.25], angle: 35 },
    bm: { eye: [2.5, 1.75, 2.75], at: [0, 0.5, 1.3], angle: 40 },
  },
  sp: {
    zm: { eye: [-1, 1.4, -0.4], at: [0.25, 0.46, 2.15], angle: 36 },
    cm: { eye: [-2.9, 1.3, 1.35], at: [0, 0.5, 2.1], angle: 32 },
    bm: { eye: [1.3, 1.7, 4.7], at: [-0.3, 0.5, 2.2], angle: 36 },
  },
} satisfies Record<string, Record<string, Stand>>

/** A photograph of seats is wider than the covers that are laid over its middle. */
const WIDE = { width: 2382, height: 1080 }
const LAYER = { width: 1920, height: 1080 }

/** The lens of somebody who looks from one point to another. */
function lookingAt(eye: Point, at: Point, angle: number) {
  const [x, y, z] = [at[0] - eye[0], at[1] - eye[1], at[2] - eye[2]]
  const degrees = (radians: number) => Math.round((radians * 18000) / Math.PI) / 100
  return { right: degrees(Math.atan2(x, -z)), down: degrees(Math.atan2(-y, Math.hypot(x, z))), angle }
}
const standing = ({ eye, at, angle }: Stand, { width, height }: typeof LAYER) => ({
  eye,
  camera: { ...lookingAt(eye, at, angle), aspect: width / height },
})

/** A picture as through a lens. */
type Photo = ShotOrder & { camera: Exclude<Camera, { face: unknown }> }

interface Scaled {
  scaled(pixels: number): number
}
const sized = ({ scaled }: Scaled, { width, height }: typeof LAYER) => ({
  width: scaled(width),
  height: scaled(height),
})

export const seatsOrder = (studio: Scaled, body: Body, scenery: Scenery): Photo => ({
  body,
  scenery,
  ...standing(SEATS[body], WIDE),
  ...sized(studio, WIDE),
})
/** The part of a photograph of seats that their covers' layers show. */
export const coverFrame = (studio: Scaled) => ({
  x: studio.scaled((WIDE.width - LAYER.width) / 2),
  y: 0,
  ...sized(studio, LAYER),
})

const order = (studio: Scaled, body: Body, scenery: Scenery, stand: Stand): Photo => ({
  body,
  scenery,
  ...standing(stand, LAYER),
  ...sized(studio, LAYER),
})
export const wheelOrder = (studio: Scaled, body: Body) => order(studio, body, 'cabin', WHEELS[body])
export const floorOrder = (studio: Scaled, body: Body, scenery: 'mats' | 'seatedFloor') =>
  order(studio, body, scenery, FLOORS[body])
export const insideOrder = (studio: Scaled, body: Body, scenery: 'openRear' | 'openSeats') =>
  order(studio, body, scenery, INSIDES[body])
export const aviationOrder = (
  studio: Scaled,
  row: keyof typeof AVIATION,
  angle: keyof (typeof AVIATION)['ep'],
) => order(studio, 'van', row === 'ep' ? 'rear' : 'last', AVIATION[row][angle])
export const bootOrder = (studio: Scaled, body: Body) => order(studio, body, 'boot', BOOTS[body])

/** The same photograph for a tile, small enough to be traced in a moment. Floors are taken from nearer by. */
export function tileOrder({ scaled }: Scaled, photo: Photo): Photo {
  const size = { width: scaled(480), height: scaled(300) }
  const camera = { ...photo.camera, aspect: 480 / 300 }
  if (photo.scenery !== 'mats') return { ...photo, camera, ...size }
  const [x, y, z] = photo.eye
  return { ...photo, eye: [x, y, z - 0.12], camera: { ...camera, angle: 0.85 * camera.angle }, ...size }
}

/** From a photograph's middle to the nearest backrest, in degrees to the right and down. */
const BACKRESTS: Record<Body, readonly [right: number, down: number]> = {
  sedan: [6.1, 1.8],
  suv: [-6.1, 1.8],
  van: [2.8, 3],
}
/** The same to where two hides meet on the wheel, to the driver's seat, into the boot, to an armchair. */
const DETAILS: Partial<Record<Scenery, readonly [right: number, down: number]>> = {
  cabin: [8.8, -6.4],
  openSeats: [-6.4, 6],
  boot: [0, 5],
  rear: [12, -3],
}
/** Where inlay, top layer, binding and side of the driver's mat lie beside each other. */
const MAT_CORNER = [-0.5, 0.05, -0.58] as const
const MAT_MIDDLE = [-0.4, 0.05, -0.75] as const

/** A close look that tells colours and coverings apart on the smallest tiles. */
export function detailOrder({ scaled }: Scaled, photo: Photo): Photo {
  const { camera, eye, scenery, body } = photo
  const [right, down] = DETAILS[scenery] ?? BACKRESTS[body]
  const near =
    scenery === 'mats'
      ? lookingAt(eye, MAT_CORNER, 7.5)
      : { right: camera.right + right, down: camera.down + down, angle: 13 }
  return { ...photo, camera: { ...near, aspect: 1 }, width: scaled(240), height: scaled(240) }
}

/** The driver's mat alone, as large as a tile. */
export const matOrder = ({ scaled }: Scaled, photo: Photo): Photo => ({
  ...photo,
  camera: { ...lookingAt(photo.eye, MAT_MIDDLE, 13), aspect: 480 / 300 },
  width: scaled(480),
  height: scaled(300),
})

/** An armchair as tall as a large card. */
export function cardOrder({ scaled }: Scaled, photo: Photo): Photo {
  const [right, down] = [photo.camera.right + 12, photo.camera.down + 1.5]
  const camera = { right, down, angle: 31, aspect: 0.8 }
  return { ...photo, camera, width: scaled(800), height: scaled(1000) }
}
