import type { Room, Surface } from './field'
import { clamp, norm, smooth } from './shapes'
import { zone } from './zones'

/**
 * The photographer's studio: an endless ground without a horizon, a large soft lamp above, a bright wall behind the
 * camera and one lamp that gives things their shape.
 */
export class Backdrop implements Room {
  private readonly ground = zone('ground')
  readonly key: Room['key']

  /** The place of the things on the ground, and how high that lies. */
  constructor(
    private readonly middle: readonly [x: number, z: number],
    readonly level = 0,
    /** Where the camera stands along the car: lamp and wall are on its side. */
    private readonly side: -1 | 1 = -1,
  ) {
    this.key = { direction: [-0.42, 0.72, 0.552 * side], light: 0.32, softness: 0.09 }
  }

  distance = (_x: number, y: number) => y - this.level

  surface(_x: number, _y: number, _z: number, to: Surface) {
    to.zone = this.ground
  }

  lamp(dx: number, dy: number, dz: number): number {
    if (dy < 0) return 0.1
    const above = smooth(0.5, 0.95, dy)
    const strips = smooth(0.6, 0.85, Math.abs(dx)) * smooth(0.7, 0.3, dy)
    return 0.06 + 0.27 * above + 0.34 * strips + 0.1 * clamp(dz * this.side, 0, 1)
  }

  glance = () => 1

  /** How bright the bare ground is: a pool of light around the things that fades into the distance. */
  pool(x: number, z: number): number {
    const away = norm((x - this.middle[0]) * 0.62, z - this.middle[1])
    return 0.02 + 0.11 * Math.exp(-away * away * 0.3)
  }
}
