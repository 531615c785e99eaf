/*
 * Checks how loosely typed values in a material file end up on a mesh, by running single entries
 * through `applyMaterials` and comparing the resulting material or visibility.
 */
import { BoxGeometry, Group, Mesh, MeshPhysicalMaterial } from 'three'
import { expect, test } from 'vitest'
import { MaterialFile } from './materialFile'
import type { NodeEntry } from './types'

/** Applies an entry of a material file to a mesh. */
async function apply(entry: NodeEntry) {
  // The name must equal the key in `data`, because nodes are looked up by name among the root's
  // children.
  const glass = Object.assign(new Mesh(new BoxGeometry(), new MeshPhysicalMaterial()), { name: 'glass' })
  const file = new MaterialFile({ data: { glass: entry } }, new AbortController().signal, null)
  await file.applyMaterials(new Group().add(glass))
  return glass
}

// Values that don't fit, such as 'matt', an empty string or null, leave the three.js default. The
// number 255 becomes "#0000ff", so only blue is 1.
test.each([
  [
    { roughness: '0.2', side: '2' },
    { roughness: 0.2, side: 2 },
  ],
  [
    { roughness: 'matt', opacity: '', ior: null, sheenColor: null },
    { roughness: 1, opacity: 1, ior: 1.5, sheenColor: { r: 0 } },
  ],
  [
    { transparent: 1, depthWrite: 0 },
    { transparent: true, depthWrite: false },
  ],
  [
    { transparent: 'true', depthWrite: 'false', fog: '0' },
    { transparent: true, depthWrite: false, fog: false },
  ],
  [
    { color: 255, emissive: 'ff8800' },
    { color: { r: 0, g: 0, b: 1 }, emissive: { r: 1, b: 0 } },
  ],
])('the material entry %j is applied as %j', async (material, expected) => {
  expect((await apply({ material })).material).toMatchObject(expected)
})

// A missing `visible` counts as true, while the text 'false' hides the mesh although it is truthy
// in JavaScript.
test.each([
  [undefined, true],
  [1, true],
  [0, false],
  ['false', false],
])('a mesh with the visibility %j in its material file is visible: %j', async (visible, expected) => {
  expect((await apply({ material: {}, visible })).visible).toBe(expected)
})
