import type { Car } from '../shop/cars'
import { furnisherOf, planOf } from './bodies'

/** Without a record it is the cabin that the body itself has. */
export type Cabin = Pick<Car, 'body' | 'originalColors'> & Partial<Pick<Car, 'record'>>

/** One of a car's viewpoints, or some steps aside from it. */
export function cabinFrom(
  { body, record }: Omit<Cabin, 'originalColors'>,
  view: number,
  [x, y, z]: Steps = [0, 0, 0],
) {
  const maker = furnisherOf(body, record?.brand_named)
  const stand = planOf(body).eyes[view]
  if (!stand) throw new Error(`No viewpoint ${view}`)
  const eye = [stand[0] + x, stand[1] + y, stand[2] + z] as const
  return { body, ...(maker && { maker }), scenery: 'cabin', eye } as const
}
type Steps = readonly [x: number, y: number, z: number]
