import type { Body } from '../shop/cars'
import { type KitName, kitParts } from './accessories'
import { panelParts } from './panels'
import { brakeNodes, carNodes, treeOf, wheelNodes } from './car'
import { cover, type CoverOrder } from './covers'
import type { FaceName } from './faces'
import { glbOf } from './glb'
import { lightPicture, SCENES, skyPicture } from './scenes'
import { shapeOf } from './shape'
import type { WheelName } from './wheels'

/** What a model file or a scene's picture shows, as plain data. */
export type ModelOrder =
  | { kind: 'car' | 'panels'; body: Body; maker?: FaceName }
  | { kind: 'kit'; name: KitName; body: Body }
  | { kind: 'wheels'; design: WheelName }
  | { kind: 'brakes'; pistons: 4 | 6 }
  | { kind: 'cover'; of: CoverOrder }
  | { kind: 'ground' | 'light' | 'sky'; scene: string }

/** Makes a file; the small one has fewer triangles and pixels. `car` is the file of the car on a cover. */
export async function make(order: ModelOrder, isSmall: boolean, car?: Uint8Array): Promise<Buffer> {
  switch (order.kind) {
    case 'car':
      return glbOf(carNodes(order.body, isSmall, order.maker))
    case 'panels': {
      const shape = shapeOf(order.body, order.maker)
      return glbOf(treeOf(panelParts(shape, isSmall), shape))
    }
    case 'kit': {
      const shape = shapeOf(order.body)
      return glbOf(treeOf(kitParts(order.name, shape), shape))
    }
    case 'wheels':
      return glbOf(wheelNodes(shapeOf('sedan'), order.design, isSmall))
    case 'brakes':
      return glbOf(brakeNodes(shapeOf('sedan'), order.pistons, isSmall))
    case 'cover':
      return cover(order.of, isSmall, car)
    case 'ground':
      return glbOf(await SCENES[order.scene]!.ground())
    case 'light':
      return lightPicture(SCENES[order.scene]!, isSmall)
    case 'sky':
      return skyPicture(SCENES[order.scene]!, isSmall)
  }
}
