import { SUN } from '../car/light'
import { lookOutside } from '../car/place'
import { clamp, dot, type Point } from './blend'
import { SCALE } from './measures'
import {
  blend,
  type CarScene,
  cloudy,
  type Colour,
  floor,
  grain,
  paint,
  scaled,
  shown,
  soft,
} from './scenery'

const found = new Float32Array(3)
/** The place that the cabin's windows show, as the models stand in it. */
function place([x, y, z]: Point): Colour {
  const turn = Math.atan2(-x, z)
  const rise = Math.asin(clamp(y, -1, 1))
  lookOutside((turn / (2 * Math.PI) + 0.5) * 65535.9, (rise / Math.PI + 0.5) * 65535, found)
  return [found[0]!, found[1]!, found[2]!]
}

const toSun: Point = [-SUN[0], SUN[1], -SUN[2]]
/**
 * The light on the car. A picture shows the sun hardly brighter than the sky around it, and the stones below as if no
 * car stood on them: with that, soft surfaces would be flat, and brown from below.
 */
function light(direction: Point): Colour {
  const [r, g, b] = place(direction)
  const up = direction[1]
  const sun = 13 * soft(0.965, 0.985, dot(direction, toSun))
  const sky = 1.5 * soft(-0.12, 0.12, up)
  const grey = (r + g + b) / 3
  const stone = 0.42 * (1 - soft(-0.12, 0.12, up))
  return [
    sky * r + stone * grey + sun,
    sky * g + stone * grey + 0.74 * sun,
    sky * b + stone * grey * 1.04 + 0.46 * sun,
  ]
}

/** The eye that sees the car's lamps sees the place darker than it is. */
const DUSK = 0.5

/** Stone slabs, which fade into the haze. */
function slabs(x: number, z: number): Colour {
  const row = Math.floor(x / 0.9)
  const along = z / 1.8 + 0.37 * row
  const joint = Math.max(
    soft(0.485, 0.497, Math.abs(x / 0.9 - row - 0.5)),
    soft(0.492, 0.499, Math.abs(along - Math.floor(along) - 0.5)),
  )
  const tone = (0.25 + 0.05 * grain(along, row) + 0.12 * cloudy(x * 0.5, z * 0.5)) * (1 - 0.4 * joint)
  const far = Math.hypot(x, z)
  const horizon = place([x / (far || 1), 0.004, z / (far || 1)])
  return blend([tone * 1.16, tone * 1.02, tone * 0.9], scaled(horizon, 0.75), soft(9, 52, far))
}

export const evening: CarScene = {
  light,
  sky: (direction) => shown(scaled(place(direction), DUSK)),
  async ground() {
    const discs = [2300, 480].map(async (radius, i) => {
      const wide = (2 * radius) / SCALE
      const picture = await paint(2048, (x, z) => shown(scaled(slabs(x * wide, z * wide), DUSK)))
      const [disc] = await floor(picture, radius, i * 0.03)
      return { ...disc!, name: `floor_${i}` }
    })
    return Promise.all(discs)
  },
}
