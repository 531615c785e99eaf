/** Draws what many tests look at once, before they start; the sample shops of the workers find it on disk. */
import { studioOf } from '../server/car'
import { prepareFirstPages } from '../server/painter'
import { carOf } from '../server/shop/cars'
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
