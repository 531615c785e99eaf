import { type Car, carOf } from '../shop/cars'
import { findScheme } from '../shop/plans'
import type { Draw } from '../drawing'
import { cabinViewpoint } from './cabinViewpoint'
import type { TraceJob } from './gBuffers'
import type { CarRenderer } from './carRenderer'

/** Camera positions: an offset from a viewpoint in metres, the direction in degrees, and the vertical field of view. */
const ANGLES = {
  seats: { view: 0, from: [-0.25, 0, -0.75], right: 155, down: 21, angle: 74 },
  cockpit: { view: 0, from: [0.3, 0.08, -0.1], right: -28, down: 25, angle: 78 },
  wheel: { view: 0, from: [-0.16, -0.06, -0.28], right: -28, down: 17, angle: 62 },
  rear: { view: 1, from: [0.1, 0.02, 0.32], right: -6, down: 12, angle: 84 },
  seat: { view: 0, from: [-0.1, -0.08, -0.62], right: 142, down: 22, angle: 54 },
  floor: { view: 0, from: [0.26, -0.12, -0.56], right: -4, down: 63, angle: 74 },
  boot: { view: 2, from: [0.1, 0.04, -0.32], right: 172, down: 40, angle: 84 },
} as const
export type Angle = keyof typeof ANGLES

export const isAngle = (text: string): text is Angle => Object.hasOwn(ANGLES, text)

/** Width and height in pixels. */
export type PhotoSize = readonly [number, number]

export function angleJob(
  renderer: CarRenderer,
  car: Car,
  angle: Angle,
  [width, height]: PhotoSize,
): TraceJob {
  const { view, from, right, down, angle: degrees } = ANGLES[angle]
  return {
    ...cabinViewpoint(car, view, from),
    camera: { right, down, angle: degrees, aspect: width / height },
    width: renderer.scaled(width),
    height: renderer.scaled(height),
  }
}

/** Draws a color scheme from one of these angles. Returns undefined if the scheme or its car doesn't exist. */
export function schemePhoto(id: number | string, angle: Angle, size: PhotoSize): Draw | undefined {
  const scheme = findScheme(id)
  const car = scheme && carOf(scheme.car.id)
  return car && ((renderer) => renderer.render(angleJob(renderer, car, angle, size), car, scheme.look))
}
