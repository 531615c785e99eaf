/*
 * Checks that a face's placement in the scene and its direction formula describe the same points.
 */
import { Euler, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { FACE_PLACES, FACES, faceDirection } from './faces'

test('faceDirection matches the position of the face in the scene', () => {
  for (const face of FACES) {
    const { position, turns } = FACE_PLACES[face]
    for (const [a, b] of [
      [0, 0],
      [0.5, -0.25],
      [-1, 1],
    ] as const) {
      // `b` grows downwards but the plane's y upwards, hence the minus. Face 1 at (0.5, -0.25)
      // gives (512, 128, 256) both ways.
      const placed = new Vector3(a * 512, -b * 512, 0)
        .applyEuler(new Euler(...turns, 'XYZ'))
        .add(new Vector3(...position))
      const [x, y, z] = faceDirection(face, a, b)
      expect(placed.distanceTo(new Vector3(x * 512, y * 512, z * 512))).toBeLessThan(1e-6)
    }
  }
})
