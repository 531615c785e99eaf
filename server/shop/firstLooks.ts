/*
 * Collects the paths of the pictures and 3D models that the shop's editors show first. The helpers
 * for covers, mats and packages start from the first matching product and follow its first
 * category or series to a plan and a scheme. Paths mostly come from the picture helpers of the
 * imported modules, and firstLooks joins the lists anew on each call.
 */
import { FACES } from '../../src/engine/panorama/faces'
import { MULAN } from '../account'
import { coverCategories, type CoverKind, coverPictures, coverSchemes, SHAPES, viewsOfKind } from './covers'
import { MAT_PRODUCTS, type MatKind, matPictures, matSchemes, matSeries } from './mats'
import { PACKAGE_CARS, packageCategories, packagePictures, packageSchemes } from './packages'

function covers(kind: CoverKind): string[] {
  const shapes = SHAPES.filter((shape) => shape.kind === kind)
  const first = shapes[0]!
  const plans = coverCategories(first)[0]!.plans
  // The assertions check nothing at run time, so a first category without plans throws here.
  const schemes = coverSchemes(plans[0]!.id)
  return [
    coverPictures.car(first, 0),
    ...(kind === 'zd' ? [coverPictures.frontSeats(first, 0)] : []),
    ...shapes.map(({ id }) => coverPictures.cover(id)),
    ...first.interiors.map((_, i) => coverPictures.interior(first, i)),
    ...viewsOfKind[kind].map((view) => coverPictures.scheme(schemes[0]!, view)),
    ...[...plans, ...schemes].map(({ id }) => coverPictures.cover(id)),
  ]
}
function mats(kind: MatKind): string[] {
  const products = MAT_PRODUCTS.filter((product) => product.kind === kind)
  const first = products[0]!
  const floor = [matPictures.floor(first, 0), ...products.map(({ id }) => matPictures.cover(id))]
  // Trunk mats stop here because matSeries lists offers for shaped mats, while matSchemes searches
  // a trunk product's plans in TRUNK.
  if (kind === 'wxd') return floor
  const plans = matSeries(first)[0]!.plans
  // The first offer's schemes all have an mc part; without one, matPictures.top would add an empty
  // path.
  const scheme = matSchemes(plans[0]!.id)[0]!
  return [
    ...floor,
    matPictures.seats(first, 0),
    matPictures.base(scheme),
    matPictures.top(scheme),
    ...plans.map(({ id }) => matPictures.cover(id)),
  ]
}
/** The same mats all around, with clips and seats. */
function matPanorama(): string[] {
  const first = MAT_PRODUCTS[0]!
  const bare = matPictures.interiorFaces(first, 0)
  const scheme = matPictures.base(matSchemes(matSeries(first)[0]!.plans[0]!.id)[0]!).replace('base.png', '')
  const buckle = `uploads/images/footVrBuckle/${MULAN}/${first.id}/`
  // The regex is anchored to change only the last folder: 70190/0/ becomes 70190/1/, whereas an
  // unanchored match would hit the interior id and give 70191/0/.
  const layers = [`${scheme}0/`, `${scheme}1/`, buckle, bare.replace(/0\/$/, '1/')]
  const faces = (folder: string, type: string) => FACES.map((face) => `${folder}cube${face}.${type}`)
  return [...faces(bare, 'jpg'), ...layers.flatMap((folder) => faces(folder, 'png'))]
}
function packages(): string[] {
  const first = PACKAGE_CARS[0]!
  const plans = packageCategories(first)[0]!.plans
  // Only the first plan's first scheme is shown, but every plan of that category gets a tile.
  const scheme = packageSchemes(plans[0]!.id)[0]!
  return [
    packagePictures.car(first, 0),
    packagePictures.seats(first, 0),
    ...[...PACKAGE_CARS, ...plans].map(({ id }) => packagePictures.tile(id)),
    packagePictures.scheme(scheme, 'inside'),
    packagePictures.scheme(scheme, 'seats'),
  ]
}

/** Cars in three dimensions take longest to make, and nothing shows before they are there. */
const models = (): string[] => [
  ...['sedan', 'suv', 'van'].map((body) => `uploads/models/cars/${body}.glb`),
  ...['hdr', 'jpg', 'glb'].map((type) => `modelMtls/scenes/outside/bg.${type}`),
]

/** What each editor opens with, in the order of the home's tiles. */
export const firstLooks = (): string[] => [
  ...models(),
  ...covers('zd'),
  ...covers('bt'),
  ...mats('360'),
  ...packages(),
  ...mats('wxd'),
  ...matPanorama(),
]
