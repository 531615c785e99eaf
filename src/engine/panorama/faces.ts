/**
 * The one numbering of cube faces, shared by every cube, worker, cutter and picture folder:
 * 0 ahead (-z), 1 right (+x), 2 behind (+z), 3 left (-x), 4 up (+y), 5 down (-y).
 */
export type Face = 0 | 1 | 2 | 3 | 4 | 5
export const FACES: readonly Face[] = [0, 1, 2, 3, 4, 5]

/** Side of a face in the scene; the cube spans half of it to either side of the centre. */
export const FACE_UNITS = 1024
export const TILES_PER_SIDE = 8

type Vec3 = readonly [x: number, y: number, z: number]
interface FacePlace {
  /** Centre of the face, seen from the centre of the cube. */
  position: Vec3
  /** Turns about the face's own x, then y, then z axis, in radians. */
  turns: Vec3
  /** The name under which the panorama converter knows this face. */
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

/** Faces for the slots +x, -x, +y, -y, +z, -z of a background cube, so that it lines up with the tiles. */
export const BACKGROUND_SLOTS: readonly Face[] = [3, 1, 4, 5, 2, 0]

/**
 * The viewing direction of a point of a face: `a` runs from -1 at the left to +1 at the right edge,
 * `b` from -1 at the top to +1 at the bottom edge, as seen from inside the cube. Not normalised.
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

/** Side of a face in high definition. */
export const HD_SIDES = { '6k': 1536, '8k': 2048 } as const
export type HdSize = keyof typeof HD_SIDES

/** Six pictures, each at the prefix, its face's number and the file type. */
export interface Faces {
  prefix: string
  type: 'jpg' | 'png'
  /** Prefixes of the same pictures in high definition, if there are any. */
  hd?: Record<HdSize, string>
}

export const facePicture = ({ prefix, type, hd }: Faces, face: Face, size?: HdSize) =>
  `${(size && hd?.[size]) ?? prefix}${face}.${type}`
