import type { Body } from '../shop/cars'
import { type KitName, kitParts } from './accessories'
import { brakeNodes, carNodes, treeOf, wheelNodes } from './car'
import type { FaceName } from './faces'
import { glbOf } from './glb'
import { panelParts } from './panels'
import { shapeOf } from './shape'
import type { WheelName } from './wheels'

/** What a model file shows. */
export type Model =
  | { kind: 'car' | 'panels'; body: Body; maker?: FaceName }
  | { kind: 'kit'; name: KitName; body: Body }
  | { kind: 'wheels'; design: WheelName }
  | { kind: 'brakes'; pistons: 4 | 6 }

function nodesOf(model: Model, isSmall: boolean) {
  switch (model.kind) {
    case 'car':
      return carNodes(model.body, isSmall, model.maker)
    case 'panels': {
      const shape = shapeOf(model.body, model.maker)
      return treeOf(panelParts(shape, isSmall), shape)
    }
    case 'kit': {
      const shape = shapeOf(model.body)
      return treeOf(kitParts(model.name, shape), shape)
    }
    case 'wheels':
      return wheelNodes(shapeOf('sedan'), model.design, isSmall)
    case 'brakes':
      return brakeNodes(shapeOf('sedan'), model.pistons, isSmall)
  }
}
export const modelBytes = (model: Model, isSmall: boolean) => glbOf(nodesOf(model, isSmall))
