import { StudioEnvironment } from './studioEnvironment'
import { type CabinLayout, layoutOf, withSeatsApart } from './cabinLayouts'
import { centerConsole, dashboard, steeringWheel } from './cockpit'
import { doors } from './doors'
import { DistanceField, type Solid } from './distanceField'
import { boot, floor, floorPan, mats, tail } from './floor'
import type { SceneKey } from './pool'
import { bench, seats } from './seats'
import { fittings, Shell } from './shell'

/**
 * What a picture shows: the cabin with all or some of its seats, or parts of the car in the photo studio. `seats` shows
 * all rows, `rear` all but the front row, `last` only the last row.
 */
export type Scenery = CabinScenery | 'seats' | 'rear' | 'last' | 'boot' | FloorScenery | OpenScenery

/** Tells which rows of seats a cabin scene contains. */
const HAS_ROW = {
  cabin: () => true,
  rearCabin: (row: number) => row > 0,
  openCabin: (row: number) => row !== 1,
  emptyCabin: () => false,
}
type CabinScenery = keyof typeof HAS_ROW

/** The floor pan with its mats and the bench at its end. `seatedFloor` also has the single seats. */
type FloorScenery = 'mats' | 'seatedFloor'

/** The cabin without its roof and near doors. `openRear` has no front row, `openSeats` has all seats. */
type OpenScenery = 'openRear' | 'openSeats'

/** Height of the studio's ground in pictures of the floor pan, in metres. */
const STUDIO_GROUND = -0.13

/** Keeps only the half of a solid beyond the middle of the car. */
const farSide = (solid: Solid): Solid => ({
  ...solid,
  distance: (x, y, z) => Math.max(solid.distance(x, y, z), -x),
})

const seatRows = ({ rows, width, ...layout }: CabinLayout) =>
  rows.map((row, i) =>
    row.kind === 'seats' ? seats(row, i > 0, layout) : bench(row, width - 0.11, layout.seams),
  )

/** The floor pan in the photo studio, with some solids on it. */
function floorPanScene(layout: CabinLayout, solids: Solid[]): DistanceField {
  const { width, cowl, rows } = layout
  const last = rows.at(-1)!.z
  return new DistanceField(
    new StudioEnvironment([0, (cowl + last) / 2], STUDIO_GROUND),
    [...floorPan(layout), ...centerConsole(layout), ...solids],
    { min: [-width - 0.5, STUDIO_GROUND - 0.02, cowl - 0.4], max: [width + 0.5, 1.35, last + 0.85] },
  )
}
function floorScene(layout: CabinLayout, scenery: FloorScenery) {
  const rows = seatRows(layout).filter(
    (_, i) => scenery === 'seatedFloor' || layout.rows[i]!.kind === 'bench',
  )
  return floorPanScene(layout, [...mats(layout, 0), ...rows.flat()])
}
function openCabinScene(layout: CabinLayout, scenery: OpenScenery) {
  const rows = seatRows(layout)
  return floorPanScene(layout, [
    ...mats(layout),
    ...dashboard(layout),
    ...steeringWheel(layout),
    ...doors(layout).map(farSide),
    ...(scenery === 'openSeats' ? rows : rows.slice(1)).flat(),
  ])
}

/** Builds a scene as a distance field. */
export function buildScene({ body, maker, scenery }: SceneKey): DistanceField {
  const layout = layoutOf(body, maker)
  if (scenery === 'mats' || scenery === 'seatedFloor') return floorScene(withSeatsApart(layout), scenery)
  if (scenery === 'openRear' || scenery === 'openSeats') return openCabinScene(layout, scenery)
  const { width, roof, cowl, rear } = layout
  const rows = seatRows(layout)
  const last = layout.rows.at(-1)!.z
  if (scenery === 'seats' || scenery === 'rear' || scenery === 'last') {
    const shown = rows.slice({ seats: 0, rear: 1, last: -1 }[scenery])
    return new DistanceField(new StudioEnvironment([0, last / 2]), shown.flat(), {
      min: [-width - 0.45, -0.02, -1],
      max: [width + 0.45, 1.35, last + 0.85],
    })
  }
  if (scenery === 'boot')
    return new DistanceField(
      new StudioEnvironment([0, rear - 0.6], 0, 1),
      [...rows.at(-1)!, ...boot(layout), tail(layout)],
      {
        min: [-width - 0.45, -0.02, last - 0.7],
        max: [width + 0.45, 1.45, rear + 0.5],
      },
    )
  return new DistanceField(
    new Shell(layout),
    [
      ...rows.filter((_, i) => HAS_ROW[scenery](i)).flat(),
      ...dashboard(layout),
      ...steeringWheel(layout),
      ...centerConsole(layout),
      ...doors(layout),
      ...floor(layout),
      ...fittings(layout),
    ],
    { min: [-width - 0.12, -0.12, cowl - 0.2], max: [width + 0.12, roof + 0.15, rear + 0.2] },
  )
}
