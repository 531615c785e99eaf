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
import { colourOf, type PartMaterial, materialOf, type SubPartKey } from '../shop/parts'

/** Prefixes of the surfaces in each view: the front row, the rows behind it, or the steering wheel. */
const ROWS: Record<CoverView, string[]> = { qp: ['zdq'], hp: ['zde', 'zds'], zj: ['bt'] }
const piecesOf = (view: CoverView, parts: string[]) =>
  ROWS[view].flatMap((row) => parts.map((part): SubPartKey => `${row}_${part}`))
const viewLook = (view: CoverView, covers: Record<string, PartMaterial>) =>
  lookOf(covers, (part) => piecesOf(view, [part]))

const jobOf = (renderer: CarRenderer, { kind, body }: CoverShape, view: CoverView) =>
  kind === 'bt' ? wheelJob(renderer, body) : seatsJob(renderer, body, view === 'hp' ? 'rear' : 'seats')

function layer(of: CoverShape, view: CoverView, covers: Record<string, PartMaterial>): Draw {
  return (renderer) =>
    renderer.renderLayer(
      jobOf(renderer, of, view),
      NEUTRAL_INTERIOR,
      viewLook(view, covers),
      piecesOf(view, Object.keys(covers)),
      of.kind === 'zd' ? coverFrame(renderer) : undefined,
    )
}

const isViewOf = ({ kind }: CoverShape, view: string | undefined): view is CoverView =>
  viewsOfKind[kind].some((own) => own === view)

/** Parses the name of a layer: shape and plan, then view, part, material and colour. */
function readCoverName(of: CoverShape, name: string) {
  const [kind, shape, planName, view, part, material, colour, ...more] = name.split('-')
  const plan = coverCategories(of)
    .flatMap(({ plans }) => plans)
    .find(({ named }) => named === planName)
  const known = plan && coverSchemes(plan.id)[0]?.partMaterials[part ?? '']
  if (kind !== of.kind || shape !== of.named || !known || !isViewOf(of, view) || more.length) return undefined
  if (known.material !== material || !materialOf(material) || !colourOf(colour ?? '')) return undefined
  return { view, covers: { [part!]: { ...known, colour: colour! } } }
}

/** A whole look in one picture, for tiles. */
function photo(of: CoverShape, interior: number, scheme?: CoverScheme, view = tileJob): Draw {
  const originalColors = COLOR_SETS[of.interiors[interior]!.colorSet]
  const looks = viewsOfKind[of.kind].map((view) => (scheme ? viewLook(view, scheme.partMaterials) : {}))
  return (renderer) => {
    const job = view(renderer, jobOf(renderer, of, of.kind === 'bt' ? 'zj' : 'qp'))
    return renderer.render(job, { originalColors }, Object.assign({}, ...looks))
  }
}

/** The part in a bright colour on a plain seat or wheel. */
function sketch(of: CoverShape, part: string): Draw {
  return photo(of, 0, {
    ...coverSchemes(coverCategories(of)[0]!.plans[0]!.id)[0]!,
    partMaterials: { [part]: { material: 'chaoxian', colour: 'luoricheng' } },
  })
}

export default defineDrawings([
  {
    pattern: /^uploads\/images\/product\/(\d+)\/interior\/(\d)\/(car\.jpg|seats\.png)$/,
    draw([, id, interior, file]) {
      const of = shapeOf(id)
      const own = of?.interiors[Number(interior)]
      if (!of || !own || (of.kind === 'bt' && file !== 'car.jpg')) return undefined
      const car = { originalColors: COLOR_SETS[own.colorSet] }
      if (file === 'car.jpg')
        return (renderer) => renderer.render(jobOf(renderer, of, of.kind === 'bt' ? 'zj' : 'hp'), car, {})
      return (renderer) =>
        renderer.renderWithShadow(jobOf(renderer, of, 'qp'), jobOf(renderer, of, 'hp'), car, {}, [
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
      const of = found?.plan.shape
      if (!of || found.isPlanned || of.id !== Number(id) || found.plan.id !== Number(plan)) return undefined
      return isViewOf(of, view) ? layer(of, view, found.partMaterials) : undefined
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/((?:zd|bt)-[\w-]+)\.png$/,
    draw([, id, name]) {
      const of = shapeOf(id)
      const found = of && readCoverName(of, name!)
      return found && layer(of, found.view, found.covers)
    },
  },
  {
    pattern: /^uploads\/images\/cover\/still\/(\d{3})(?:_(\d))?\.jpg$/,
    draw([, id, interior]) {
      const of = shapeOf(id)
      const n = Number(interior ?? 0)
      return of?.interiors[n] && photo(of, n, undefined, interior ? detailJob : tileJob)
    },
  },
  {
    pattern: /^uploads\/images\/cover\/still\/(\d{5}|\d{7})\.jpg$/,
    draw([, id]) {
      const scheme = id!.length === 5 ? coverSchemes(id)[0] : findCoverScheme(id)
      return scheme && photo(scheme.plan.shape, 0, scheme, id!.length === 5 ? tileJob : detailJob)
    },
  },
  {
    pattern: /^appimg\/(zd|bt)_(\w+)\.png$/,
    draw([, kind, part]) {
      const of = SHAPES.find((shape) => shape.kind === kind)!
      return COVER_PARTS[of.kind].some(({ named }) => named === part) ? sketch(of, part!) : undefined
    },
  },
])
