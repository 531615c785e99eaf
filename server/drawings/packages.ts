/*
 * Maps the paths of package pictures to functions that draw them: photos of a whole interior,
 * transparent layers to stack on it, and tiles. For paths with ids, `draw` first looks up the car,
 * scheme or hue and returns undefined when it is unknown or the ids disagree. Rendering starts
 * when the function it returns is called with a renderer. Looks are keyed by package parts, and
 * `subPartsOf` widens these to the sub-parts that the renderer gets. The front seats form a layer
 * of their own, while the rear row is drawn with the interior.
 */
import { bootJob, detailJob, insideJob, tileJob } from '../car/photoJobs'
import { emptyPicture } from '../car/renderJobs'
import type { CarRenderer } from '../car/carRenderer'
import type { SurfaceName } from '../car/surfaceIds'
import { NEUTRAL_INTERIOR, defineDrawings, type Draw, lookOf } from '../drawing'
import { type Body, COLOR_SETS } from '../shop/cars'
import {
  findPackageHue,
  findPackageScheme,
  PACKAGE_CARS,
  PACKAGE_LAYERS,
  PACKAGE_LINES,
  type PackageCar,
  packageCarOf,
  packageCategories,
  packageLayers,
  type PackageKey,
  type PackageLayer,
  type PackageLook,
  packageSchemes,
} from '../shop/packages'
import { colorOf, type PartMaterial, type Look, materialOf, type SubPartKey } from '../shop/parts'

/**
 * First halves of the sub-part keys in each row: the cut `zk` becomes `zdq_zk` in `qp`, but
 * `zde_zk` and `zds_zk` in `hp`.
 */
const ROWS = { qp: ['zdq'], hp: ['zde', 'zds'] }
/** The pieces of leather that each part of a seat covers. The main part also lies below the middle one. */
const SEAT_PARTS: Record<string, string[]> = {
  zt: ['zt', 'wb', 'nb', 'yx', 'zk', 'ztiao'],
  zk: ['zk', 'ztiao'],
}
/** The frames of the seats, which belong to their main part. */
const FRAMES: SurfaceName[] = ['frame', 'stay']

/** The sub-parts that a part covers. `rows` only matters for seats. */
function subPartsOf(key: string, rows = [...ROWS.qp, ...ROWS.hp]): SubPartKey[] {
  // `zd_zk` with the front row gives `zdq_zk` and `zdq_ztiao`. The part of a seat key must exist
  // in SEAT_PARTS, as the lookup below has no fallback.
  const [line, part] = key.split('_')
  if (line !== 'zd') return key === 'jd_mc' ? ['jd_mc', 'jd_kk'] : [key as SubPartKey]
  return rows.flatMap((row) => SEAT_PARTS[part!]!.map((cut): SubPartKey => `${row}_${cut}`))
}
const entries = (look: PackageLook) => Object.entries(look) as [PackageKey, PartMaterial][]
/**
 * Passes no rows, so a seat's material applies to the front and the rear rows alike.
 */
const wholeLook = (look: PackageLook) => lookOf(look, (key) => subPartsOf(key))

/** Draws one layer of a look on a transparent background. */
function layer({ body }: PackageCar, look: PackageLook, kind: PackageLayer): Draw | undefined {
  const keys = entries(look).flatMap(([key]) => (PACKAGE_LAYERS[kind].test(key) ? key : []))
  // A look without parts in this layer has no such picture, rather than an empty one.
  if (!keys.length) return undefined
  // Seat keys outside the `seats` layer stand for the rear rows, which are drawn along with the
  // interior.
  const subParts = keys.flatMap((key) => subPartsOf(key, ROWS[kind === 'seats' ? 'qp' : 'hp']))
  // The renderer gets the materials of the whole look, even though only `subParts` end up in the
  // layer.
  const fullLook = wholeLook(look)
  if (kind === 'trunk')
    return (renderer) => renderer.renderLayer(bootJob(renderer, 'suv'), NEUTRAL_INTERIOR, fullLook, subParts)
  if (kind !== 'seats')
    return (renderer) =>
      renderer.renderLayer(insideJob(renderer, body, 'openRear'), NEUTRAL_INTERIOR, fullLook, subParts)
  // The main part `zd_zt` includes the pieces of `zd_zk`, so its presence means that the whole
  // front row is covered. With `zd_zk` alone, the layer has just the middle pieces, without frames
  // or shadow.
  return frontSeats(body, fullLook, subParts, keys.includes('zd_zt'))
}

