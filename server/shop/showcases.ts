/*
 * Turns fixed car ids into the settings for places outside the catalogue, such as the showroom and
 * the showcase strips. Everything is computed once, when the module loads, from the records in
 * `./cars`. The two helpers treat an unknown id differently: `cards` leaves it out, while
 * `showroom` throws, which makes the import fail.
 */
import type { Settings, ShowcaseCar, ShowroomCar } from '../../src/settings'
import { BRANDS, CARS, carOf, withExteriorPictures } from './cars'

const cards = (...ids: number[]): ShowcaseCar[] =>
  ids.flatMap((id) => {
    const car = carOf(id)?.record
    if (!car) return []
    // The card's picture is the recommendation cover, renamed to `cover_path`, and not the
    // record's own `cover_path`.
    const { recommend_cover_path: cover_path, brand_title, car_title } = withExteriorPictures(car)
    return { product_id: id, cover_path, brand_title, car_title }
  })

const showroom = (id: number): ShowroomCar => {
  const { brand_named, brand_title, named, car_named, car_title, year_named } = carOf(id)!.record
  return { product_id: id, brand_named, brand_title, product_named: named, car_named, car_title, year_named }
}

/** Ids of the showroom cars. Only their interior can be opened. */
const SHOWROOM = [122, 132, 151, 162]

/** Settings with the cars that shops present outside the catalogue. */
export const showcaseSettings = {
  showroomCars: SHOWROOM.map(showroom),
  showroomVan: 162,
  vanInteriors: Object.fromEntries(
    CARS.flatMap(({ record: { id } }) => (SHOWROOM.includes(id) ? [] : [[id, showroom(id)]])),
  ),
  demoCar: showroom(121),
  showcaseProducts: [142, 152],
  showcaseTour: 152,
  stripBrand: { id: BRANDS[3]!.id, letter: BRANDS[3]!.letter },
  showcases: {
    singleVan: cards(111),
    showcase: cards(111, 172, 141, 121, 101, 112),
    others: cards(141, 121, 101, 172, 112, 111),
    show: cards(111, 102, 122, 132, 151),
    brand: cards(101, 102, 103),
    vans: cards(111, 112),
  },
} satisfies Partial<Settings>
