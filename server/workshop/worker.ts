import { make, type ModelOrder } from '../model/make'

export interface WorkOrder {
  order: ModelOrder
  /** Fewer triangles and pixels, for tests. */
  isSmall: boolean
  /** The file of the car on a photograph. */
  car?: Uint8Array
}

export async function answer({ order, isSmall, car }: WorkOrder): Promise<[Uint8Array]> {
  return [await make(order, isSmall, car)]
}
