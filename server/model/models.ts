/*
 * Turns a description of a model into the bytes of a GLB file. The description's kind selects a
 * builder, the builder returns a node tree, and the tree goes straight to the writer.
 */
import type { Body } from '../shop/cars'
import { type KitName, kitParts } from './accessories'
import { brakeNodes, carNodes, nodesOf, wheelNodes } from './car'
import type { MakerDesignName } from './makerDesigns'
import { writeGlb } from './glb'
import { panelParts } from './panels'
import { shapeOf } from './shape'
import type { WheelName } from './wheels'

/** Describes the content of a model file. */
export type ModelDescription =
  | { kind: 'car' | 'panels'; body: Body; maker?: MakerDesignName }
  | { kind: 'kit'; name: KitName; body: Body }
  | { kind: 'wheels'; design: WheelName }
  | { kind: 'brakes'; pistons: 4 | 6 }

function modelNodes(model: ModelDescription, isSmall: boolean) {
  switch (model.kind) {
    case 'car':
      return carNodes(model.body, isSmall, model.maker)
    case 'panels': {
      const shape = shapeOf(model.body, model.maker)
      return nodesOf(panelParts(shape, isSmall), shape)
    }
    case 'kit': {
      // Kits are shaped by the body alone: `kitParts` gets neither a maker nor `isSmall`.
      const shape = shapeOf(model.body)
      return nodesOf(kitParts(model.name, shape), shape)
    }
    case 'wheels':
      // Wheel and brake descriptions carry no body, so the sedan's shape stands in for all cars.
      return wheelNodes(shapeOf('sedan'), model.design, isSmall)
    case 'brakes':
      return brakeNodes(shapeOf('sedan'), model.pistons, isSmall)
  }
}
export const modelBytes = (model: ModelDescription, isSmall: boolean) => writeGlb(modelNodes(model, isSmall))
