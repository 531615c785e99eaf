import type { Body } from '../shop/cars'
import type { Point } from './blend'
import { bodyParts } from './body'
import type { FaceName } from './faces'
import type { ModelNode } from './glb'
import { GROUND, SCALE } from './measures'
import { flatSheet, mirrored, Part, type Spot } from './part'
import type { Parts } from './parts'
import { shapeOf, type Shape } from './shape'
import { brake, wheel, type WheelName } from './wheels'

/** The models look ahead along +z, with the car's left at +x. */
const placed = ([x, y, z]: Point): Point => [-x * SCALE, y * SCALE + GROUND, -z * SCALE]
const turned = ([x, y, z]: Point): Point => [-x, y, -z]

export const CORNERS = [
  { name: 'left_front', number: '01', side: 1, end: 1 },
  { name: 'left_back', number: '02', side: 1, end: -1 },
  { name: 'right_front', number: '03', side: -1, end: 1 },
  { name: 'right_back', number: '04', side: -1, end: -1 },
] as const

/** Through the glass one sees the wheel wells and the trim from inside. */
const SEEN_FROM_BEHIND = ['gap', 'liner', 'matt', 'cockpit', 'dark']

/** Parts by "node/mesh" as a tree; a mesh alone has no slash. */
export function treeOf(parts: Parts, shape: Shape): ModelNode[] {
  const nodes = new Map<string, ModelNode>()
  for (const [path, part] of parts) {
    // Not every face has everything.
    if (!part.triangles.length) continue
    const [name, mesh] = path.split('/') as [string, string?]
    const moved = new Part().join(part, ([point, normal]) => {
      const [at, towards] = shape.morph(point, normal)
      return [placed(at), turned(towards)]
    })
    if (SEEN_FROM_BEHIND.includes(mesh ?? name)) moved.bothSides()
    const isPainted = path.includes('carBody')
    if (!mesh) {
      nodes.set(name, { name, part: moved, isPainted })
      continue
    }
    const node = nodes.get(name) ?? { name, children: [] }
    node.children!.push({ name: mesh, part: moved, isPainted })
    nodes.set(name, node)
  }
  return [...nodes.values()]
}

/** Wheels or brakes at the four corners, each around its own middle. */
function corners(shape: Shape, suffix: string, make: (end: 1 | -1) => Record<string, Part>, check?: Part) {
  const { wheel: radius } = shape.design
  const size = (radius / 0.355) * SCALE
  const scaled = ([[px, py, pz], normal]: Spot): Spot => [[px * size, py * size, pz * size], normal]
  // What stands on one side twice is one part: it is stored and read once.
  const known = { '1': new Map<Part, Part>(), '-1': new Map<Part, Part>() }
  function standing(part: Part, side: 1 | -1): Part {
    let found = known[side].get(part)
    if (!found) {
      found = new Part().join(part, (spot) => scaled(side > 0 ? spot : mirrored(spot)))
      known[side].set(part, found)
    }
    return found
  }
  return CORNERS.map(({ name, number, side, end }): ModelNode => {
    const axle = end > 0 ? shape.axles.front : shape.axles.rear
    const [[, y, z]] = shape.morph([0, shape.hub, axle], [0, 1, 0])
    const x = shape.flank(shape.hub + 0.3, axle) - 0.145 * (radius / 0.355)
    const meshes = Object.entries({ ...make(end), ...(check && { check }) })
    return {
      name: `${name}${suffix}`,
      at: placed([-x * side, y, z]),
      children: meshes.map(([mesh, part]) => ({
        name: `${mesh}_${number}`,
        part: standing(part, side),
      })),
    }
  })
}

/** Where a rim's spokes are, and a caliper can't be. */
const rimBody = () => new Part().blob([0.09, 0, 0], [0.025, 0.2, 0.2], 8, undefined, 8, 6)

export const wheelNodes = (shape: Shape, design: WheelName, isSmall: boolean) => {
  const parts = wheel(design, isSmall)
  return corners(shape, '', () => parts, rimBody())
}
export const brakeNodes = (shape: Shape, pistons: 4 | 6, isSmall: boolean) => {
  const [front, back] = [brake(-1, pistons, isSmall), brake(1, pistons, isSmall)]
  return corners(shape, '_B', (end) => (end > 0 ? front : back))
}

/** A sheet on the ground, a little wider than the car. */
function shadow({ morph }: Shape): Part {
  const [front, back] = [-2.77, 2.77].map((z) => placed(morph([0, 0, z], [0, 1, 0])[0])[2]) as [
    number,
    number,
  ]
  return new Part().net(
    1,
    1,
    (i, j) => [
      [(j ? 1.3 : -1.3) * SCALE, GROUND + 0.06, i ? back : front],
      [0, 1, 0],
    ],
    flatSheet,
  )
}

/** A whole car. */
export function carNodes(body: Body, isSmall = false, maker?: FaceName): ModelNode[] {
  const shape = shapeOf(body, maker)
  return [
    ...treeOf(bodyParts(shape, isSmall), shape),
    { name: 'wheelHub', children: wheelNodes(shape, shape.face.wheels, isSmall) },
    { name: 'wheelBrake', children: brakeNodes(shape, 4, isSmall) },
    { name: 'shadow', part: shadow(shape) },
    { name: 'Interior', at: placed([0, 1, 0.1]) },
  ]
}
