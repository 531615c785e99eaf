/*
 * Maps paths of the interior viewer to functions that draw tiles, faces, transparent layers and
 * panoramas. Helpers such as sceneOf, interiorOf and readLayerName first turn the ids or names in
 * a path into a car, a look and a view, and give undefined if something is unknown or
 * contradictory. The renderer is used only in the function that is returned afterwards. For a
 * layer, the look sets the materials, while a separate list of sub-parts decides what the layer
 * shows.
 */
import type { Face } from '../../src/engine/panorama/faces'
import { interiorId, VIEWS, viewsOf } from '../shop/attributes'
import { type Car, carOf } from '../shop/cars'
import {
  colorOf,
  type PartMaterial,
  materialOf,
  PARTS,
  type SubPartKey,
  subPartKey,
  SUB_PARTS,
} from '../shop/parts'
import { findHue, findScheme, planTree } from '../shop/plans'
import { renderPanorama } from '../car/panorama'
import { emptyPicture } from '../car/renderJobs'
import type { Size } from '../car/carRenderer'
import { defineDrawings, type Draw } from '../drawing'

const SEATS = SUB_PARTS.filter((subPart) => subPart.part.named === 'zd').map((subPart) => subPart.key)
const MATS = SUB_PARTS.filter((subPart) => subPart.part.named === 'jd').map((subPart) => subPart.key)
const TOPS: SubPartKey[] = ['jd_mc', 'jd_bb']

const faceOf = (text: string | undefined) => Number(text) as Face

/**
 * Finds the car and look of a scheme. Without a product, the scheme's id alone is enough. With
 * one, the product and the plan must both belong to the scheme, so a path that mixes ids of
 * different cars gives no picture.
 */
function sceneOf(product: string | undefined, plan: string | undefined, scheme: string | undefined) {
  const found = findScheme(scheme ?? '')
  const car = found && carOf(found.car.id)
  if (!found || !car) return undefined
  if (product !== undefined && (Number(product) !== found.car.id || Number(plan) !== found.plan))
    return undefined
  return { car, look: found.look, hasTiles: found.hasTiles }
}
/**
 * A missing view becomes NaN, which is never less than the length, so it is rejected too.
 */
const hasView = (car: Car, view: string | undefined) => Number(view) < viewsOf(car.record.id).length

type Scene = NonNullable<ReturnType<typeof sceneOf>>

/** Draws a tile or a blurred face of a scheme. Returns undefined if the scheme hasn't been cut into tiles yet. */
function tile({ car, look, hasTiles }: Scene, view: string, file: string): Draw | undefined {
  if (!hasTiles) return undefined
  const blurred = file.match(/^vague_([0-5])\.jpg$/)
  if (blurred) return (renderer) => renderer.renderBlurredFace(car, look, Number(view), faceOf(blurred[1]))
  // The patterns of the list accept any digits and underscores here, so this is where the ranges
  // are checked: cube_2_0_7.jpg is face 2 with tile indexes 0 and 7, while cube_6_0_0.jpg gives
  // undefined.
  const tileMatch = file.match(/^cube_([0-5])_([0-7])_([0-7])\.jpg$/)
  if (!tileMatch) return undefined
  return (renderer) =>
    renderer.renderTile(
      car,
      look,
      Number(view),
      faceOf(tileMatch[1]),
      Number(tileMatch[2]),
      Number(tileMatch[3]),
    )
}

/** The viewpoint whose original interior has this id. */
function interiorOf(product: string | undefined, interior: string | undefined) {
  const car = carOf(product ?? '')
  const view = car
    ? viewsOf(car.record.id).findIndex((_, i) => interiorId(car.record.id, i) === Number(interior))
    : -1
  // View 0 is valid, so the index must be compared with 0 and not tested for truth.
  return car && view >= 0 ? { car, view } : undefined
}

/**
 * The keys must cover each folder name that the pattern of the layer row accepts, because the
 * lookup there expects an entry.
 */
const SIZES: Record<string, Size> = {
  pngImgs: 'screen',
  pngImgs_2k: 'screen',
  pngImgs_6k: '6k',
  pngImgs_8k: '8k',
}

/**
 * Parses the name of a layer folder: part, car and plan, then view, sub-part, pattern, material, texture and color.
 * Properties that a part doesn't have are left out.
 */
