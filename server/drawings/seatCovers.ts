/*
 * Maps the paths of cover pictures, for seats and steering wheels, to functions that draw them.
 * Paths are resolved to a shape, plan or scheme first, and undefined means that there is no such
 * picture. From there, `layer` draws covers alone for stacking on the car's picture, and `photo`
 * draws car and covers together for tiles. Both translate parts into sub-parts of a view through
 * `viewLook` and get their camera job from `jobOf`, so layers and car pictures of the same view
 * match.
 */
import { coverFrame, detailJob, seatsJob, tileJob, wheelJob } from '../car/photoJobs'
import type { CarRenderer } from '../car/carRenderer'
import { NEUTRAL_INTERIOR, defineDrawings, type Draw, lookOf } from '../drawing'
import { COLOR_SETS } from '../shop/cars'
import {
  COVER_PARTS,
  type CoverScheme,
  coverCategories,
  coverSchemes,
  type CoverShape,
  type CoverView,
  findCoverScheme,
  shapeOf,
  SHAPES,
  viewsOfKind,
} from '../shop/covers'
import { colorOf, type PartMaterial, materialOf, type SubPartKey } from '../shop/parts'

/**
 * Sub-parts in each view, by the first half of their keys: the front row, the rows behind it, or the steering wheel.
 */
const ROWS: Record<CoverView, string[]> = { qp: ['zdq'], hp: ['zde', 'zds'], zj: ['bt'] }
/**
 * For example, `hp` with the part `zk` gives `zde_zk` and `zds_zk`, while `qp` gives only
 * `zdq_zk`.
 */
const subPartsOf = (view: CoverView, parts: string[]) =>
  ROWS[view].flatMap((row) => parts.map((part): SubPartKey => `${row}_${part}`))
const viewLook = (view: CoverView, covers: Record<string, PartMaterial>) =>
  lookOf(covers, (part) => subPartsOf(view, [part]))

/**
 * A wheel has one job whatever the view. For seats, `hp` selects the rear and any other view the
 * front seats.
 */
const jobOf = (renderer: CarRenderer, { kind, body }: CoverShape, view: CoverView) =>
  kind === 'bt' ? wheelJob(renderer, body) : seatsJob(renderer, body, view === 'hp' ? 'rear' : 'seats')

/**
 * Shows exactly the parts in `covers`, so it serves whole schemes as well as single parts. Seats
 * also pass a frame, and their layers are centered on the car's picture when stacked.
 */
function layer(shape: CoverShape, view: CoverView, covers: Record<string, PartMaterial>): Draw {
  return (renderer) =>
    renderer.renderLayer(
      jobOf(renderer, shape, view),
      NEUTRAL_INTERIOR,
      viewLook(view, covers),
      subPartsOf(view, Object.keys(covers)),
      shape.kind === 'zd' ? coverFrame(renderer) : undefined,
    )
}

const isViewOf = ({ kind }: CoverShape, view: string | undefined): view is CoverView =>
  viewsOfKind[kind].some((known) => known === view)

/** Parses the name of a layer: shape and plan, then view, part, material and color. */
function readCoverName(shape: CoverShape, name: string) {
  // For example `zd-beiyus7-xingmu-qp-zk-mlnappa-jiuhong`. An eighth field makes the name invalid.
  const [kind, shapeName, planName, view, part, material, color, ...more] = name.split('-')
  const plan = coverCategories(shape)
    .flatMap(({ plans }) => plans)
    .find(({ named }) => named === planName)
  // The plan's first scheme determines which parts exist and which material each has. Only the
  // color can be chosen freely.
  const known = plan && coverSchemes(plan.id)[0]?.partMaterials[part ?? '']
  if (kind !== shape.kind || shapeName !== shape.named || !known || !isViewOf(shape, view) || more.length)
    return undefined
  if (known.material !== material || !materialOf(material) || !colorOf(color ?? '')) return undefined
  // Keeps the other properties of the plan's material and replaces just the color.
  return { view, covers: { [part!]: { ...known, color: color! } } }
}

