/*
 * Draws one face of an aviation scheme of car 111 at an eighth of the scale and looks at its alpha
 * channel. The new, empty cache folder makes sure that the picture is really drawn and not read
 * from an earlier run.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import { drawPicture } from '../car'
import { AVIATION_SEATS, aviationPlans, aviationSchemes } from '../shop/aviation'
import { carOf } from '../shop/cars'

vi.setConfig({ testTimeout: 300_000 })

test('the shadow of aviation seats has no gap at the position of the original front seats', async () => {
  const cacheDir = await mkdtemp(join(tmpdir(), 'aviation-'))
  const [scheme] = aviationSchemes(aviationPlans(carOf(111)!, AVIATION_SEATS[0]!)[0]!.id)
  const path = `uploads/images/product/111/${scheme!.plan.id}/${scheme!.id}/0/cube5.png`
  const { body } = (await drawPicture(path, { cacheDir, scale: 1 / 8 }))!
  const { data, info } = await sharp(body).extractChannel(3).raw().toBuffer({ resolveWithObject: true })
  // The extracted channel has one byte per pixel, so row times width plus column is the index.
  const at = (x: number, y: number) =>
    data[Math.floor(y * info.height) * info.width + Math.floor(x * info.width)]
  // An alpha of 0 would be a fully transparent hole.
  expect([at(0.15, 0.35), at(0.3, 0.35)]).not.toContain(0)
  await rm(cacheDir, { recursive: true, force: true, maxRetries: 9 })
})
