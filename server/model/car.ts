import type { Body } from '../shop/cars'
import type { Point } from './math'
import { bodyParts } from './body'
import type { MakerDesignName } from './makerDesigns'
import type { ModelNode } from './glb'
import { GROUND, SCALE } from './measures'
import { planarUv, mirrored, MeshBuilder, type Vertex } from './meshBuilder'
import type { Parts } from './parts'
import { shapeOf, type Shape } from './shape'
import { brake, wheel, type WheelName } from './wheels'

/** Converts to the coordinates of model files, in which the car faces +z and its left side is at +x. */
const toModelSpace = ([x, y, z]: Point): Point => [-x * SCALE, y * SCALE + GROUND, -z * SCALE]
const toModelDirection = ([x, y, z]: Point): Point => [-x, y, -z]

export const CORNERS = [
  { name: 'left_front', number: '01', side: 1, end: 1 },
  { name: 'left_back', number: '02', side: 1, end: -1 },
  { name: 'right_front', number: '03', side: -1, end: 1 },
  { name: 'right_back', number: '04', side: -1, end: -1 },
] as const

/** Meshes that are also visible from behind, for example through the windows. */
const TWO_SIDED = ['gap', 'liner', 'matt', 'cockpit', 'dark']

/** Builds a node tree from parts that are named "node/mesh" or "mesh". */
export function nodesOf(parts: Parts, shape: Shape): ModelNode[] {
  const nodes = new Map<string, ModelNode>()
  for (const [path, part] of parts) {
    // Not every maker's design has all parts.
    if (!part.triangles.length) continue
    const [name, mesh] = path.split('/') as [string, string?]
    const moved = new MeshBuilder().append(part, ([point, normal]) => {
      const [at, towards] = shape.morph(point, normal)
      return [toModelSpace(at), toModelDirection(towards)]
    })
    if (TWO_SIDED.includes(mesh ?? name)) moved.makeTwoSided()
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

/** Nodes for wheels or brakes at the four corners. The origin of each is its own center. */
function wheelCornerNodes(
  shape: Shape,
  suffix: string,
  make: (end: 1 | -1) => Record<string, MeshBuilder>,
  check?: MeshBuilder,
) {
  const { wheel: radius } = shape.design
  const size = (radius / 0.355) * SCALE
  const scaled = ([[px, py, pz], normal]: Vertex): Vertex => [[px * size, py * size, pz * size], normal]
  // Both wheels of one side share their parts, so that files contain them only once.
  const partsBySide = { '1': new Map<MeshBuilder, MeshBuilder>(), '-1': new Map<MeshBuilder, MeshBuilder>() }
  function partForSide(part: MeshBuilder, side: 1 | -1): MeshBuilder {
    let found = partsBySide[side].get(part)
    if (!found) {
      found = new MeshBuilder().append(part, (spot) => scaled(side > 0 ? spot : mirrored(spot)))
      partsBySide[side].set(part, found)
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
      at: toModelSpace([-x * side, y, z]),
      children: meshes.map(([mesh, part]) => ({
        name: `${mesh}_${number}`,
        part: partForSide(part, side),
      })),
    }
  })
}

/** The space that the spokes of a rim need, where no caliper may be. */
const rimBody = () => new MeshBuilder().roundedBlock([0.09, 0, 0], [0.025, 0.2, 0.2], 8, undefined, 8, 6)

export const wheelNodes = (shape: Shape, design: WheelName, isSmall: boolean) => {
  const parts = wheel(design, isSmall)
  return wheelCornerNodes(shape, '', () => parts, rimBody())
}
export const brakeNodes = (shape: Shape, pistons: 4 | 6, isSmall: boolean) => {
  const [front, back] = [brake(-1, pistons, isSmall), brake(1, pistons, isSmall)]
  return wheelCornerNodes(shape, '_B', (end) => (end > 0 ? front : back))
}

/** A plane on the ground for the shadow, a little wider than the car. */
function shadow({ morph }: Shape): MeshBuilder {
  const [front, back] = [-2.77, 2.77].map((z) => toModelSpace(morph([0, 0, z], [0, 1, 0])[0])[2]) as [
    number,
    number,
  ]
  return new MeshBuilder().grid(
    1,
    1,
    (i, j) => [
      [(j ? 1.3 : -1.3) * SCALE, GROUND + 0.06, i ? back : front],
      [0, 1, 0],
    ],
    planarUv,
  )
}

/** Builds the node tree of a whole car. */
export function carNodes(body: Body, isSmall = false, maker?: MakerDesignName): ModelNode[] {
  const shape = shapeOf(body, maker)
  return [
    ...nodesOf(bodyParts(shape, isSmall), shape),
    { name: 'wheelHub', children: wheelNodes(shape, shape.makerDesign.wheels, isSmall) },
    { name: 'wheelBrake', children: brakeNodes(shape, 4, isSmall) },
    { name: 'shadow', part: shadow(shape) },
    { name: 'Interior', at: toModelSpace([0, 1, 0.1]) },
  ]
}
