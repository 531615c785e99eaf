/*
 * Turns paths of aviation seat pictures into functions that draw them. A row of the list looks up
 * the car, scheme, seat row or angle that the path names and gives undefined if the lookup fails,
 * so rendering starts only when the returned function is called. The covers of a seat row become a
 * look through rowLook, whose keys contain the letter of the row. Layers are drawn over the
 * neutral interior, while opaque pictures take the colors of a car, an interior or the default
 * set.
 */
import sharp from 'sharp'
import type { Face } from '../../src/engine/panorama/faces'
import { aviationJob, cardJob, detailJob, tileJob } from '../car/photoJobs'
import type { CarRenderer } from '../car/carRenderer'
import type { SurfaceName } from '../car/surfaceIds'
import { NEUTRAL_INTERIOR, defineDrawings, type Draw, lookOf } from '../drawing'
import {
  AVIATION_SEATS,
  aviationCarOf,
  aviationInteriors,
  type AviationScheme,
  aviationSchemes,
  partMaterialIn,
  findAviationScheme,
  SEAT_ANGLES,
  SEAT_MATERIALS,
  SEAT_PARTS,
  SEAT_ROWS,
  type SeatRow,
} from '../shop/aviation'
import { COLOR_SETS } from '../shop/cars'
import { colorOf, type PartMaterial, type Look, materialOf, type SubPartKey } from '../shop/parts'

const subPartOf = ({ letter }: SeatRow, part: string): SubPartKey => `zd${letter}_${part}`
/**
 * Each part covers exactly one sub-part here. Looks of several rows can therefore be merged
 * without overwriting each other, as long as the letters of the rows differ.
 */
const rowLook = (row: SeatRow, covers: Record<string, PartMaterial>) =>
  lookOf(covers, (part) => [subPartOf(row, part)])
/**
 * An unknown or missing name gives undefined. Callers then reject the path or, for covers, read
 * the id in another way.
 */
const rowOf = (named: string | undefined) => SEAT_ROWS.find((row) => row.named === named)
const angleOf = (named: string | undefined) => SEAT_ANGLES.find((angle) => angle.named === named)

/** One face of the panorama, without seats. */
const emptyFace = (renderer: CarRenderer, face: string) => ({
  ...renderer.faceJob({ body: 'van', ...NEUTRAL_INTERIOR }, 0, Number(face) as Face),
  scenery: 'emptyCabin' as const,
})
/** A close-up of door and dashboard, which shows the colors of an interior side by side. */
const doorDetail = (renderer: CarRenderer) => ({
  ...emptyFace(renderer, '0'),
  camera: { right: 38, down: 22, angle: 42, aspect: 1 },
  width: renderer.scaled(240),
  height: renderer.scaled(240),
})

/**
 * Draws one row of seats as a layer for a face. The frame and stay surfaces have no cover in the
 * look, so they must be added to the list of sub-parts by hand. For row ep, the two jobs differ
 * only in their scenery, because both start from the same empty face.
 */
function seatFace({ partMaterials }: AviationScheme, row: SeatRow, face: string): Draw {
  const look = rowLook(row, partMaterials)
  // All rows share the surfaces of the seats' frames.
  const subParts = [...(Object.keys(look) as SurfaceName[]), 'frame', 'stay'] as SubPartKey[]
  return (renderer) => {
    const empty = emptyFace(renderer, face)
    return row.named === 'ep'
      ? renderer.renderWithShadow({ ...empty, scenery: 'rearCabin' }, empty, NEUTRAL_INTERIOR, look, subParts)
      : // The complete row, because it is fully visible when the row in front of it is hidden.
        renderer.renderLayer({ ...empty, scenery: 'last' }, NEUTRAL_INTERIOR, look, subParts)
  }
}

/**
 * Draws a row from angle zm, in the frame that the view function makes of that job. An argument of
 * undefined selects its default, so a car without known colors falls back to the mist set.
 */
const tile =
  (look: Look, originalColors = COLOR_SETS.mist, row: SeatRow = SEAT_ROWS[0], view = tileJob): Draw =>
  (renderer) =>
    renderer.render(view(renderer, aviationJob(renderer, row.named, 'zm')), { originalColors }, look)

