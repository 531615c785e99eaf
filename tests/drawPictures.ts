/** Draws the pictures that many tests need, before the tests start. The sample shops of all workers read them from disk. */
import { carRendererFor } from '../server/car'
import { drawAll, pregenerateFirstPages } from '../server/pregenerate'
import { AVIATION_SEATS, aviationPlans, aviationSchemes, SEAT_PARTS } from '../server/shop/aviation'
import { carOf } from '../server/shop/cars'
import { coverPictures, SHAPES } from '../server/shop/covers'
import { MAT_PRODUCTS, matPictures } from '../server/shop/mats'
import { PACKAGE_CARS, packagePictures } from '../server/shop/packages'
import { FACES } from '../src/engine/panorama/faces'
import { layerName } from '../src/features/editor2d/layerName'
import { TEST_DRAWING } from './drawing'

const options = { ...TEST_DRAWING, cacheDir: '.data/pictures' }
const renderer = carRendererFor(options)

const covers = SHAPES.filter(({ id }) => id === 501 || id === 601).flatMap((shape) =>
  shape.interiors.flatMap((_, interior) => [
    coverPictures.car(shape, interior),
    ...(shape.kind === 'zd' ? [coverPictures.frontSeats(shape, interior)] : []),
  ]),
)
const [floor, cabin] = [MAT_PRODUCTS[0]!, PACKAGE_CARS[0]!]
const boot = MAT_PRODUCTS.find(({ kind }) => kind === 'wxd')!
const [seat] = aviationSchemes(aviationPlans(carOf(111)!, AVIATION_SEATS[0]!)[0]!.id)
const van = 'uploads/images/product/111/'
const { record } = carOf(111)!
/** Pictures of the van's seats from the front, one for each part. */
const parts = SEAT_PARTS.map(({ named }) => {
  const { material, color } = seat!.partMaterials[named]!
  const { brand_named, car_named, year_named } = record
  const slugs = ['hy', brand_named, car_named, year_named, record.named, seat!.plan.named]
  return `${van}0/${layerName(slugs, { 2: 'ep', 8: 'zm', 3: named, 4: material, 5: color }, { suffix: '.png' })}`
})

const pictures = [
  // The first pictures of the editors for seats and steering wheels.
  ...covers,
  // The first pictures of the editors for floor, boot and whole interior.
  matPictures.floor(floor, 0),
  matPictures.seats(floor, 0),
  matPictures.floor(boot, 0),
  packagePictures.car(cabin, 0),
  packagePictures.seats(cabin, 0),
  // All panorama faces of a van with aviation seats, because the page waits for them.
  ...FACES.flatMap((face) => [
    `${van}interior/11191/0/cube_${face}.jpg`,
    ...[0, 1].map((row) => `${van}${seat!.plan.id}/${seat!.id}/${row}/cube${face}.png`),
  ]),
  ...parts,
]
// 3D models of cars, wheels and the first scene, because pages report an error if a model takes too long.
const models = [
  ...[101, 102, 121, 112].map((id) => carOf(id)!.record.model_path),
  'uploads/models/wheels/star.glb',
  ...['glb', 'hdr', 'jpg'].map((ending) => `modelMtls/scenes/outside/bg.${ending}`),
]

/** Draws the panoramas of the cars that the tests open. */
async function prepareCars() {
  const [sedan, suv, van] = [carOf(101)!, carOf(121)!, carOf(112)!]
  await renderer.pregenerateAllTiles(sedan, 0)
  await renderer.pregenerateView(suv, 0)
  await renderer.pregenerateView(suv, 1)
  await renderer.pregenerateView(van, 0)
  for (const car of [sedan, suv])
    for (const size of ['screen', '6k'] as const) await renderer.pregenerateFaces(car, size)
}

await Promise.all([
  pregenerateFirstPages(options).then(() => drawAll(pictures, options)),
  drawAll(models, options),
  prepareCars(),
])
