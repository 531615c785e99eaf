/*
 * Checks the mat pictures in two ways. The first and last tests look up paths with findPicture and
 * compare whether a picture exists with what the shop's records say. The tests between them render
 * a few pictures at an eighth of the scale with drawPicture and compare raw pixels. The rendering
 * tests share one temporary cache folder, which is made before the first test and removed after
 * the last.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { drawPicture, findPicture } from '../car'
import {
  flatPlans,
  findMatScheme,
  MAT_PARTS,
  MAT_PRODUCTS,
  matPictures,
  matSchemes,
  matSeries,
} from '../shop/mats'

/**
 * The tests read this object when they run, so beforeAll can fill in the folder that is still
 * empty here.
 */
const options = { cacheDir: '', scale: 1 / 8 }
vi.setConfig({ testTimeout: 300_000 })
beforeAll(async () => {
  options.cacheDir = await mkdtemp(join(tmpdir(), 'mats-'))
})
afterAll(() => rm(options.cacheDir, { recursive: true, force: true, maxRetries: 9 }))

/**
 * One face stands for all six: the path patterns accept any number from 0 to 5 and look up the
 * same records for each.
 */
const faces = (folder: string, format: string) => `${folder}cube5.${format}`

test('every picture of the mats can be drawn, for the 2D editor and the panorama, except those that are missing on purpose', () => {
  const wrong: string[] = []
  // Collects mismatches in both directions, missing and unexpected pictures, so that one run lists
  // every wrong path instead of stopping at the first.
  const expectDrawn = (path: string, isDrawn = true) => {
    if (!!findPicture(path) !== isDrawn) wrong.push(path)
  }
  for (const product of MAT_PRODUCTS) {
    const isTrunk = product.kind === 'wxd'
    product.interiors.forEach((_, i) => {
      expectDrawn(matPictures.floor(product, i))
      expectDrawn(matPictures.seats(product, i), !isTrunk)
      expectDrawn(faces(matPictures.interiorFaces(product, i), 'jpg'))
    })
    expectDrawn(matPictures.buckle(product), product.hasBuckle && !isTrunk)
    // Products of other kinds contribute their flat plans only.
    const series = product.kind === '360' ? matSeries(product).flatMap(({ plans }) => plans) : []
    for (const plan of [...series, ...flatPlans(product)])
      for (const scheme of matSchemes(plan.id)) {
        expectDrawn(matPictures.listPicture(scheme.id))
        // A planned scheme has a picture in lists but no layers yet, so finding its base would be
        // a mismatch too.
        expectDrawn(matPictures.base(scheme), !scheme.isPlanned)
        if (scheme.parts.mc) expectDrawn(matPictures.top(scheme), !scheme.isPlanned)
        if (isTrunk) continue
        const folder = `uploads/images/product/${product.id}/${plan.id}/${scheme.id}/`
        expectDrawn(faces(`${folder}0/`, 'png'), scheme.hasPanorama)
        for (const [part, cover] of Object.entries(scheme.parts)) {
          const layer = matPictures.part(product, plan.named, part, cover)
          expectDrawn(layer)
          // A part's panorama folder is named after its 2D file: "jd-x.png" becomes "jd-x-vr/",
          // followed by the face's file.
          const name = layer.split('/').at(-1)!.replace('.png', '-vr/')
          expectDrawn(faces(`uploads/images/product/footVrDiyImgs/${name}`, 'png'))
        }
      }
  }
  expect(wrong).toEqual([])
})