/** Background for pictures of single rows. */
const background: Draw = async () => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1600" height="1000"><defs><radialGradient id="g" cy=".4" r=".8">
    <stop offset="0" stop-color="#3a3c40"/><stop offset="1" stop-color="#0f1012"/></radialGradient></defs>
    <rect width="1600" height="1000" fill="url(#g)"/></svg>`
  return { body: await sharp(Buffer.from(svg)).jpeg({ quality: 90 }).toBuffer(), type: 'image/jpeg' }
}

/** Aviation seats of business vans: in the panorama, and row by row on a plain background. */
export default defineDrawings([
  { pattern: /^appimg_test\/plane_bg_test\.jpg$/, draw: () => background },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/interior\/(\d+)\/0\/cube_([0-5])\.jpg$/,
    draw([, product, id, face]) {
      const car = aviationCarOf(product)
      // Ids are compared as numbers, because the path delivers text.
      const entry = car && aviationInteriors(car.record.id).find((interior) => interior.id === Number(id))
      return entry && ((renderer) => renderer.render(emptyFace(renderer, face!), entry, {}))
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/(\d+)\/(\d+)\/([01])\/cube([0-5])\.png$/,
    // The list in interior.ts has the same pattern for floor mats, so a path can match here
    // without naming an aviation scheme. The car is compared by reference: aviationCarOf must
    // return the very object that the plan holds, not a copy.
    draw([, product, plan, id, folder, face]) {
      const scheme = findAviationScheme(id)
      if (!scheme || scheme.plan.id !== Number(plan) || scheme.plan.car !== aviationCarOf(product))
        return undefined
      return seatFace(scheme, SEAT_ROWS[Number(folder) as 0 | 1], face!)
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/aviation\/(\w+)_(\w+)\.jpg$/,
    draw([, product, rowName, angleName]) {
      const car = aviationCarOf(product)
      const [row, angle] = [rowOf(rowName), angleOf(angleName)]
      if (!car || !row || !angle) return undefined
      return (renderer) => renderer.render(aviationJob(renderer, row.named, angle.named), car, {})
    },
  },
  {
    // The folder is the index of the angle.
    pattern: /^uploads\/images\/product\/(\d+)\/([0-2])\/hy-([\w-]+)\.png$/,
    draw([, product, folder, name]) {
      const car = aviationCarOf(product)
      if (!car) return undefined
      const { brand_named, car_named, year_named, named } = car.record
      // The names of the car are compared as one prefix and not split, so they may contain hyphens
      // themselves. What follows is split: a-ep-zm-b-c-d means plan a, row ep, angle zm, part b,
      // material c and color d. A seventh piece makes the path invalid.
      const start = `${[brand_named, car_named, year_named, named].join('-')}-`
      if (!name!.startsWith(start)) return undefined
      const [plan, ...levels] = name!.slice(start.length).split('-')
      const [rowName, angleName, part, material = '', color = '', ...more] = levels
      const [row, angle] = [rowOf(rowName), angleOf(angleName)]
      const version = AVIATION_SEATS.flatMap(({ versions }) => versions).find((entry) => entry.named === plan)
      const isKnown = SEAT_PARTS.some((entry) => entry.named === part) && SEAT_MATERIALS.includes(material)
      if (!version || !row || !angle || angle !== SEAT_ANGLES[Number(folder)] || !isKnown || more.length)
        return undefined
      if (!materialOf(material) || !colorOf(color)) return undefined
      // Look and list contain this one part, without the frames that seatFace adds.
      const look = rowLook(row, { [part!]: partMaterialIn(version, part!, { material, color }) })
      return (renderer) =>
        renderer.renderLayer(aviationJob(renderer, row.named, angle.named), NEUTRAL_INTERIOR, look, [
          subPartOf(row, part!),
        ])
    },
  },
  {
    pattern: /^uploads\/images\/cover\/aviation\/(\d+)(?:_(\w+))?\.jpg$/,
    // The id has several meanings, tried in this order: a car if a row name follows, an interior,
    // a scheme, and last a plan. An interior's id starts with that of its car, so 11101 leads to
    // car 111.
    draw([, id, rowName]) {
      const row = rowOf(rowName)
      if (row) return tile({}, aviationCarOf(id)?.originalColors, row)
      const interior = aviationInteriors(Math.floor(Number(id) / 100)).find(
        (entry) => entry.id === Number(id),
      )
      if (interior && aviationCarOf(Math.floor(interior.id / 100)))
        return (renderer) => renderer.render(doorDetail(renderer), interior, {})
      // A plan is represented by its first scheme. If there is none either, the look and the
      // result stay undefined.
      const scheme = findAviationScheme(id)
      const shown = scheme ?? aviationSchemes(id)[0]
      const view = scheme ? detailJob : rowName === 'card' ? cardJob : tileJob
      const look = shown && SEAT_ROWS.map((entry) => rowLook(entry, shown.partMaterials))
      return look && tile(Object.assign({}, ...look) as Look, undefined, undefined, view)
    },
  },
])
