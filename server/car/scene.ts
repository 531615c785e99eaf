import { Backdrop } from './backdrop'
import { planOf } from './bodies'
import { centreConsole, dashboard, steeringWheel } from './cockpit'
import { doors } from './doors'
import { Field, type Solid } from './field'
import { boot, floor, floorPan, mats } from './floor'
import type { Place } from './pool'
import { bench, seats } from './seats'
import { fittings, Shell } from './shell'

/**
 * What is photographed: the whole cabin, with or without its seats, or in the studio a part of it. `rear` is `seats` without the front row; `floor`
 * is the bare floor pan, which the others of its kind add to.
 */
export type Scenery =
  'cabin' | 'emptyCabin' | 'seats' | 'rear' | 'floor' | 'mats' | 'seatedFloor' | 'boot' | Open

/** The cabin without roof and near doors: empty, with the rows behind the front one, with all. */
type Open = 'open' | 'openRear' | 'openSeats'

/** How far the studio's ground lies below the cabin's floor where that is photographed. */
const LIFTED = -0.13

/** Only what lies beyond the car's middle. */
const farSide = (solid: Solid): Solid => ({
  ...solid,
  distance: (x, y, z) => Math.max(solid.distance(x, y, z), -x),
})

/** One body's cabin, or a part of it, as a distance field. */
export function buildScene({ body, maker, scenery }: Place): Field {
  const plan = planOf(body, maker)
  const { width, roof, cowl, rear } = plan
  const rows = plan.rows.map((row, i) =>
    row.kind === 'seats' ? seats(row, i > 0, plan) : bench(row, width - 0.11, plan.seams),
  )
  const last = plan.rows.at(-1)!.z
  if (scenery === 'seats' || scenery === 'rear')
    return new Field(new Backdrop([0, last / 2]), (scenery === 'rear' ? rows.slice(1) : rows).flat(), {
      min: [-width - 0.45, -0.02, -1],
      max: [width + 0.45, 1.35, last + 0.85],
    })
  if (scenery === 'boot')
    return new Field(new Backdrop([0, rear - 0.6]), [...rows.at(-1)!, ...boot(plan)], {
      min: [-width - 0.45, -0.02, last - 0.7],
      max: [width + 0.45, 1.45, rear + 0.5],
    })
  if (scenery !== 'cabin' && scenery !== 'emptyCabin') {
    const cabin = [...mats(plan), ...dashboard(plan), ...steeringWheel(plan), ...doors(plan).map(farSide)]
    const added = {
      floor: [],
      mats: mats(plan),
      seatedFloor: rows.flat(),
      open: cabin,
      openRear: [...cabin, ...rows.slice(1).flat()],
      openSeats: [...cabin, ...rows.flat()],
    }[scenery]
    return new Field(
      new Backdrop([0, (cowl + last) / 2], LIFTED),
      [...floorPan(plan), ...centreConsole(plan), ...added],
      { min: [-width - 0.5, LIFTED - 0.02, cowl - 0.4], max: [width + 0.5, 1.35, last + 0.85] },
    )
  }
  return new Field(
    new Shell(plan),
    [
      ...(scenery === 'cabin' ? rows.flat() : []),
      ...dashboard(plan),
      ...steeringWheel(plan),
      ...centreConsole(plan),
      ...doors(plan),
      ...floor(plan),
      ...fittings(plan),
    ],
    { min: [-width - 0.12, -0.12, cowl - 0.2], max: [width + 0.12, roof + 0.15, rear + 0.2] },
  )
}
