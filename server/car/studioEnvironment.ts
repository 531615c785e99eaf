import type { Environment, Surface } from './distanceField'
import { clamp, norm, smoothstep } from './shapes'
import { surfaceId } from './surfaceIds'

/**
 * A photo studio: an endless floor without a horizon, a large soft lamp above, a bright wall behind the camera and one
 * key light.
 */
export class StudioEnvironment implements Environment {
  private readonly ground = surfaceId('ground')
  readonly keyLight: Environment['keyLight']

  /** Center of the objects on the ground, and the height of the ground. */
  constructor(
    private readonly center: readonly [x: number, z: number],
    readonly groundLevel = 0,
    /** The end of the car at which the camera stands: -1 is the front, 1 the rear. Lamp and wall are on that side. */
    private readonly side: -1 | 1 = -1,
  ) {
    this.keyLight = { direction: [-0.42, 0.72, 0.552 * side], light: 0.32, softness: 0.09 }
  }

  distance = (_x: number, y: number) => y - this.groundLevel

  surface(_x: number, _y: number, _z: number, to: Surface) {
    to.id = this.ground
  }

  lightFrom(dx: number, dy: number, dz: number): number {
    if (dy < 0) return 0.1
    const above = smoothstep(0.5, 0.95, dy)
    const strips = smoothstep(0.6, 0.85, Math.abs(dx)) * smoothstep(0.7, 0.3, dy)
    return 0.06 + 0.27 * above + 0.34 * strips + 0.1 * clamp(dz * this.side, 0, 1)
  }

  glossAt = () => 1

  /** Brightness of the empty ground: highest at the center, fading with the distance. */
  groundLight(x: number, z: number): number {
    const away = norm((x - this.center[0]) * 0.62, z - this.center[1])
    return 0.02 + 0.11 * Math.exp(-away * away * 0.3)
  }
}
