/**
 * Draws the pictures that many tests need, before the tests start. The sample shops of all workers read them from disk.
 * Pictures from the same viewpoint share the work that takes longest, so one of them is enough.
 */
import { carRendererFor } from '../server/car'
import { cases } from '../server/endpoints/cases'
import { drawAll, pregenerateFirstPages } from '../server/pregenerate'
import {
  AVIATION_SEATS,
  aviationInteriors,
  aviationPictures,
  aviationPlans,
  aviationSchemes,
  SEAT_ANGLES,
  SEAT_ROWS,
} from '../server/shop/aviation'
import { type Car, carOf, HOT_SERIES } from '../server/shop/cars'
import { coverCategories, coverPictures, coverSchemes, SHAPES, viewsOfKind } from '../server/shop/covers'
import { flatPlans, MAT_PRODUCTS, matPictures, matSchemes, matSeries } from '../server/shop/mats'
import {
  PACKAGE_CARS,
  packageCategories,
  packageLayers,
  packagePictures,
  packageSchemes,
} from '../server/shop/packages'
import { planHues, planTree } from '../server/shop/plans'
import { exteriorPaths, interiorPaths } from '../server/shop/pregeneratedPaths'
import { homeTiles, menu } from '../server/tiles'
import { FACES } from '../src/engine/panorama/faces'
import { folders } from '../src/net/folders'
import { TEST_DRAWING } from './drawing'

const options = { ...TEST_DRAWING, cacheDir: '.data/pictures' }
const renderer = carRendererFor(options)
const [sedan, suv, van, seatVan] = [101, 121, 112, 111].map((id) => carOf(id)!) as [Car, Car, Car, Car]

/** Photos of cars, for the tiles of all homes, for cases and for catalogues. */
const photos = [
  ...menu(Object.keys(homeTiles)).map(({ image_path }) => image_path),
  ...Object.values(cases).flatMap(({ cover_url, images_url }) => [cover_url, ...images_url]),
  ...HOT_SERIES[0]!.list.flatMap((car) => [car.cover_path, car.recommend_cover2_path]),
]

/** The first color of each zone of a car's first plan. */
function zoneFaces({ record }: Car): string[] {
  const plan = planTree(record.id)[0]!.child[0]!.plans[0]!.id
  return planHues(plan).flatMap(({ data: [first] }) => {
    const { hue_id } = 'hue_id' in first! ? first : first!.data[0]!
    return FACES.map((face) => `${folders.product(record.id)}${plan}/hue/${hue_id}/0/cube${face}.png`)
  })
}

/** Aviation seats in a panorama of the van, and as a flat picture. */
function aviationSeats(): string[] {
  const [scheme] = aviationSchemes(aviationPlans(seatVan, AVIATION_SEATS[0]!)[0]!.id)
  const [interior] = aviationInteriors(seatVan.record.id)
  const { id } = seatVan.record
  return [
    ...FACES.flatMap((face) => [
      `${folders.interior(id, interior!.id, 0)}cube_${face}.jpg`,
      ...[0, 1].map((row) => `${folders.scheme(id, scheme!.plan.id, scheme!.id)}${row}/cube${face}.png`),
    ]),
    aviationPictures.seats(seatVan, SEAT_ROWS[0], SEAT_ANGLES[0]),
  ]
}

/**
 * All schemes of the first seat covers, steering wheels, mats and whole interiors. Their editors give up a picture if it
 * doesn't arrive for 15 s, which may be too short for drawing it.
 */
const covers = SHAPES.filter(({ id }) => id === 501 || id === 601).flatMap((shape) => [
  ...shape.interiors.flatMap((_, interior) => [
    coverPictures.car(shape, interior),
    ...(shape.kind === 'zd' ? [coverPictures.frontSeats(shape, interior)] : []),
  ]),
  ...coverCategories(shape)
    .flatMap(({ plans }) => plans)
    .flatMap(({ id }) => coverSchemes(id))
    .flatMap((scheme) => viewsOfKind[shape.kind].map((view) => coverPictures.scheme(scheme, view))),
])
const mats = MAT_PRODUCTS.filter(({ id }) => id === 701 || id === 801 || id === 802)
  .flatMap((product) => [...matSeries(product).flatMap(({ plans }) => plans), ...flatPlans(product)])
  .flatMap(({ id }) => matSchemes(id))
  .flatMap((scheme) => [matPictures.base(scheme), matPictures.top(scheme)])
  .filter((path) => path)
const packages = packageCategories(PACKAGE_CARS[0]!)
  .flatMap(({ plans }) => plans)
  .flatMap(({ id }) => packageSchemes(id))
  .flatMap((scheme) => packageLayers(scheme.look).map((layer) => packagePictures.scheme(scheme, layer)))

/** Draws the panoramas of the cars that the tests open. */
async function prepareCars() {
  await renderer.pregenerateAllTiles(sedan, 0)
  await renderer.pregenerateAllTiles(suv, 0)
  await renderer.pregenerateView(suv, 1)
  await renderer.pregenerateAllTiles(van, 0)
  for (const car of [sedan, suv])
    for (const size of ['screen', '6k'] as const) await renderer.pregenerateFaces(car, size)
  await drawAll([...zoneFaces(sedan), ...zoneFaces(suv)], options)
}

await Promise.all([
  pregenerateFirstPages(options).then(() =>
    drawAll([...interiorPaths(), ...covers, ...mats, ...packages, ...aviationSeats(), ...photos], options),
  ),
  drawAll([...exteriorPaths(), suv.record.model_path, van.record.model_path], options),
  prepareCars(),
])
