import { expect, test } from 'vitest'
import { layerName } from '../../src/features/stills/layerName'
import { findPicture } from '../car'
import type { Cover } from '../shop/parts'
import {
  PACKAGE_CARS,
  PACKAGE_LINES,
  packageCategories,
  packageLayers,
  packagePictures,
  packageSchemes,
  packageZones,
} from '../shop/packages'

test('every picture of a whole interior can be drawn: as built, by scheme, zone and part', () => {
  const wrong: string[] = []
  const expectDrawn = (path: string, isDrawn = true) => {
    if (!!findPicture(path) !== isDrawn) wrong.push(path)
  }
  expectDrawn(packagePictures.trunk)
  for (const car of PACKAGE_CARS) {
    car.interiors.forEach((_, i) => {
      for (const picture of ['car', 'seats', 'cover', 'interior'] as const)
        expectDrawn(packagePictures[picture](car, i))
    })
    for (const plan of packageCategories(car).flatMap(({ plans }) => plans)) {
      expectDrawn(packagePictures.tile(plan.id))
      for (const scheme of packageSchemes(plan.id)) {
        expectDrawn(packagePictures.tile(scheme.id))
        for (const layer of packageLayers(scheme.look))
          expectDrawn(packagePictures.scheme(scheme, layer), !scheme.isPlanned)
        for (const [key, { material, colour }] of Object.entries(scheme.look as Record<string, Cover>)) {
          const [line, part] = key.split('_') as [string, string]
          const name = (view: string) =>
            layerName(['yx', line, 'mvp', car.named, plan.named], {
              2: view,
              3: part,
              4: material,
              5: colour,
            })
          expectDrawn(`uploads/images/product/${car.id}/${name('qp')}.png`)
          expectDrawn(`uploads/images/product/${car.id}/${name('hp')}.png`, line === 'zd')
        }
      }
      for (const hue of packageZones(plan.id).flatMap(({ colours }) => colours))
        for (const layer of packageLayers(hue.look)) expectDrawn(packagePictures.hue(plan, hue, layer))
    }
  }
  expect(wrong).toEqual([])
})

test('all that a scheme dresses can be chosen part by part', () => {
  const known = new Set(
    PACKAGE_LINES.flatMap(({ named, parts }) => parts.map((part) => `${named}_${part.named}`)),
  )
  const dressed = Object.keys(packageSchemes(90101)[0]!.look)
  expect(dressed.filter((key) => !known.has(key))).toEqual([])
  expect(dressed).toHaveLength(known.size)
})
