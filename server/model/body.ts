/*
 * Assembles the named mesh parts of a car body. The cut from `splitBody` comes first, because the
 * regions, wells, lamps and fittings are built from it. Most builders fill `half`, which describes
 * one side and is then completed by its mirror image. Parts in `whole` are appended only after
 * that, so they stay single.
 */
import { findRoot, mix } from './math'
import { addLining, addSeats } from './cabin'
import { splitBody } from './splitBody'
import { addBadge, addFittings, addHandle, addMirror } from './fittings'
import { addLamps, addRecesses } from './lamps'
import { planarUv, MeshBuilder } from './meshBuilder'
import { withMirroredHalf, partGetter, type Parts } from './parts'
import type { Shape } from './shape'
import { addWells } from './wells'

/** Builds a car without its wheels. Units are metres, and the car faces -z. */
export function bodyParts(shape: Shape, isSmall = false): Parts {
  const half: Parts = new Map()
  const whole: Parts = new Map()
  const part = partGetter(half)
  const middlePart = partGetter(whole)
  const { surface } = shape
  const cut = splitBody(shape, isSmall, part)
  const { lines, regions, addRegion } = cut
  addRegion(regions.get('paint'), 'paint', 'carBody')
  for (const place of cut.lines.handles) addHandle(part('carBody'), shape, cut, place)
  addRegion(regions.get('glass'), 'glass', 'glass')
  for (const name of ['gap', 'gloss', 'matt', 'bright']) addRegion(regions.get(name), name, `trim/${name}`)

  addWells(shape, cut, part)
  addRecesses(shape, cut, part)
  addLamps(shape, cut, part)
  addFittings(shape, cut, part)
  addMirror(part)
  addSeats(shape, part, middlePart)
  addLining(part('cabin/lining'), shape, lines)

  const all = withMirroredHalf(half)
  // Parts in the middle or on one side only, which must not be mirrored.
  const plateAt = (end: -1 | 1, y: number, off: number) =>
    middlePart('licence').grid(
      1,
      8,
      (up, i) => {
        // Multiplying by `end` reverses the columns at the front, so the turn order of the
        // triangles follows the normal there too.
        const x = mix(-0.22, 0.22, i / 8) * end
        // The body is sampled at 0.6 of the real x, so the plate bends less than the surface
        // behind it.
        const z = findRoot((at) => surface(x * 0.6, y, at), 0, 3 * end)
        return [
          [x, y + (up ? -0.07 : 0.07), z + end * off],
          [0, 0, end],
        ]
      },
      planarUv,
    )
  plateAt(-1, 0.405, 0.012)
  plateAt(1, 0.5625, 0.006)
  addBadge(middlePart('lamps/chrome'), middlePart('trim/gloss'), shape, -1, shape.makerDesign.nose.badge)
  addBadge(middlePart('lamps/chrome'), middlePart('trim/gloss'), shape, 1, 0.735)
  // A name such as `trim/gloss` can exist in both maps, so its middle pieces join the mirrored
  // ones instead of replacing them.
  for (const [name, one] of whole) all.set(name, (all.get(name) ?? new MeshBuilder()).append(one))
  return all
}
