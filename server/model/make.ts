import { cover, type CoverOrder } from './covers'
import { type Model, modelBytes } from './models'
import { type SceneFile, sceneBytes } from './scenes'

/** A file of cars, of what they wear, or of what lies around them, as plain data. */
export type ModelOrder = Model | SceneFile | { kind: 'cover'; of: CoverOrder }

/** Makes a file; the small one has fewer triangles and pixels. `car` is the file of the car on a cover. */
export function make(order: ModelOrder, isSmall: boolean, car?: Uint8Array): Promise<Buffer> {
  if (order.kind === 'cover') return cover(order.of, isSmall, car)
  return 'scene' in order ? sceneBytes(order, isSmall) : modelBytes(order, isSmall)
}
