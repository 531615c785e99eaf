import type { Body } from '../shop/cars'
import type { Camera } from './camera'
import type { TraceJob } from './gBuffers'
import type { Scenery } from './scene'

type Point = readonly [x: number, y: number, z: number]
interface CameraPosition {
  eye: Point
  /** The point that the middle of the picture shows. */
  at: Point
  /** Vertical field of view in degrees. */
  angle: number
}

/** Camera positions for pictures of the seats. */
const SEATS: Record<Body, CameraPosition> = {
  sedan: { eye: [-0.85, 1.8, -2.2], at: [0, 0.43, 0.3], angle: 35.5 },
  suv: { eye: [0.85, 1.86, -2.2], at: [0, 0.46, 0.32], angle: 36.5 },
  van: { eye: [-1.05, 2.35, -2.6], at: [0, 0.5, 0.72], angle: 33 },
}
const WHEELS: Record<Body, CameraPosition> = {
  sedan: { eye: [-0.375, 1, 0.1], at: [-0.375, 0.7, -0.56], angle: 34 },
  suv: { eye: [-0.375, 1.06, 0.15], at: [-0.375, 0.76, -0.5], angle: 34 },
  van: { eye: [-0.375, 1.08, 0.13], at: [-0.375, 0.78, -0.52], angle: 34 },
}

/**
 * Camera positions for pictures of the floor, high above the driver's door, so that seats hide only what is beside
 * them. The mats are left of the middle, between the panels of the mat editors.
 */
const FLOORS: Record<Body, CameraPosition> = {
  sedan: { eye: [-1.35, 3.9, -0.05], at: [0.02, 0.12, -0.05], angle: 32 },
  suv: { eye: [-1.35, 3.95, 0], at: [0.02, 0.12, 0], angle: 32 },
  van: { eye: [-1.75, 5, 0.62], at: [0.02, 0.1, 0.62], angle: 38 },
}
/** Camera positions above the driver's door, for pictures of the whole interior. */
const INSIDES: Record<Body, CameraPosition> = {
  sedan: { eye: [-1.72, 2.3, 0.32], at: [0, 0.34, 0.02], angle: 47 },
  suv: { eye: [-1.75, 2.4, 0.36], at: [0, 0.37, 0.06], angle: 47 },
  van: { eye: [-2.2, 2.9, 0.8], at: [0.03, 0.4, 0.5], angle: 44 },
}
const BOOTS: Record<Body, CameraPosition> = {
  sedan: { eye: [0.2, 1.7, 3.3], at: [0, 0.5, 1.72], angle: 34 },
  suv: { eye: [0.2, 1.85, 3.6], at: [0.02, 0.52, 1.86], angle: 35 },
  van: { eye: [0.25, 1.8, 4.6], at: [0, 0.42, 2.85], angle: 36 },
}

/** Camera positions for a van's aviation seats, by row and angle. The last row is shown without the others. */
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
} satisfies Record<string, Record<string, CameraPosition>>

/** Pictures of seats are wider than the layers with covers, which lie over their middle. */
const SEATS_SIZE = { width: 2382, height: 1080 }
const PICTURE_SIZE = { width: 1920, height: 1080 }

/** Direction and field of view of a camera that looks from one point to another. */
function lookingAt(eye: Point, at: Point, angle: number) {
  const [x, y, z] = [at[0] - eye[0], at[1] - eye[1], at[2] - eye[2]]
  const degrees = (radians: number) => Math.round((radians * 18000) / Math.PI) / 100
  return { right: degrees(Math.atan2(x, -z)), down: degrees(Math.atan2(-y, Math.hypot(x, z))), angle }
}
const cameraFrom = ({ eye, at, angle }: CameraPosition, { width, height }: typeof PICTURE_SIZE) => ({
  eye,
  camera: { ...lookingAt(eye, at, angle), aspect: width / height },
})

/** A perspective picture, as opposed to the face of a cube. */
type Photo = TraceJob & { camera: Exclude<Camera, { face: unknown }> }

interface Scaled {
  scaled(pixels: number): number
}
const scaledSize = ({ scaled }: Scaled, { width, height }: typeof PICTURE_SIZE) => ({
  width: scaled(width),
  height: scaled(height),
})

