/** Draws what many tests look at once, before they start; the sample shops of the workers find it on disk. */
import { studioOf } from '../server/car'
import { drawnPicture, prepareFirstPages } from '../server/painter'
import { aviationSchemes } from '../server/shop/aviation'
import { carOf } from '../server/shop/cars'
import { coverPictures, SHAPES } from '../server/shop/covers'
import { MAT_PRODUCTS, matPictures } from '../server/shop/mats'
import { PACKAGE_CARS, packagePictures } from '../server/shop/packages'
import { FACES } from '../src/engine/panorama/faces'
import { TEST_DRAWING } from './drawing'

const options = { ...TEST_DRAWING, cacheDir: '.data/pictures' }
const studio = studioOf(options)
await prepareFirstPages(options)
// The car of the developers' page, and the one that is opened from the catalogue.
const [sedan, suv] = [carOf(101)!, carOf(121)!]
await studio.prepareAround(sedan, 0)
await studio.prepare(suv, 0)
await studio.prepare(suv, 1)
for (const car of [sedan, suv])
  for (const size of ['screen', '6k'] as const) await studio.prepareFaces(car, size)
// The seats and the wheel that their editors open with.
for (const shape of SHAPES.filter(({ id }) => id === 501 || id === 601))
  for (const interior of shape.interiors.keys()) {
    await drawnPicture(coverPictures.car(shape, interior), options)
    if (shape.kind === 'zd') await drawnPicture(coverPictures.frontSeats(shape, interior), options)
  }
// The floor, the boot and the whole interior likewise.
const [floor, cabin] = [MAT_PRODUCTS[0]!, PACKAGE_CARS[0]!]
const boot = MAT_PRODUCTS.find(({ kind }) => kind === 'wxd')!
for (const path of [
  matPictures.floor(floor, 0),
  matPictures.seats(floor, 0),
  matPictures.floor(boot, 0),
  packagePictures.car(cabin, 0),
  packagePictures.seats(cabin, 0),
])
  await drawnPicture(path, options)
// All around in a van with aviation seats: the page waits for every face.
const [seat] = aviationSchemes(111901)
for (const face of FACES) {
  const car = 'uploads/images/product/111/'
  await drawnPicture(`${car}interior/11191/0/cube_${face}.jpg`, options)
  for (const row of [0, 1])
    await drawnPicture(`${car}${seat!.plan.id}/${seat!.id}/${row}/cube${face}.png`, options)
}
// A car from outside in its first scene, with other wheels: pages give up on a model that takes too long.
for (const path of ['uploads/models/cars/sedan.glb', 'uploads/models/wheels/star.glb'])
  await drawnPicture(path, options)
for (const ending of ['glb', 'hdr', 'jpg'])
  await drawnPicture(`modelMtls/scenes/outside/bg.${ending}`, options)
