/*
 * Checks that the picture on a film's color card looks like the film on the car. The page paints
 * the car body and is photographed with the close-up camera, then the screenshot and the card
 * fetched from the shop are both reduced to the same coarse grid and compared.
 */
import sharp from 'sharp'
import { FILM_CLOSE_UP } from '../server/model/coverPhotos'
import { filmEffectOf } from '../server/model/colorShifts'
import { expect, test } from './app'

/** Reduces a picture to 8 x 5 average colors. */
const averageColors = async (picture: Buffer) => [
  ...(await sharp(picture).removeAlpha().resize(8, 5, { fit: 'fill' }).raw().toBuffer()),
]

for (const [finish, color] of [
  ['gloss', '#0c2747'],
  ['pearl', '#2d2152'],
] as const)
  test(`the color card of a ${finish} film matches its appearance on the car`, async ({ page, shop }) => {
    await page.goto('/static/oModel.html')
    await page.waitForFunction(() => window.car)
    const scene = `${shop.origin}/modelMtls/scenes/outside/bg`
    const start = {
      model: `${shop.origin}/uploads/models/cars/sedan.glb`,
      modelSize: 0,
      materials: `${shop.origin}/uploads/models/cars/5b1f22.json`,
      scene: { hdr: `${scene}.hdr`, img: `${scene}.jpg`, plane: `${scene}.glb` },
    }
    const paint = { finish, color, sheen: filmEffectOf(color), camera: FILM_CLOSE_UP }
    // This function runs in the browser and can't see the variables of the test, so everything it
    // needs is passed as an argument.
    await page.evaluate(
      async ([start, { finish, color, sheen, camera }]) => {
        const { car } = window
        await car.start(start)
        await car.applyMaterial('carBody', `uploads/models/films/${finish}.json`)
        car.paint('carBody', color, sheen)
        const [x, y, z] = camera.from
        // Turns the camera's horizontal angle into the vertical one: 90 degrees at an aspect ratio
        // of 2 give tan 45° / 2 = 0.5, which becomes about 53 degrees below.
        const half = Math.tan((camera.fovDegrees * Math.PI) / 360) / (innerWidth / innerHeight)
        car.lookAt(...camera.to)
        car.pose({ fov: (360 / Math.PI) * Math.atan(half), position: { x, y, z } })
      },
      [start, paint] as const,
    )
    const card = await fetch(`${shop.origin}/uploads/models/covers/films/${finish}/${color.slice(1)}.png`)
    const [onCard, onCar] = [
      await averageColors(Buffer.from(await card.arrayBuffer())),
      await averageColors(await page.screenshot()),
    ]
    // There are 8 x 5 x 3 = 120 channel values per picture. Their mean difference counts, so a few
    // deviating spots are tolerated.
    const off = onCard.map((value, i) => Math.abs(value - onCar[i]!))
    expect(off.reduce((sum, value) => sum + value) / off.length).toBeLessThan(7)
  })
