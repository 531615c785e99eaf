import type { Body } from '../shop/cars'
import { PLANS } from './bodies'
import { centreConsole, dashboard, steeringWheel } from './cockpit'
import { doors } from './doors'
import { Field } from './field'
import { floor } from './floor'
import { bench, seats } from './seats'
import { fittings, Shell } from './shell'

/** The whole car of one body as a distance field. The shell is body 0. */
export function buildScene(body: Body): Field {
  const plan = PLANS[body]
  const { width, roof, cowl, rear } = plan
  return new Field(
    [
      new Shell(plan),
      ...plan.rows.flatMap((row, i) => (row.kind === 'seats' ? seats(row, i > 0) : bench(row, width - 0.11))),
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
