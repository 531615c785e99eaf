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

/** Number of cars on the first page of the catalogue. */
export const CARS_PER_PAGE = 9

/** Pictures that an editor shows when it opens: the background pictures are needed first. */
interface EditorPictures {
  first: string[]
  later: string[]
}

function covers(kind: CoverKind): EditorPictures {
  const shapes = SHAPES.filter((shape) => shape.kind === kind)
  const first = shapes[0]!
  const plans = coverCategories(first)[0]!.plans
  const schemes = coverSchemes(plans[0]!.id)
  return {
    first: [coverPictures.car(first, 0), ...(kind === 'zd' ? [coverPictures.frontSeats(first, 0)] : [])],
    later: [
      ...shapes.map(({ id }) => coverPictures.listPicture(id)),
      ...first.interiors.map((_, i) => coverPictures.interior(first, i)),
      ...viewsOfKind[kind].map((view) => coverPictures.scheme(schemes[0]!, view)),
      ...[...plans, ...schemes].map(({ id }) => coverPictures.listPicture(id)),
    ],
  }
}
function mats(kind: MatKind): EditorPictures {
  const products = MAT_PRODUCTS.filter((product) => product.kind === kind)
  const first = products[0]!
  const floor = matPictures.floor(first, 0)
  const listPictures = products.map(({ id }) => matPictures.listPicture(id))
  if (kind === 'wxd') return { first: [floor], later: listPictures }
  const plans = matSeries(first)[0]!.plans
  const scheme = matSchemes(plans[0]!.id)[0]!
  return {
    first: [floor, matPictures.seats(first, 0)],
    later: [
      ...listPictures,
      matPictures.base(scheme),
      matPictures.top(scheme),
      ...plans.map(({ id }) => matPictures.listPicture(id)),
    ],
  }
}
/** Panorama faces of the first mat: interior, mat layers, clips and seats. */
function matPanorama(): string[] {
  const first = MAT_PRODUCTS[0]!
  const interior = matPictures.interiorFaces(first, 0)
  const scheme = matPictures.base(matSchemes(matSeries(first)[0]!.plans[0]!.id)[0]!).replace('base.png', '')
  const buckle = `uploads/images/footVrBuckle/${MULAN}/${first.id}/`
  const layers = [`${scheme}0/`, `${scheme}1/`, buckle, interior.replace(/0\/$/, '1/')]
  const faces = (folder: string, type: string) => FACES.map((face) => `${folder}cube${face}.${type}`)
  return [...faces(interior, 'jpg'), ...layers.flatMap((folder) => faces(folder, 'png'))]
}
function packages(): EditorPictures {
  const first = PACKAGE_CARS[0]!
  const plans = packageCategories(first)[0]!.plans
  const scheme = packageSchemes(plans[0]!.id)[0]!
  return {
    first: [packagePictures.car(first, 0), packagePictures.seats(first, 0)],
    later: [
      ...[...PACKAGE_CARS, ...plans].map(({ id }) => packagePictures.listPicture(id)),
      packagePictures.scheme(scheme, 'inside'),
      packagePictures.scheme(scheme, 'seats'),
    ],
  }
}

/** Pictures for the first cars of the interior catalogue: list pictures, and the low-resolution faces that open first. */
const interiors = (): string[] =>
  HOT_SERIES[0]!.list.slice(0, CARS_PER_PAGE).flatMap(({ id }) => {
    const plan = id * 100 + 1
    const schemes = schemesOf(plan)
    return [
      ...schemes.map((scheme) => `uploads/images/cover/scheme/${scheme.id}.jpg`),
      ...FACES.map((face) => `uploads/images/product/${id}/${plan}/${schemes[0]!.id}/0/vague_${face}.jpg`),
      ...[plan, plan + 1].map((id) => `uploads/images/cover/plan/${id}.jpg`),
    ]
  })

/**
 * Paths of the pictures that the interior editors show first, in the order in which they should be drawn. Each editor's
 * background comes early, because its scene needs light of its own, which takes longest to compute.
 */
export function interiorPaths(): string[] {
  const editors = [mats('360'), covers('zd'), covers('bt'), packages(), mats('wxd')]
  return [
    ...menu().flatMap(({ child = [] }) => child.map((tile) => tile.image_path)),
    ...editors.flatMap(({ first }) => first),
    ...interiors(),
    ...editors.flatMap(({ later }) => later),
    ...matPanorama(),
  ]
}

/** Paths of the files that the exterior catalogue and editor show first. */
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
