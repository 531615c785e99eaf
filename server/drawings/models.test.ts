/*
 * Gathers the cover paths of exterior products and of their color cards through the brands of each
 * type. It checks that two different cars share no path and that each path of every car leads to a
 * picture.
 */
import { expect, test } from 'vitest'
import type { AppearanceProduct } from '../../src/features/exterior/types'
import { findPicture } from '../car'
import { CARS } from '../shop/cars'
import { brandsOf, productsOf } from '../shop/exterior'

/** Pictures of all products of some types that are offered for a car. */
const picturesFor = (car: number, types: number[]) =>
  types
    .flatMap(brandsOf)
    .flatMap(({ id }) => productsOf(id, car, false) as AppearanceProduct[])
    .flatMap(({ cover_path, productColors }) => [
      cover_path!,
      ...(productColors ?? []).map((card) => card.cover_path),
    ])

test('pictures of kits and liveries show the customer’s own car', () => {
  const types = [12, 17, 19, 21, 22, 23]
  const [saloon, van] = [101, 111].map((car) => new Set(picturesFor(car, types)))
  // A shared path would show the same picture whichever of the two cars is chosen.
  expect([...van!].filter((path) => saloon!.has(path))).toEqual([])
  const all = CARS.flatMap(({ record }) => picturesFor(record.id, types))
  expect(all.filter((path) => !findPicture(path))).toEqual([])
})