/** Draws a whole look in one picture, for tiles. */
function photo(shape: CoverShape, interior: number, scheme?: CoverScheme, view = tileJob): Draw {
  // Callers must make sure that the interior exists, because the index isn't checked here.
  const originalColors = COLOR_SETS[shape.interiors[interior]!.colorSet]
  // The keys of the views start with different rows, so merging the looks below overwrites
  // nothing. The `view` in this callback is a cover view and hides the parameter of the same name,
  // which frames the photo.
  const looks = viewsOfKind[shape.kind].map((view) => (scheme ? viewLook(view, scheme.partMaterials) : {}))
  return (renderer) => {
    const job = view(renderer, jobOf(renderer, shape, shape.kind === 'bt' ? 'zj' : 'qp'))
    return renderer.render(job, { originalColors }, Object.assign({}, ...looks))
  }
}

/** Draws a part in a bright color on a plain seat or wheel. */
function sketch(shape: CoverShape, part: string): Draw {
  // Copies the first scheme of the shape's first plan to get a complete object, then replaces its
  // materials. The shared scheme stays unchanged, and the other parts keep their original look.
  return photo(shape, 0, {
    ...coverSchemes(coverCategories(shape)[0]!.plans[0]!.id)[0]!,
    partMaterials: { [part]: { material: 'chaoxian', color: 'luoricheng' } },
  })
}

export default defineDrawings([
  {
    pattern: /^uploads\/images\/product\/(\d+)\/interior\/(\d)\/(car\.jpg|seats\.png)$/,
    draw([, id, interior, file]) {
      const shape = shapeOf(id)
      const interiorRecord = shape?.interiors[Number(interior)]
      // Wheels have no separate seats, so `car.jpg` is their only picture here.
      if (!shape || !interiorRecord || (shape.kind === 'bt' && file !== 'car.jpg')) return undefined
      const car = { originalColors: COLOR_SETS[interiorRecord.colorSet] }
      // The seats' car picture uses the rear view, onto which `seats.png` puts the front row and
      // its shadow.
      if (file === 'car.jpg')
        return (renderer) =>
          renderer.render(jobOf(renderer, shape, shape.kind === 'bt' ? 'zj' : 'hp'), car, {})
      return (renderer) =>
        renderer.renderWithShadow(jobOf(renderer, shape, 'qp'), jobOf(renderer, shape, 'hp'), car, {}, [
          'zd_qz',
          'zd_qx',
          'frame',
          'stay',
        ])
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/(\d+)\/(\d+)\/(qp|hp|zj)\.png$/,
    draw([, id, plan, scheme, view]) {
      const found = findCoverScheme(scheme)
      const shape = found?.plan.shape
      // The ids of shape and plan in the path must agree with the scheme, and a planned scheme has
      // no layers.
      if (!shape || found.isPlanned || shape.id !== Number(id) || found.plan.id !== Number(plan))
        return undefined
      return isViewOf(shape, view) ? layer(shape, view, found.partMaterials) : undefined
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/((?:zd|bt)-[\w-]+)\.png$/,
    draw([, id, name]) {
      const shape = shapeOf(id)
      const found = shape && readCoverName(shape, name!)
      return found && layer(shape, found.view, found.covers)
    },
  },
  {
    pattern: /^uploads\/images\/cover\/still\/(\d{3})(?:_(\d))?\.jpg$/,
    draw([, id, interior]) {
      const shape = shapeOf(id)
      // `501.jpg` and `501_0.jpg` both show the first interior, but the explicit number selects
      // the detail view.
      const n = Number(interior ?? 0)
      return shape?.interiors[n] && photo(shape, n, undefined, interior ? detailJob : tileJob)
    },
  },
  {
    pattern: /^uploads\/images\/cover\/still\/(\d{5}|\d{7})\.jpg$/,
    draw([, id]) {
      // Five digits are a plan, shown by its first scheme as a tile. Seven digits are a single
      // scheme, shown in detail.
      const scheme = id!.length === 5 ? coverSchemes(id)[0] : findCoverScheme(id)
      return scheme && photo(scheme.plan.shape, 0, scheme, id!.length === 5 ? tileJob : detailJob)
    },
  },
  {
    pattern: /^appimg\/(zd|bt)_(\w+)\.png$/,
    draw([, kind, part]) {
      // The pattern admits only `zd` and `bt`, so the search succeeds as long as SHAPES has both
      // kinds.
      const shape = SHAPES.find((shape) => shape.kind === kind)!
      return COVER_PARTS[shape.kind].some(({ named }) => named === part) ? sketch(shape, part!) : undefined
    },
  },
])