function readLayerName(product: string, name: string) {
  const car = carOf(product)
  if (!car) return undefined
  // Only the part is split off. The rest is joined again, because the names of car and plan may
  // contain hyphens and can be recognized only as a whole prefix.
  const [part, ...rest] = name.split('-')
  const { brand_named, car_named, year_named, named } = car.record
  const plans = planTree(car.record.id).flatMap((group) => group.child.flatMap((series) => series.plans))
  const text = rest.join('-')
  for (const plan of plans)
    // Paths of business vans have the name of the plan in place of the series.
    for (const series of [car_named, plan.named]) {
      const start = `${[brand_named, series, year_named, named, plan.named].join('-')}-`
      if (!text.startsWith(start)) continue
      // The first plan whose prefix fits decides. If the remainder is invalid, no other plan is
      // tried.
      const [viewName, child, ...levels] = text.slice(start.length).split('-')
      const view = viewsOf(car.record.id).findIndex((v) => VIEWS[v].named === viewName)
      const subPart = PARTS.find((p) => p.named === part)?.children.find((c) => c.named === child)
      // The levels are read from the end, because the pattern before them is optional: p-m-c gives
      // color c, material m and pattern p, while m-c leaves the pattern undefined. Anything still
      // left over makes the name invalid.
      const color = levels.pop() ?? ''
      const material = levels.pop() ?? ''
      const pattern = levels.pop()
      if (view < 0 || !subPart || levels.length || !colorOf(color) || !materialOf(material)) return undefined
      // A material can exist and still not be offered for this sub-part.
      if (!subPart.materials.includes(material)) return undefined
      if (pattern !== undefined && !subPart.patterns?.some((p) => p.named === pattern)) return undefined
      const cover: PartMaterial = { material, color, ...(pattern !== undefined && { pattern }) }
      return { car, view, key: subPartKey(part!, subPart.named), cover }
    }
  return undefined
}

const PANORAMA = 4096
/**
 * Slices are squares of 4096 / 16 = 256 pixels. Eight rows make a height of 2048, half the width,
 * as a full panorama needs.
 */
const SLICES = { columns: 16, rows: 8 }

