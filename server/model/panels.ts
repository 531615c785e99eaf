/*
 * Cuts the painted surface of a car into panels that are separate meshes below `carBody_diy`. The
 * right half is built first: paint triangles are sorted by their position, then handles and the
 * mirror cover are added. Mirroring comes last, so that it covers everything collected in the
 * half.
 */
import type { Point } from './math'
import { splitBody } from './splitBody'
import { addHandle, addMirror } from './fittings'
import { withMirroredHalf, partGetter, type Parts } from './parts'
import type { Shape } from './shape'
import type { Triangle } from './surfaceMesh'

/** The panels that color-mix can paint separately. */
export const PANELS = {
  bonnet: '引擎盖',
  roof: '车顶',
  front_wings: '前翼子板',
  front_doors: '前车门',
  back_doors: '后车门',
  back_wings: '后翼子板',
  boot: '尾门',
  front_bumper: '前保险杠',
  back_bumper: '后保险杠',
  mirror_covers: '后视镜',
}
export function panelParts(shape: Shape, isSmall = false): Parts {
  const half: Parts = new Map()
  const cut = splitBody(shape, isSmall, partGetter(half))
  const { lines, mesh, regions, addRegion } = cut
  // The first match wins, so the order matters. At z = -1.2 the z ranges of both bonnet and roof
  // apply, and the bonnet line decides first.
  const panelAt = (p: Point): keyof typeof PANELS => {
    const [, y, z] = p
    if (z < -1 && lines.bonnet(p) < 0) return 'bonnet'
    if (y > shape.deck(z) + shape.design.sill && z > -1.6 && z < 2.2) return 'roof'
    if (lines.frontBumper(p) < 0 && y < 0.72) return 'front_bumper'
    if (z > 1.9 && lines.boot(p) < 0) return 'boot'
    if (lines.rearBumper(p) > 0 && y < 0.86) return 'back_bumper'
    if (lines.doors(p) < 0) return lines.betweenDoors(p) < 0 ? 'front_doors' : 'back_doors'
    return z < 0 ? 'front_wings' : 'back_wings'
  }
  const panels = new Map<string, Triangle[]>()
  for (const triangle of regions.get('paint') ?? []) {
    // A triangle goes as a whole to the panel that holds its centroid.
    const name = panelAt(mesh.centroid(triangle))
    panels.set(name, panels.get(name) ?? [])
    panels.get(name)!.push(triangle)
  }
  for (const [name, triangles] of panels) addRegion(triangles, 'paint', `carBody_diy/${name}`)
  const doors = ['front_doors', 'back_doors']
  lines.handles.forEach((place, i) =>
    addHandle(partGetter(half)(`carBody_diy/${doors[i]!}`), shape, cut, place),
  )
  // Mirror meshes other than the colored cover are written to a throwaway map.
  addMirror((name) =>
    partGetter(name.endsWith('carBody_color') ? half : new Map())('carBody_diy/mirror_covers'),
  )
  return withMirroredHalf(half)
}