test('the top layer lies within the mat, and the seats hardly cover the mat', async () => {
  const scheme = findMatScheme(7010101)!
  const alpha = async (path: string) => {
    const { body } = (await drawPicture(path, options))!
    return sharp(body).extractChannel(3).raw().toBuffer()
  }
  const [base, top, seats] = await Promise.all(
    [matPictures.base(scheme), matPictures.top(scheme), matPictures.seats(scheme.plan.product, 0)].map(alpha),
  )
  // The share of fully opaque pixels. Soft edges, with an alpha below 255, don't count.
  const solid = (mask: Uint8Array) => mask.filter((value) => value === 255).length / mask.length
  expect(solid(base!)).toBeGreaterThan(0.1)
  expect(solid(top!)).toBeGreaterThan(0.5 * solid(base!))
  expect(top!.some((value, i) => value === 255 && base![i]! < 255)).toBe(false)
  expect(solid(seats!)).toBeGreaterThan(0.05)
  // The smaller of two alpha values is 255 only where both pictures are opaque, so this measures
  // the overlap of seats and base.
  expect(solid(base!.map((value, i) => Math.min(value, seats![i]!)))).toBeLessThan(0.1 * solid(base!))
})

test.each([
  ['of a flat mat includes', 200602, true],
  ['of a shaped mat leaves out', 7010101, false],
])('in the panorama, the lower layer %s the parts on top', async (_, id, isWhole) => {
  const { plan } = findMatScheme(id)!
  const [below, top] = await Promise.all(
    [0, 1].map(async (folder) => {
      const path = `uploads/images/product/${plan.product.id}/${plan.id}/${id}/${folder}/cube5.png`
      return sharp((await drawPicture(path, options))!.body)
        .raw()
        .toBuffer()
    }),
  )
  // Raw pixels have four bytes, the last of them alpha. Byte 6 belongs to the second pixel: 6 - 2
  // + 3 = 7 is the index of its alpha.
  const isOnTop = (_: number, i: number) => top![i - (i % 4) + 3] === 255
  // Guards against comparing nothing, because two empty selections would be equal. Each opaque
  // pixel counts as four bytes here.
  expect(top!.filter(isOnTop).length).toBeGreaterThan(1000)
  // Both buffers are filtered by the alpha of the upper layer, so the same pixels are compared.
  // They are identical when the lower layer includes the parts on top.
  expect(Buffer.compare(below!.filter(isOnTop), top!.filter(isOnTop)) === 0).toBe(isWhole)
})

test('the three tiles for inlays show no inlay, a small one and a large one', async () => {
  const { patterns } = MAT_PARTS.find(({ named }) => named === 'pk')!
  const orange = await Promise.all(
    patterns.map(async (pattern) => {
      const { body } = (await drawPicture(matPictures.sketch(pattern), options))!
      const { data, info } = await sharp(body).raw().toBuffer({ resolveWithObject: true })
      // Looks at the red byte of each pixel and compares it with the blue one two bytes later, so
      // a pixel counts at most once.
      const isOrange = (red: number, i: number) => i % info.channels === 0 && red - data[i + 2]! > 60
      return data.filter(isOrange).length / (info.width * info.height)
    }),
  )
  expect(orange[0]).toBe(0)
  expect(orange[1]).toBeGreaterThan(0.02)
  expect(orange[2]).toBeGreaterThan(2 * orange[1]!)
})

// Each path breaks a rule: for example, mrys is no pattern of an inlay, folder 1 of an interior
// takes png and not jpg, and "%E0%A4%A" is malformed percent-encoding, which has to give no
// picture rather than an error.
test.each([
  'uploads/images/product/701/jd-jiaoche-beiyus7-zunxiang-zj-dc-mrys-mlnappa-lingwen-queshi.png',
  'uploads/images/product/701/jd-jiaoche-beiyus7-zunxiang-zj-pk-mrys-mlnappa-ycw-jiuhong.png',
  'uploads/images/product/702/jd-jiaoche-beiyus7-zunxiang-zj-dc-mrys-mlnappa-lingwen-jiuhong.png',
  'uploads/images/product/footVrDiyImgs/jd-%E0%A4%A-vr/cube0.png',
  'uploads/images/product/701/interior/70190/1/cube0.jpg',
])('there is no picture for %s', (path) => {
  expect(findPicture(path)).toBeUndefined()
})
