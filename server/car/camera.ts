import { type Face, faceDirection } from '../../src/engine/panorama/faces'

/**
 * One face of the cube around a viewpoint, or a perspective view: turned right and tilted down, with a vertical field
 * of view of `angle`, all in degrees.
 */
export type Camera = { face: Face } | { right: number; down: number; angle: number; aspect: number }

/**
 * Returns a function that gives the direction of the ray through a point of the picture. Points run from -1 to 1,
 * rightwards and downwards. The directions aren't normalized.
 */
export function createRayCaster(camera: Camera): (a: number, b: number) => readonly [number, number, number] {
  if ('face' in camera) return (a, b) => faceDirection(camera.face, a, b)
  const [turn, tilt] = [(camera.right * Math.PI) / 180, (camera.down * Math.PI) / 180]
  const [st, ct, sd, cd] = [Math.sin(turn), Math.cos(turn), Math.sin(tilt), Math.cos(tilt)]
  const high = Math.tan((camera.angle * Math.PI) / 360)
  const wide = high * camera.aspect
  return (a, b) => {
    const [x, y] = [a * wide, -b * high]
    // The sum of the tilted camera's forward, right and up axes.
    return [st * cd + ct * x + st * sd * y, -sd + cd * y, -ct * cd + st * x - ct * sd * y]
  }
}

/** Width of a pixel at distance 1, in the middle of the picture. */
export const pixelSpread = (camera: Camera, height: number) =>
  (2 * ('face' in camera ? 1 : Math.tan((camera.angle * Math.PI) / 360))) / height