export const seatsJob = (renderer: Scaled, body: Body, scenery: Scenery): Photo => ({
  body,
  scenery,
  ...cameraFrom(SEATS[body], SEATS_SIZE),
  ...scaledSize(renderer, SEATS_SIZE),
})
/** The part of a seat picture that layers with covers show. */
export const coverFrame = (renderer: Scaled) => ({
  x: renderer.scaled((SEATS_SIZE.width - PICTURE_SIZE.width) / 2),
  y: 0,
  ...scaledSize(renderer, PICTURE_SIZE),
})

const photoJob = (renderer: Scaled, body: Body, scenery: Scenery, position: CameraPosition): Photo => ({
  body,
  scenery,
  ...cameraFrom(position, PICTURE_SIZE),
  ...scaledSize(renderer, PICTURE_SIZE),
})
export const wheelJob = (renderer: Scaled, body: Body) => photoJob(renderer, body, 'cabin', WHEELS[body])
export const floorJob = (renderer: Scaled, body: Body, scenery: 'mats' | 'seatedFloor') =>
  photoJob(renderer, body, scenery, FLOORS[body])
export const insideJob = (renderer: Scaled, body: Body, scenery: 'openRear' | 'openSeats') =>
  photoJob(renderer, body, scenery, INSIDES[body])
export const aviationJob = (
  renderer: Scaled,
  row: keyof typeof AVIATION,
  angle: keyof (typeof AVIATION)['ep'],
) => photoJob(renderer, 'van', row === 'ep' ? 'rear' : 'last', AVIATION[row][angle])
export const bootJob = (renderer: Scaled, body: Body) => photoJob(renderer, body, 'boot', BOOTS[body])

/** The same picture for a tile, small enough to be traced quickly. Floors are shown larger. */
export function tileJob({ scaled }: Scaled, photo: Photo): Photo {
  const size = { width: scaled(480), height: scaled(300) }
  const camera = { ...photo.camera, aspect: 480 / 300 }
  if (photo.scenery !== 'mats') return { ...photo, camera, ...size }
  const [x, y, z] = photo.eye
  return { ...photo, eye: [x, y, z - 0.12], camera: { ...camera, angle: 0.85 * camera.angle }, ...size }
}

/** Directions from the middle of the picture to the nearest backrest, in degrees. */
const BACKRESTS: Record<Body, readonly [right: number, down: number]> = {
  sedan: [6.1, 1.8],
  suv: [-6.1, 1.8],
  van: [2.8, 3],
}
/** The same for other scenes: to the seam on the steering wheel, the driver's seat, the boot, an aviation seat. */
const DETAILS: Partial<Record<Scenery, readonly [right: number, down: number]>> = {
  cabin: [8.8, -6.4],
  openSeats: [-6.4, 6],
  boot: [0, 5],
  rear: [12, -3],
}
/** The point of the driver's mat where inlay, top layer, border and side meet. */
const MAT_CORNER = [-0.5, 0.05, -0.58] as const
const MAT_MIDDLE = [-0.4, 0.05, -0.75] as const

/** A close-up for the smallest tiles, which makes colors and materials distinguishable. */
export function detailJob({ scaled }: Scaled, photo: Photo): Photo {
  const { camera, eye, scenery, body } = photo
  const [right, down] = DETAILS[scenery] ?? BACKRESTS[body]
  const direction =
    scenery === 'mats'
      ? lookingAt(eye, MAT_CORNER, 7.5)
      : { right: camera.right + right, down: camera.down + down, angle: 13 }
  return { ...photo, camera: { ...direction, aspect: 1 }, width: scaled(240), height: scaled(240) }
}

/** A tile that shows only the driver's mat. */
export const matJob = ({ scaled }: Scaled, photo: Photo): Photo => ({
  ...photo,
  camera: { ...lookingAt(photo.eye, MAT_MIDDLE, 13), aspect: 480 / 300 },
  width: scaled(480),
  height: scaled(300),
})

/** An upright picture of an aviation seat, for large cards. */
export function cardJob({ scaled }: Scaled, photo: Photo): Photo {
  const [right, down] = [photo.camera.right + 12, photo.camera.down + 1.5]
  const camera = { right, down, angle: 31, aspect: 0.8 }
  return { ...photo, camera, width: scaled(800), height: scaled(1000) }
}
