/*
 * Checks the generated cars, wheels and brakes against the material tables and against measured
 * geometry. Two recursive helpers flatten node trees and material trees into slash-separated
 * paths, so that both sides can be compared as plain lists. The other checks read mesh points
 * directly, for ground clearance, symmetry, texture range and the room above the tyres. The last
 * test compares colors just inside and just outside the edge of a scene's ground picture.
 */
import { expect, test } from 'vitest'
import type { NodeEntry } from '../../src/engine/model/types'
import { type Point, normalize } from './math'
import { EXTERIOR_FIELDS } from '../shop/exterior'
import { brakeNodes, carNodes, wheelNodes } from './car'
import type { ModelNode } from './glb'
import { GROUND } from './measures'
import { SCENES } from './scenes'
import { shapeOf } from './shape'
import { brakeSurfaces, carSurfaces, wheelSurfaces } from './surfaces'

/**
 * A node without a mesh adds no path of its own but still prefixes its children: `a` without a
 * part and with a child `b` that has one gives only `a/b`.
 */
const meshes = (nodes: ModelNode[], above = ''): string[] =>
  nodes.flatMap(({ name, part, children = [] }) => [
    ...(part ? [above + name] : []),
    ...meshes(children, `${above + name}/`),
  ])
const surfaces = (entries: NodeEntry[], above = ''): string[] =>
  entries.flatMap(({ name, material, children = [] }) => [
    ...(material ? [above + name] : []),
    ...surfaces(children, `${above + name}/`),
  ])
const entriesOf = (data: Record<string, NodeEntry>) =>
  Object.entries(data).map(([name, entry]) => ({ ...entry, name }))

test.each([
  ['sedan', 'beiyu'],
  ['suv', 'hechuan'],
  ['van', 'shancheng'],
] as const)('the %s of %s has all replaceable parts, each with a material', async (body, maker) => {
  const nodes = carNodes(body, true, maker)
  const { data } = await carSurfaces('#7a0d14')
  // This works in one direction: each mesh path needs a material, while materials without a mesh
  // are allowed.
  expect(surfaces(entriesOf(data))).toEqual(expect.arrayContaining(meshes(nodes)))
  // Loaders rename a second mesh with the same name, which then gets no material.
  const names = meshes(nodes).map((path) => path.split('/').at(-1))
  expect(new Set(names).size).toBe(names.length)
  for (const name of ['carBody', 'glass', 'licence', 'wheelHub', 'wheelBrake', 'Mirror_master', 'Interior'])
    expect(nodes.map((node) => node.name)).toContain(name)

  const paint = nodes.find(({ name }) => name === 'carBody')!.part!
  const reach = (axis: 0 | 1 | 2) => {
    const values = paint.points.map((point) => point[axis])
    return [Math.min(...values), Math.max(...values)] as const
  }
  expect(reach(1)[0]).toBeGreaterThan(GROUND)
  // Both sides are equally wide, and all texture coordinates lie within the livery texture.
  expect(reach(0)[0]).toBeCloseTo(-reach(0)[1])
  // One comparison covers the range 0 to 1: 0.98 is 0.48 from the middle and passes, 1.02 is 0.52
  // away and fails.
  for (const place of paint.uvs.flat()) expect(Math.abs(place - 0.5)).toBeLessThanOrEqual(0.5)
})

test('wheels and brakes have a material for each mesh, and their origin is their center', async () => {
  const shape = shapeOf('sedan')
  const [wheels, brakes] = [wheelNodes(shape, 'web', true), brakeNodes(shape, 6, true)]
  expect(surfaces(entriesOf((await wheelSurfaces()).data))).toEqual(expect.arrayContaining(meshes(wheels)))
  expect(surfaces(entriesOf((await brakeSurfaces()).data))).toEqual(expect.arrayContaining(meshes(brakes)))
  const tyre = wheels[0]!.children!.find(({ name }) => name === 'tyre_01')!.part!
  // The largest y of the tyre equals its radius only if the origin is its center. Precision 0
  // accepts a difference below 0.5.
  expect(wheels[0]!.at![1] - Math.max(...tyre.points.map(([, y]) => y))).toBeCloseTo(GROUND, 0)
})

test.each(['sedan', 'suv', 'van'] as const)(
  'the tyres of the %s stay below the bonnet at the lowest suspension',
  (body) => {
    const nodes = carNodes(body, true)
    const paint = nodes.find(({ name }) => name === 'carBody')!.part!
    const [wheel] = nodes.find(({ name }) => name === 'wheelHub')!.children!
    const tyre = wheel!.children!.find(({ name }) => name === 'tyre_01')!.part!
    const [left, up, ahead] = wheel!.at!
    const top = Math.max(...tyre.points.map(([, y]) => y))
    const free = tyre.points
      .filter(([, y]) => y > top - 1)
      .map(([x, y, z]) => {
        // Only x and z count here, after the tyre point is moved to the wheel's place on the car.
        const isAbove = ([a, , b]: Point) => Math.hypot(a - x - left, b - z - ahead) < 1.5
        // Without paint nearby, `Math.max()` of nothing is -Infinity, and the filter below drops
        // that tyre point.
        return Math.max(...paint.points.filter(isAbove).map(([, top]) => top)) - y - up
      })
      .filter(Number.isFinite)
    // With an empty list the minimum below would be Infinity and the test would pass without
    // measuring anything.
    expect(free.length).toBeGreaterThan(10)
    // Half the span between the two fields: limits of 8 and -12 would give 10.
    const lowered = (EXTERIOR_FIELDS.suspension_upper - EXTERIOR_FIELDS.suspension_lower) / 2
    expect(Math.min(...free)).toBeGreaterThan(lowered + 1)
  },
)

test.each(['studio', 'evening'])('the scene "%s" shows no line between ground and sky', (name) => {
  const scene = SCENES[name]!
  // Looks from the origin towards a place at ground height, `far` away in the direction `turn`.
  const colorAt = (turn: number, far: number) =>
    scene.backgroundAt([0, 0, 0], normalize([far * Math.cos(turn), GROUND, far * Math.sin(turn)]))
  // The picture of the ground ends at a radius of 2300, where the sky's picture begins.
  for (let turn = 0; turn < 6.3; turn += 0.1)
    colorAt(turn, 2299).forEach((value, c) => expect(value).toBeCloseTo(colorAt(turn, 2301)[c]!, 1))
})
