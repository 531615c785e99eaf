import type { Body } from '../shop/cars'
import { brakeNodes, carNodes, wheelNodes } from './car'
import { glbOf } from './glb'
import { lightPicture, SCENES, skyPicture } from './scenes'
import { shapeOf } from './shape'
import type { WheelName } from './wheels'

/** What a model file or a scene's picture shows, as plain data. */
export type ModelOrder =
  | { kind: 'car'; body: Body }
  | { kind: 'wheels'; design: WheelName }
  | { kind: 'brakes'; pistons: 4 | 6 }
  | { kind: 'ground' | 'light' | 'sky'; scene: string }

/** Makes a file; the small one has fewer triangles and pixels. */
export async function make(order: ModelOrder, isSmall: boolean): Promise<Buffer> {
  switch (order.kind) {
    case 'car':
      return glbOf(carNodes(order.body, isSmall))
    case 'wheels':
      return glbOf(wheelNodes(shapeOf('sedan'), order.design, isSmall))
    case 'brakes':
      return glbOf(brakeNodes(shapeOf('sedan'), order.pistons, isSmall))
    case 'ground':
      return glbOf(await SCENES[order.scene]!.ground())
    case 'light':
      return lightPicture(SCENES[order.scene]!, isSmall ? 256 : 2048)
    case 'sky':
      return skyPicture(SCENES[order.scene]!, isSmall ? 512 : 2048)
  }
}
