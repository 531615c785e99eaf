import type { Face } from '../../src/engine/panorama/faces'

/** The face of the cube that a direction hits, and the position on it from -1 to 1, rightwards and downwards. */
export function directionToFace(x: number, y: number, z: number): [face: Face, a: number, b: number] {
  const [ax, ay, az] = [Math.abs(x), Math.abs(y), Math.abs(z)]
  if (az >= ax && az >= ay) return z < 0 ? [0, x / az, -y / az] : [2, -x / az, -y / az]
  if (ax >= ay) return x > 0 ? [1, z / ax, -y / ax] : [3, -z / ax, -y / ax]
  return y > 0 ? [4, -x / ay, z / ay] : [5, -x / ay, -z / ay]
}
