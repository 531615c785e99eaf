import { Backdrop } from './backdrop'
import { type Plan, planOf, spreadOut } from './bodies'
import { centreConsole, dashboard, steeringWheel } from './cockpit'
import { doors } from './doors'
import { Field, type Solid } from './field'
import { boot, floor, floorPan, mats, tail } from './floor'
import type { Place } from './pool'
import { bench, seats } from './seats'
import { fittings, Shell } from './shell'

/**
 * What is photographed: the whole cabin, without its first row, its second one or any seats, or in the studio a part of it.
 * `rear` is `seats` without the front row, `last` nothing but the last one.
 */
export type Scenery = Cabin | 'seats' | 'rear' | 'last' | 'boot' | Floor | Open

/** The rows of seats that stand in it. */
const CABINS = {
  cabin: () => true,
  rearCabin: (row: number) => row > 0,
  openCabin: (row: number) => row !== 1,
  emptyCabin: () => false,
}
type Cabin = keyof typeof CABINS

/** The floor pan with its mats and the bench at its end; with the single seats. */
type Floor = 'mats' | 'seatedFloor'

/** The cabin without roof and near doors, and without the front row or with all seats. */
type Open = 'openRear' | 'openSeats'

/** How far the studio's ground lies below the cabin's floor where that is photographed. */
const LIFTED = -0.13

/** Only what lies beyond the car's middle. */
const farSide = (solid: Solid): Solid => ({
  ...solid,
  distance: (x, y, z) => Math.max(solid.distance(x, y, z), -x),
})

const seatRows = ({ rows, width, ...plan }: Plan) =>
  rows.map((row, i) =>
    row.kind === 'seats' ? seats(row, i > 0, plan) : bench(row, width - 0.11, plan.seams),
  )

/** The floor pan in the studio with what stands on it. */
function liftedOff(plan: Plan, things: Solid[]): Field {
  const { width, cowl, rows } = plan
  const last = rows.at(-1)!.z
  return new Field(
    new Backdrop([0, (cowl + last) / 2], LIFTED),
    [...floorPan(plan), ...centreConsole(plan), ...things],
    { min: [-width - 0.5, LIFTED - 0.02, cowl - 0.4], max: [width + 0.5, 1.35, last + 0.85] },
  )
}
function floorOf(plan: Plan, scenery: Floor) {
  const rows = seatRows(plan).filter((_, i) => scenery === 'seatedFloor' || plan.rows[i]!.kind === 'bench')
  return liftedOff(plan, [...mats(plan, 0), ...rows.flat()])
}
function opened(plan: Plan, scenery: Open) {
  const rows = seatRows(plan)
  return liftedOff(plan, [
    ...mats(plan),
    ...dashboard(plan),
    ...steeringWheel(plan),
    ...doors(plan).map(farSide),
    ...(scenery === 'openSeats' ? rows : rows.slice(1)).flat(),
  ])
}

/** One body's cabin, or a part of it, as a distance field. */
export function buildScene({ body, maker, scenery }: Place): Field {
  const plan = planOf(body, maker)
  if (scenery === 'mats' || scenery === 'seatedFloor') return floorOf(spreadOut(plan), scenery)
  if (scenery === 'openRear' || scenery === 'openSeats') return opened(plan, scenery)
  const { width, roof, cowl, rear } = plan
  const rows = seatRows(plan)
  const last = plan.rows.at(-1)!.z
  if (scenery === 'seats' || scenery === 'rear' || scenery === 'last') {
    const shown = rows.slice({ seats: 0, rear: 1, last: -1 }[scenery])
    return new Field(new Backdrop([0, last / 2]), shown.flat(), {
      min: [-width - 0.45, -0.02, -1],
      max: [width + 0.45, 1.35, last + 0.85],
    })
  }
  if (scenery === 'boot')
    return new Field(new Backdrop([0, rear - 0.6], 0, 1), [...rows.at(-1)!, ...boot(plan), tail(plan)], {
      min: [-width - 0.45, -0.02, last - 0.7],
      max: [width + 0.45, 1.45, rear + 0.5],
    })
  return new Field(
    new Shell(plan),
    [
      ...rows.filter((_, i) => CABINS[scenery](i)).flat(),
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
