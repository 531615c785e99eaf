/**
 * Numbers of the cube faces, the same for all cubes, workers, the cutter and picture folders:
 * 0 ahead (-z), 1 right (+x), 2 behind (+z), 3 left (-x), 4 up (+y), 5 down (-y).
 */
export type Face = 0 | 1 | 2 | 3 | 4 | 5
export const FACES: readonly Face[] = [0, 1, 2, 3, 4, 5]
export const UP: Face = 4

/** Side length of a face in scene units. The center of the cube is the origin. */
export const FACE_UNITS = 1024
export const TILES_PER_SIDE = 8

type Vec3 = readonly [x: number, y: number, z: number]
interface FacePlace {
  /** Center of the face. */
  position: Vec3
  /** Rotation around the face's own x, then y, then z axis, in radians. */
  turns: Vec3
  /** The name of this face in the cutter. */
  cutter: 'nz' | 'nx' | 'pz' | 'px' | 'py' | 'ny'
}

const Q = Math.PI / 2
export const FACE_PLACES: Record<Face, FacePlace> = {
  0: { position: [0, 0, -512], turns: [0, 0, 0], cutter: 'nz' },
  1: { position: [512, 0, 0], turns: [0, -Q, 0], cutter: 'nx' },
  2: { position: [0, 0, 512], turns: [0, -2 * Q, 0], cutter: 'pz' },
  3: { position: [-512, 0, 0], turns: [0, Q, 0], cutter: 'px' },
  4: { position: [0, 512, 0], turns: [Q, 0, 2 * Q], cutter: 'py' },
  5: { position: [0, -512, 0], turns: [-Q, 0, 2 * Q], cutter: 'ny' },
}

/** The faces for the slots +x, -x, +y, -y, +z, -z of a cube texture, in the order that matches the tiles. */
export const BACKGROUND_SLOTS: readonly Face[] = [3, 1, 4, 5, 2, 0]

/**
 * Returns the direction from the camera to a point of a face, not normalized. `a` runs from -1 (left edge) to +1 (right
 * edge), `b` from -1 (top) to +1 (bottom), as seen from inside the cube.
 */
export function faceDirection(face: Face, a: number, b: number): [x: number, y: number, z: number] {
  switch (face) {
    case 0:
      return [a, -b, -1]
    case 1:
      return [1, -b, a]
    case 2:
      return [-a, -b, 1]
    case 3:
      return [-1, -b, -a]
    case 4:
      return [-a, 1, b]
    case 5:
      return [-a, -1, -b]
  }
}

export const tileName = (face: Face, row: number, column: number) => `${face}_${row}_${column}.jpg`

/** Side length in pixels of a face in high resolution. */
export const HD_SIDES = { '6k': 1536, '8k': 2048 } as const
export type HdSize = keyof typeof HD_SIDES

/** Addresses of six pictures: prefix, number of the face, file type. */
export interface Faces {
  prefix: string
  type: 'jpg' | 'png'
  /** Prefixes of the same pictures in high resolution, if there are any. */
  hd?: Record<HdSize, string>
}

export const facePicture = ({ prefix, type, hd }: Faces, face: Face, size?: HdSize) =>
  `${(size && hd?.[size]) ?? prefix}${face}.${type}`