/** The front row or a part of it. The complete row includes its shadow. */
const frontSeats =
  (body: Body, look: Look, subParts: SubPartKey[], isWhole: boolean, car = NEUTRAL_INTERIOR): Draw =>
  (renderer) => {
    const all = insideJob(renderer, body, 'openSeats')
    return isWhole
      ? renderer.renderWithShadow(all, insideJob(renderer, body, 'openRear'), car, look, [
          ...subParts,
          ...FRAMES,
        ])
      : renderer.renderLayer(all, car, look, subParts)
  }

/** Parses the name of a layer: line, car and plan, then view, part, material or texture, and color. */
function readPart(car: PackageCar, name: string): Draw | undefined {
  // A name has exactly eight fields, such as `zd-mvp-<car>-<plan>-qp-zk-<material>-<color>`.
  // Anything after the color lands in `more` and makes the name invalid.
  const [line, mark, named, planName, view, part, material, color, ...more] = name.split('-')
  const isPlan = packageCategories(car).some(({ plans }) => plans.some((plan) => plan.named === planName))
  const known = PACKAGE_LINES.find((entry) => entry.named === line)?.parts.find(
    (entry) => entry.named === part,
  )
  if (mark !== 'mvp' || named !== car.named || !isPlan || !known?.materials.includes(material ?? ''))
    return undefined
  if (!materialOf(material!) || !colorOf(color ?? '') || more.length) return undefined
  // A look with a single part, for instance under the key `zd_zk`, lets `layer` treat it like a
  // full scheme.
  const look: PackageLook = { [`${line}_${part}`]: { material: material!, color: color! } }
  // Parts of seats exist for both rows. The rear row belongs to the layer of the interior.
  if (view === 'qp') return layer(car, look, packageLayers(look).at(-1)!)
  return view === 'hp' && line === 'zd' ? layer(car, look, 'inside') : undefined
}

/** A tile that shows the whole interior. */
const tile = (
  { body, interiors }: PackageCar,
  interior: number,
  look: PackageLook,
  view = tileJob,
): Draw | undefined =>
  interiors[interior] &&
  ((renderer: CarRenderer) => {
    // `view` turns the job for the interior into the job for a tile or a detail, so the same code
    // serves both.
    const photo = view(renderer, insideJob(renderer, body, 'openSeats'))
    return renderer.render(
      photo,
      { originalColors: COLOR_SETS[interiors[interior]!.colorSet] },
      wholeLook(look),
    )
  })

/** Tiles of the product lines, each in a bright color. */
const LINES: Record<string, string> = { zd: 'zd', jd: 'jd', fxp: 'bt', ybt: 'ybt', mb: 'mb', wxd: 'wxd' }
const BRIGHT = { material: 'chaoxian', color: 'luoricheng' }