/** The 360-degree view of a car: tiles, faces, layers and panorama pictures. */
export default defineDrawings([
  {
    // Panorama pictures of a scheme: everything, only its covered parts, or only those that lie on top.
    pattern: /^uploads\/images\/product\/(\d+)\/(\d+)\/(\d+)\/(view|vr|vr_seat)_(\d)\.(jpg|png)$/,
    draw([, product, plan, scheme, kind, view, format]) {
      const scene = sceneOf(product, plan, scheme)
      // The complete picture exists only as JPEG and the partial ones only as PNG, which can be
      // transparent.
      if (!scene || !hasView(scene.car, view) || (kind === 'view') !== (format === 'jpg')) return undefined
      const { car, look } = scene
      const coveredSubParts = Object.keys(look) as SubPartKey[]
      const subParts =
        kind === 'view'
          ? undefined
          : kind === 'vr'
            ? coveredSubParts
            : coveredSubParts.filter((key) => TOPS.includes(key))
      // Four faces go once around the horizon, hence four times the width of a face.
      return (renderer) =>
        renderPanorama(renderer, car, look, Number(view), { width: renderer.facePx('screen') * 4, subParts })
    },
  },
  {
    pattern: /^uploads\/images\/slice\/(\d+)_(\d)\/(vague|vr_(\d+))\.jpg$/,
    draw([, scheme, view, kind, number]) {
      const scene = sceneOf(undefined, undefined, scheme)
      // Slices are numbered from 1, row by row: vr_18 is place 17, thus column 1 and row 1, at x =
      // 256 and y = 256. For vague, the number is missing and place is NaN. Both range checks are
      // then false, so the path is accepted.
      const place = Number(number) - 1
      if (!scene || !hasView(scene.car, view) || place < 0 || place >= SLICES.columns * SLICES.rows)
        return undefined
      const side = PANORAMA / SLICES.columns
      const area = {
        x: (place % SLICES.columns) * side,
        y: Math.floor(place / SLICES.columns) * side,
        width: side,
        height: side,
      }
      // The blurred variant is the whole panorama at a quarter of the width, 1024 pixels, without
      // an area.
      const part = kind === 'vague' ? { width: PANORAMA / 4 } : { width: PANORAMA, area }
      return (renderer) => renderPanorama(renderer, scene.car, scene.look, Number(view), part)
    },
  },
  {
    pattern: /^uploads\/images\/busyPlanColor\/(\d+)\/(\d)\/((?:vague|cube)_[\d_]+\.jpg)$/,
    // This path has no product or plan, so there is nothing to compare the scheme with.
    draw([, scheme, view, file]) {
      const scene = sceneOf(undefined, undefined, scheme)
      return scene && hasView(scene.car, view) ? tile(scene, view!, file!) : undefined
    },
  },
  {
    // Lies over all views of a van. It is transparent, because the sample pictures have nothing to hide.
    pattern: /^uploads\/images\/product\/(\d+)\/mask\/0\/cube[0-5]\.png$/,
    draw: ([, product]) => (carOf(product!) ? () => emptyPicture() : undefined),
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/(\d+)\/(\d+)\/(\d)\/((?:vague|cube)_[\d_]+\.jpg)$/,
    draw([, product, plan, scheme, view, file]) {
      const scene = sceneOf(product, plan, scheme)
      return scene && hasView(scene.car, view) ? tile(scene, view!, file!) : undefined
    },
  },
  {
    // The floor-mat preview: folder 0 holds the mats, folder 1 their upper layer.
    pattern: /^uploads\/images\/product\/(\d+)\/(\d+)\/(\d+)\/([01])\/cube([0-5])\.png$/,
    draw([, product, plan, scheme, folder, face]) {
      const scene = sceneOf(product, plan, scheme)
      // Both folders use view 0 and the same look, so the two layers fit on each other.
      const subParts = folder === '0' ? MATS : TOPS
      return (
        scene &&
        ((renderer) => renderer.renderFaceLayer(scene.car, scene.look, subParts, 0, faceOf(face), 'screen'))
      )
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/interior\/(\d+)\/0\/cube_?([0-5])\.jpg$/,
    draw([, product, interior, face]) {
      const found = interiorOf(product, interior)
      // An empty look covers nothing, so the interior keeps its original colors.
      return found && ((renderer) => renderer.renderFace(found.car, {}, found.view, faceOf(face)))
    },
  },
  {
    // The seats above the mats in the floor-mat preview.
    pattern: /^uploads\/images\/product\/(\d+)\/interior\/(\d+)\/1\/cube([0-5])\.png$/,
    draw([, product, interior, face]) {
      const found = interiorOf(product, interior)
      return (
        found &&
        ((renderer) => renderer.renderFaceLayer(found.car, {}, SEATS, found.view, faceOf(face), 'screen'))
      )
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/(\d+)\/hue\/(\d+)\/0\/cube([0-5])\.(png|jpg)$/,
    draw([, product, plan, hue, face, format]) {
      const found = findHue(hue!)
      const car = found && carOf(found.car.id)
      // The hue's own car and plan must agree with the path, as in sceneOf.
      if (!car || car.record.id !== Number(product) || found.plan !== Number(plan)) return undefined
      // If a plan has only one zone, its picture includes the interior around it.
      const { isOnly, look, shows } = found
      // The format follows from the number of zones: a JPEG shows the full face, a PNG only the
      // zone as a layer. The other format gives undefined.
      if (isOnly !== (format === 'jpg')) return undefined
      return (renderer) =>
        isOnly
          ? renderer.renderFace(car, look, 0, faceOf(face))
          : renderer.renderZoneLayer(car, look, shows, faceOf(face))
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/vr\/(pngImgs(?:_[268]k)?)\/vr-([\w-]+)\/cube([0-5])\.png$/,
    draw([, product, rootFolder, name, face]) {
      const found = readLayerName(product!, name!)
      if (!found) return undefined
      const { car, key, cover, view } = found
      // The look and the list both hold just this sub-part, so layers of different sub-parts can
      // be stacked and exchanged one by one.
      return (renderer) =>
        renderer.renderFaceLayer(car, { [key]: cover }, [key], view, faceOf(face), SIZES[rootFolder!]!)
    },
  },
])
