import type { Car } from '../shop/cars'
import { cabinMakerOf, layoutOf } from './cabinLayouts'

/** What the pictures of a cabin depend on. Without a record, the cabin has the default style of its body. */
export type CabinCar = Pick<Car, 'body' | 'originalColors'> & Partial<Pick<Car, 'record'>>

/** Scene and eye position for one of a car's viewpoints, moved by an offset in metres. */
export function cabinViewpoint(
  { body, record }: Omit<CabinCar, 'originalColors'>,
  view: number,
  [x, y, z]: Offset = [0, 0, 0],
) {
  const maker = cabinMakerOf(body, record?.brand_named)
  const viewpoint = layoutOf(body).viewpoints[view]
  if (!viewpoint) throw new Error(`Unknown viewpoint ${view}`)
  const eye = [viewpoint[0] + x, viewpoint[1] + y, viewpoint[2] + z] as const
  return { body, ...(maker && { maker }), scenery: 'cabin', eye } as const
}
type Offset = readonly [x: number, y: number, z: number]