export default defineDrawings([
  {
    pattern: /^uploads\/images\/product\/(\d+)\/interior\/(\d)\/(inside\.jpg|seats\.png|cover\.png)$/,
    draw([, id, interior, file]) {
      const car = packageCarOf(id)
      const interiorRecord = car?.interiors[Number(interior)]
      if (!car || !interiorRecord) return undefined
      const originalColors = { originalColors: COLOR_SETS[interiorRecord.colorSet] }
      // With an empty look, the seats keep the car's original colors. `zd_zt` stands for the
      // complete row, so the frames and the shadow are included.
      if (file === 'seats.png')
        return frontSeats(car.body, {}, subPartsOf('zd_zt', ROWS.qp), true, originalColors)
      return (renderer) => {
        // The same view as in the scheme's `inside` picture and the `inside` and `surface` layers,
        // so that these line up.
        const free = insideJob(renderer, car.body, 'openRear')
        return file === 'inside.jpg'
          ? renderer.render(free, originalColors, {})
          : renderer.renderLayer(free, originalColors, {}, [
              'ybt_sb',
              'ybt_xb',
              'ybt_sp',
              'mb_sb',
              'mb_xb',
              'mb_sp',
              'mb_fs',
            ])
      }
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/(\d+)\/(\d+)\/(inside|surface|seats|trunk)\.(?:jpg|png)$/,
    draw([, id, plan, number, kind]) {
      const scheme = findPackageScheme(number)
      const car = scheme?.plan.car
      // The path repeats the ids of car and plan, and both must match the scheme. Otherwise one
      // picture could be reached under several paths. Planned schemes have no pictures yet.
      if (!car || scheme.isPlanned || car.id !== Number(id) || scheme.plan.id !== Number(plan))
        return undefined
      // `inside` is a full photo here, not a layer. The pattern admits no other kinds than the
      // four, which makes the cast valid.
      if (kind !== 'inside') return layer(car, scheme.look, kind as PackageLayer)
      const originalColors = { originalColors: COLOR_SETS[car.interiors[0]!.colorSet] }
      return (renderer) =>
        renderer.render(insideJob(renderer, car.body, 'openRear'), originalColors, wholeLook(scheme.look))
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/(\d+)\/hue\/(\d+)\/(inside|surface|seats|trunk)\.png$/,
    draw([, id, plan, number, kind]) {
      const found = findPackageHue(number)
      // As with schemes, the hue has to belong to the car and the plan in the path.
      if (!found || found.plan.car.id !== Number(id) || found.plan.id !== Number(plan)) return undefined
      return layer(found.plan.car, found.hue.look, kind as PackageLayer)
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/yx-([\w-]+)\.png$/,
    draw([, id, name]) {
      const car = packageCarOf(id)
      return car && readPart(car, name!)
    },
  },
  {
    pattern: /^uploads\/images\/cover\/package\/(\d+)(?:_(\d))?\.jpg$/,
    draw([, text, interior = '0']) {
      const id = Number(text)
      // The number can be the id of a scheme, a plan or a car. A plan is represented by its first
      // scheme, and a car without a scheme gets an empty look.
      const scheme = findPackageScheme(id) ?? packageSchemes(id)[0]
      const car = packageCarOf(id) ?? scheme?.plan.car
      // Ids above 1000000 get the detail view, smaller ones the tile.
      return car && tile(car, Number(interior), scheme?.look ?? {}, id > 1e6 ? detailJob : tileJob)
    },
  },
  {
    pattern: /^appimg\/attr_(\w+)\.png$/,
    draw([, name]) {
      // The name in the path can differ from the line's: `attr_fxp.png` shows the line `bt`. A
      // name missing from LINES matches no line.
      const line = PACKAGE_LINES.find(({ named }) => named === LINES[name!])
      if (!line) return undefined
      // Colors every part of the line, while the rest keeps its original colors.
      const look = Object.fromEntries(line.parts.map(({ named }) => [`${line.named}_${named}`, BRIGHT]))
      return line.named === 'wxd'
        ? (renderer) =>
            renderer.render(
              bootJob(renderer, 'suv'),
              { originalColors: COLOR_SETS.graphite },
              wholeLook(look),
            )
        : tile(PACKAGE_CARS[0]!, 0, look)
    },
  },
  {
    pattern: /^appimg\/trunk_back_path\.jpg$/,
    draw: () => (renderer) =>
      renderer.render(bootJob(renderer, 'suv'), { originalColors: COLOR_SETS.graphite }, {}),
  },
  { pattern: /^appimg\/null_onicon\.png$/, draw: () => emptyPicture },
])
