import type { Body } from '../shop/cars'
import { Backdrop } from './backdrop'
import { PLANS } from './bodies'
import { centreConsole, dashboard, steeringWheel } from './cockpit'
import { doors } from './doors'
import { Field } from './field'
import { floor } from './floor'
import { bench, seats } from './seats'
import { fittings, Shell } from './shell'

/** What is photographed: the whole cabin, or in the studio its seats, or these without the front row. */
export type Scenery = 'cabin' | 'seats' | 'rear'

/** One body's cabin, or a part of it, as a distance field. */
export function buildScene(body: Body, scenery: Scenery): Field {
  const plan = PLANS[body]
  const { width, roof, cowl, rear } = plan
  const rows = plan.rows.map((row, i) =>
    row.kind === 'seats' ? seats(row, i > 0) : bench(row, width - 0.11),
  )
  if (scenery !== 'cabin') {
    const last = plan.rows.at(-1)!.z
    return new Field(new Backdrop([0, last / 2]), (scenery === 'rear' ? rows.slice(1) : rows).flat(), {
      min: [-width - 0.45, -0.02, -1],
      max: [width + 0.45, 1.35, last + 0.85],
    })
  }
  return new Field(
    new Shell(plan),
    [
      ...rows.flat(),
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
