import { expect, test } from 'vitest'
import type { NodeEntry } from '../../src/engine/model/materialFile'
import { brakeNodes, carNodes, wheelNodes } from './car'
import type { ModelNode } from './glb'
import { GROUND } from './measures'
import { shapeOf } from './shape'
import { brakeSurfaces, carSurfaces, wheelSurfaces } from './surfaces'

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
] as const)('the %s of %s has all parts that can be changed, each with a surface', async (body, maker) => {
  const nodes = carNodes(body, true, maker)
  const { data } = await carSurfaces('#7a0d14')
  expect(surfaces(entriesOf(data))).toEqual(expect.arrayContaining(meshes(nodes)))
  // Readers give a second mesh of one name another name, and it would stay without its surface.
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
  // As wide on the left as on the right, and nothing off the sheet on which liveries lie.
  expect(reach(0)[0]).toBeCloseTo(-reach(0)[1])
  for (const place of paint.sheet.flat()) expect(Math.abs(place - 0.5)).toBeLessThanOrEqual(0.5)
})

test('wheels and brakes wear what their files tell, and stand around their own middle', async () => {
  const shape = shapeOf('sedan')
  const [wheels, brakes] = [wheelNodes(shape, 'web', true), brakeNodes(shape, 6, true)]
  expect(surfaces(entriesOf((await wheelSurfaces()).data))).toEqual(expect.arrayContaining(meshes(wheels)))
  expect(surfaces(entriesOf((await brakeSurfaces()).data))).toEqual(expect.arrayContaining(meshes(brakes)))
  const tyre = wheels[0]!.children!.find(({ name }) => name === 'tyre_01')!.part!
  expect(wheels[0]!.at![1] - Math.max(...tyre.points.map(([, y]) => y))).toBeCloseTo(GROUND, 0)
})
