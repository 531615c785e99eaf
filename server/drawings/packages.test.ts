/*
 * Tests the pictures of whole interiors. The first test walks from cars through plans to schemes
 * and zones, builds the path of each picture and checks whether it can be found. The second
 * renders two layers at a small scale and measures how much they overlap, and the third compares
 * the parts of a scheme with those on offer.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, onTestFinished, test } from 'vitest'
import { layerName } from '../../src/features/editor2d/layerName'
import { drawPicture, findPicture } from '../car'
import type { PartMaterial } from '../shop/parts'
import {
  PACKAGE_CARS,
  PACKAGE_LINES,
  packageCategories,
  packageLayers,
  packagePictures,
  packageSchemes,
  packageZones,
} from '../shop/packages'

test('every picture of a whole interior can be drawn: original, scheme, zone and part', () => {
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
      expectDrawn(packagePictures.listPicture(plan.id))
      for (const scheme of packageSchemes(plan.id)) {
        expectDrawn(packagePictures.listPicture(scheme.id))
        // A planned scheme must have no layers, yet the pictures of its single parts are still
        // expected below.
        for (const layer of packageLayers(scheme.look))
          expectDrawn(packagePictures.scheme(scheme, layer), !scheme.isPlanned)
        for (const [key, { material, color }] of Object.entries(
          scheme.look as Record<string, PartMaterial>,
        )) {
          // A key holds the product line and the part: "zd_zt" gives zd and zt.
          const [line, part] = key.split('_') as [string, string]
          // Builds the file name of a single part. The view is left open because the same part may
          // have a picture in both views; the path of the bench in the next test is such a name.
          const name = (view: string) =>
            layerName(['yx', line, 'mvp', car.named, plan.named], {
              2: view,
              3: part,
              4: material,
              5: color,
            })
          expectDrawn(`uploads/images/product/${car.id}/${name('qp')}.png`)
          // The view hp exists for the line zd alone, so finding one for another line is a
          // mismatch.
          expectDrawn(`uploads/images/product/${car.id}/${name('hp')}.png`, line === 'zd')
        }
      }
      for (const hue of packageZones(plan.id).flatMap(({ colors }) => colors))
        for (const layer of packageLayers(hue.look)) expectDrawn(packagePictures.hue(plan, hue, layer))
    }
  }
  expect(wrong).toEqual([])
})

test('the rear bench stays visible when the front row is hidden', async () => {
  const cacheDir = await mkdtemp(join(tmpdir(), 'packages-'))
  // Registered before anything is drawn, so the folder is removed even if an expectation fails.
  onTestFinished(() => rm(cacheDir, { recursive: true, force: true, maxRetries: 9 }))
  const solid = async (path: string) => {
    const { body } = (await drawPicture(path, { cacheDir, scale: 1 / 8 }))!
    // Turns the alpha channel into a mask of ones and zeros, so that a sum counts pixels and a
    // bitwise "and" finds those opaque in both masks.
    return (await sharp(body).extractChannel(3).raw().toBuffer()).map((value) => (value === 255 ? 1 : 0))
  }
  const count = (mask: Uint8Array) => mask.reduce((sum, value) => sum + value, 0)
  const [scheme] = packageSchemes(90101)
  const bench = await solid('uploads/images/product/901/yx-zd-mvp-beiyus7-xingmu-hp-zt-mlnappa-jiuhong.png')
  const front = await solid(packagePictures.scheme(scheme!, 'seats'))
  expect(count(bench)).toBeGreaterThan(0.05 * bench.length)
  // An empty front layer would hide nothing and pass the last check without proving anything.
  expect(count(front)).toBeGreaterThan(0.05 * front.length)
  // The front row may cover less than 30% of the bench: of 1000 pixels, at most 299.
  expect(count(bench.map((value, i) => value & front[i]!))).toBeLessThan(0.3 * count(bench))
}, 300_000)

test('every part that a scheme covers can be chosen on its own', () => {
  const known = new Set(
    PACKAGE_LINES.flatMap(({ named, parts }) => parts.map((part) => `${named}_${part.named}`)),
  )
  const dressed = Object.keys(packageSchemes(90101)[0]!.look)
  expect(dressed.filter((key) => !known.has(key))).toEqual([])
  // Keys are unique, so the same number of them, with none unknown, means that both sets are
  // equal. This also catches a part on offer that the scheme leaves bare.
  expect(dressed).toHaveLength(known.size)
})
