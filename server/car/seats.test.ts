import { expect, test } from 'vitest'
import { layoutOf } from './cabinLayouts'
import { seats } from './seats'

test('the parts of a seat with armrests are all connected', () => {
  const van = layoutOf('van')
  const row = van.rows[1]!
  const parts = seats(row, true, van)
  /** For each point, the parts that overlap there. */
  const overlaps: number[][] = []
  for (let x = 0; x < van.width; x += 0.01)
    for (let y = 0; y < van.roof; y += 0.01)
      for (let z = row.z - 0.6; z < row.z + 0.6; z += 0.01) {
        const there = parts.flatMap((part, i) => (part.distance(x, y, z) < 0 ? i : []))
        if (there.length > 1) overlaps.push(there)
      }
  const connected = new Set([0])
  // Each pass connects at least one more part if possible.
  for (const _ of parts)
    for (const there of overlaps)
      if (there.some((i) => connected.has(i))) there.forEach((i) => connected.add(i))
  expect(connected.size).toBe(parts.length)
})
