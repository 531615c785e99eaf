import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { PerspectiveCamera, Vector3 } from 'three'
import type { InteriorEngine } from '../src/engine/panorama/interiorEngine'
import type { Look } from '../server/shop/parts'
import { findHue, findScheme } from '../server/shop/plans'
import { Shop } from './shop'

declare global {
  interface Window {
    /** The engine on the demonstration page `static/oViewer`. */
    engine: InteriorEngine
  }
}

const CAR = 101
export const folder = `uploads/images/product/${CAR}/`
export const schemeLook = (id: number) => findScheme(id)!.look
export const hueLook = (...ids: number[]): Look => Object.assign({}, ...ids.map((id) => findHue(id)!.look))

export const state = (page: Page) => page.evaluate(() => window.engine.panorama.state)

/** Resolves when the view no longer moves or changes. */
export const resting = (page: Page) => page.waitForFunction(() => window.engine.panorama.state.resting)

export async function openPanorama(page: Page, query = '') {
  await page.goto(`/static/oViewer.html${query}`)
  await page.waitForFunction(() => window.engine?.panorama.state.look)
}

type Direction = [x: number, y: number, z: number]
/** "up" and "down" are slightly inclined, because the rotation of the picture is undefined when looking straight up or down. */
export const DIRECTIONS: Record<string, Direction> = {
  ahead: [0, 0, -1],
  right: [1, 0, 0],
  behind: [0, 0, 1],
  left: [-1, 0, 0],
  up: [0, 1, -0.05],
  down: [0, -1, -0.05],
}

export const lookTowards = (page: Page, [x, y, z]: Direction, fov = 90) => {
  const length = Math.hypot(x, y, z)
  const position = { x: 1 - x / length, y: -1 - y / length, z: -z / length }
  return page.evaluate((pose) => window.engine.pose(pose), { position, fov })
}

/** Returns a function that gives the direction shown at a point of the picture. Its coordinates run from 0 to 1. */
async function directions(page: Page, width = 1280, height = 800) {
  const { position, fov } = await page.evaluate(() => window.engine.panorama.pose)
  const camera = new PerspectiveCamera(fov, width / height, 1, 10)
  camera.position.set(position.x, position.y, position.z)
  camera.lookAt(1, -1, 0)
  camera.position.set(0, 0, 0)
  camera.updateMatrixWorld()
  return (x: number, y: number) => new Vector3(2 * x - 1, 1 - 2 * y, 0.5).unproject(camera)
}

export const directionAt = async (page: Page, x: number, y: number) =>
  (await directions(page))(x / 1280, y / 800)

interface Part {
  left: number
  width: number
}

/**
 * Compares a part of the screen with the colors that the sample car has there. Returns the fraction of points that differ
 * visibly. It is rarely zero, because edges change slightly when a picture is scaled.
 */
export async function difference(
  page: Page,
  look: Look,
  { left, width }: Part = { left: 0, width: 1280 },
  viewpoint = 0,
) {
  const height = 800
  await resting(page)
  const { data, info } = await sharp(await page.screenshot())
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  const at = await directions(page, width, height)

  const points: [x: number, y: number][] = []
  for (let x = 0.05; x < 1; x += 0.1)
    // The lowest part is covered by the page's buttons.
    for (let y = 0.05; y < 0.9; y += 0.1) points.push([x, y])

  const shop = new Shop(await page.evaluate(() => window.settings!.url!))
  const wanted = await shop.colors({
    car: CAR,
    look,
    view: viewpoint,
    directions: points.map(([x, y]) => at(x, y).toArray()),
  })
  const wrong = points.filter(([x, y], i) => {
    const pixel = (Math.floor(y * height) * info.width + Math.floor(left + x * width)) * info.channels
    return wanted[i]!.some((value, c) => Math.abs(value - data[pixel + c]!) > 16)
  })
  return wrong.length / points.length
}
