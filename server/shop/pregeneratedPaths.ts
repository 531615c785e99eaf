import { FACES } from '../../src/engine/panorama/faces'
import type { AppearanceProduct } from '../../src/features/exterior/types'
import { MULAN } from '../account'
import { menu } from '../tiles'
import { BRANDS, CARS, withExteriorPictures, HOT_SERIES } from './cars'
import { coverCategories, type CoverKind, coverPictures, coverSchemes, SHAPES, viewsOfKind } from './covers'
import { brandsOf, MENUS, productsOf, SCENES } from './exterior'
import { MAT_PRODUCTS, type MatKind, matPictures, matSchemes, matSeries } from './mats'
import { PACKAGE_CARS, packageCategories, packagePictures, packageSchemes } from './packages'
import { schemesOf } from './plans'

/** How many cars the catalogue opens with. */
export const CARS_PER_PAGE = 9

/** What an editor opens with: the pictures without which it shows nothing, and those that may follow. */
interface Opening {
  first: string[]
  then: string[]
}

function covers(kind: CoverKind): Opening {
  const shapes = SHAPES.filter((shape) => shape.kind === kind)
  const first = shapes[0]!
  const plans = coverCategories(first)[0]!.plans
  const schemes = coverSchemes(plans[0]!.id)
  return {
    first: [coverPictures.car(first, 0), ...(kind === 'zd' ? [coverPictures.frontSeats(first, 0)] : [])],
    then: [
      ...shapes.map(({ id }) => coverPictures.cover(id)),
      ...first.interiors.map((_, i) => coverPictures.interior(first, i)),
      ...viewsOfKind[kind].map((view) => coverPictures.scheme(schemes[0]!, view)),
      ...[...plans, ...schemes].map(({ id }) => coverPictures.cover(id)),
    ],
  }
}
function mats(kind: MatKind): Opening {
  const products = MAT_PRODUCTS.filter((product) => product.kind === kind)
  const first = products[0]!
  const floor = matPictures.floor(first, 0)
  const tiles = products.map(({ id }) => matPictures.cover(id))
  if (kind === 'wxd') return { first: [floor], then: tiles }
  const plans = matSeries(first)[0]!.plans
  const scheme = matSchemes(plans[0]!.id)[0]!
  return {
    first: [floor, matPictures.seats(first, 0)],
    then: [
      ...tiles,
      matPictures.base(scheme),
      matPictures.top(scheme),
      ...plans.map(({ id }) => matPictures.cover(id)),
    ],
  }
}
/** The same mats all around, with clips and seats. */
function matPanorama(): string[] {
  const first = MAT_PRODUCTS[0]!
  const bare = matPictures.interiorFaces(first, 0)
  const scheme = matPictures.base(matSchemes(matSeries(first)[0]!.plans[0]!.id)[0]!).replace('base.png', '')
  const buckle = `uploads/images/footVrBuckle/${MULAN}/${first.id}/`
  const layers = [`${scheme}0/`, `${scheme}1/`, buckle, bare.replace(/0\/$/, '1/')]
  const faces = (folder: string, type: string) => FACES.map((face) => `${folder}cube${face}.${type}`)
  return [...faces(bare, 'jpg'), ...layers.flatMap((folder) => faces(folder, 'png'))]
}
function packages(): Opening {
  const first = PACKAGE_CARS[0]!
  const plans = packageCategories(first)[0]!.plans
  const scheme = packageSchemes(plans[0]!.id)[0]!
  return {
    first: [packagePictures.car(first, 0), packagePictures.seats(first, 0)],
    then: [
      ...[...PACKAGE_CARS, ...plans].map(({ id }) => packagePictures.tile(id)),
      packagePictures.scheme(scheme, 'inside'),
      packagePictures.scheme(scheme, 'seats'),
    ],
  }
}

/** The first cars of the interior catalogue, blurred as they open, with their tiles. */
const interiors = (): string[] =>
  HOT_SERIES[0]!.list.slice(0, CARS_PER_PAGE).flatMap(({ id }) => {
    const plan = id * 100 + 1
    const schemes = schemesOf(plan)
    return [
      ...schemes.map((scheme) => `uploads/images/cover/scheme/${scheme.id}.jpg`),
      ...FACES.map((face) => `uploads/images/product/${id}/${plan}/${schemes[0]!.id}/0/vague_${face}.jpg`),
      ...[plan, plan + 1].map((own) => `uploads/images/cover/plan/${own}.jpg`),
    ]
  })

/**
 * What lies behind the home's tiles. Each editor's first pictures show a scene of its own, whose light takes longest;
 * cabins are lit already when the home is there.
 */
export function interiorPaths(): string[] {
  const openings = [mats('360'), covers('zd'), covers('bt'), packages(), mats('wxd')]
  return [
    ...menu().flatMap(({ child = [] }) => child.map((tile) => tile.image_path)),
    ...openings.flatMap(({ first }) => first),
    ...interiors(),
    ...openings.flatMap(({ then }) => then),
    ...matPanorama(),
  ]
}

/** The same for cars from outside: catalogue and editor, with the tiles of its menus. */
export function exteriorPaths(): string[] {
  const brands = MENUS.flatMap(({ types }) => types.flatMap(({ id }) => brandsOf(id).slice(0, 1)))
  const products = brands.flatMap(
    ({ id }) => productsOf(id, CARS[0]!.record.id, false) as AppearanceProduct[],
  )
  const [first, ...others] = BRANDS.map((brand) =>
    brand.cars.map((car) => withExteriorPictures(car).cover_path),
  )
  return [
    ...BRANDS[0]!.cars.map((car) => car.model_path),
    ...[SCENES[0]!.hdr_path, SCENES[0]!.bg_path, SCENES[0]!.model_path],
    ...first!,
    ...products.flatMap(({ cover_path, productColors }) => [
      cover_path!,
      ...(productColors ?? []).map((card) => card.cover_path),
    ]),
    ...SCENES.flatMap((scene) => [scene.cover_path, scene.model_path, scene.hdr_path, scene.bg_path]),
    ...others.flat(),
  ]
}
