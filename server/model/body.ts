import { crossing, mix } from './blend'
import { addLining, addSeats } from './cabin'
import { cutOut } from './cutOut'
import { addBadge, addFittings, addHandle, addMirror } from './fittings'
import { addLamps, addRecesses } from './lamps'
import { flatSheet, Part } from './part'
import { completed, into, type Parts } from './parts'
import type { Shape } from './shape'
import { addWells } from './wells'

/** Everything of a car but its wheels, in its own frame: metres, ahead -z. */
export function bodyParts(shape: Shape, isSmall = false): Parts {
  const half: Parts = new Map()
  const whole: Parts = new Map()
  const part = into(half)
  const middlePart = into(whole)
  const { surface } = shape
  const cut = cutOut(shape, isSmall, part)
  const { lines, zones, emit } = cut
  emit(zones.get('paint'), 'paint', 'carBody')
  for (const place of cut.lines.handles) addHandle(part('carBody'), shape, cut, place)
  emit(zones.get('glass'), 'glass', 'glass')
  for (const name of ['gap', 'gloss', 'matt', 'bright']) emit(zones.get(name), name, `trim/${name}`)

  addWells(shape, cut, part)
  addRecesses(shape, cut, part)
  addLamps(shape, cut, part)
  addFittings(shape, cut, part)
  addMirror(part)
  addSeats(shape, part, middlePart)
  addLining(part('cabin/lining'), shape, lines)

  const all = completed(half)
  // What stands in the middle, or on one side only.
  const plateAt = (end: -1 | 1, y: number, off: number) =>
    middlePart('licence').net(
      1,
      8,
      (up, i) => {
        const x = mix(-0.22, 0.22, i / 8) * end
        const z = crossing((at) => surface(x * 0.6, y, at), 0, 3 * end)
        return [
          [x, y + (up ? -0.07 : 0.07), z + end * off],
          [0, 0, end],
        ]
      },
      flatSheet,
    )
  plateAt(-1, 0.405, 0.012)
  plateAt(1, 0.5625, 0.006)
  addBadge(middlePart('lamps/chrome'), middlePart('trim/gloss'), shape, -1, shape.face.nose.badge)
  addBadge(middlePart('lamps/chrome'), middlePart('trim/gloss'), shape, 1, 0.735)
  for (const [name, one] of whole) all.set(name, (all.get(name) ?? new Part()).join(one))
  return all
}
