/*
 * Drives the 3D car engine in a real browser with small generated models, and reads the outcome as
 * the state of parts or as pixels on screen. `openCar` stores the files and loads the page, but
 * the car itself is loaded when a test calls the returned `open`, so files can be replaced or held
 * in between. After that, `call` and `fit` send orders to `window.car`, `part` reads one mesh back
 * and `middle` samples a drawn frame. Orders that load files resolve to 'shown', 'failed' or
 * 'superseded', and the tests compare this answer with what is really on the car.
 */
import sharp from 'sharp'
import type { Page } from '@playwright/test'
import type { PaintableMesh } from '../src/engine/model/car'
import type { createCarEngine } from '../src/engine/model/carEngine'
import type { CombinedEngine } from '../src/engine/model/combinedEngine'
import type { CarEngine, SceneConfig } from '../src/engine/model/types'
import { expect, test } from './app'
import { CAR, evenLight, GROUND, KIT, modelOf, picture, SPLIT, surfacesOf, WHEELS } from './carFiles'
import { dropContext } from './graphics'
import type { Shop } from './shop'

type Engine = ReturnType<typeof createCarEngine>
declare global {
  // The demonstration page sets these objects, so they exist inside `page.evaluate` and not in the
  // test process.
  interface Window {
    car: Engine
    combined: CombinedEngine
  }
}

/**
 * Serves both as the key under which the shop stores a file and as the start of its address, so
 * `store`, `hold` and the engine's orders must use the same prefix.
 */
const BASE = 'uploads/test/'

/** Stores the files of a small car in the sample shop and opens the engine's demonstration page. */
async function openCar(page: Page, shop: Shop, profile = 'exterior') {
  const json = (content: object) => Buffer.from(JSON.stringify(content))
  const files = {
    'car.glb': modelOf(CAR),
    'car.json': json(surfacesOf(CAR)),
    'wheels.glb': modelOf(WHEELS),
    'wheels.json': json(surfacesOf(WHEELS)),
    'kit.glb': modelOf(KIT),
    'kit.json': json(surfacesOf(KIT)),
    'split.glb': modelOf(SPLIT),
    'wrap.json': json({ data: { carBody: { material: { roughness: 0.9 }, children: [] } }, imgs: {} }),
    'ground.glb': modelOf(GROUND),
    'sky.png': await picture('#8899aa'),
    'livery.png': await picture('#00ff0080'),
    'light.hdr': evenLight(),
  }
  // Files are stored before the page opens. A test can store another file under the same name
  // afterwards, and `open` then loads the replacement.
  for (const [name, content] of Object.entries(files)) await shop.store(BASE + name, content)
  await page.goto(`/static/oModel.html?profile=${profile}`)
  // The page's script sets `window.car` at a moment that the navigation doesn't wait for; an
  // earlier order would fail on undefined.
  await page.waitForFunction(() => window.car)
  const at = (name: string) => `${shop.origin}/${BASE}${name}`
  const scene: SceneConfig = {
    hdr: at('light.hdr'),
    img: at('sky.png'),
    plane: at('ground.glb'),
    maxDistance: 680,
  }
  const start = { model: at('car.glb'), modelSize: 1000, materials: at('car.json'), scene }
  // `start` is handed over as an argument because the function runs in the browser and can't see
  // variables of the test. The scene is returned as well, so that tests can set it again with a
  // single file changed.
  return { start, scene, open: () => page.evaluate((car) => window.car.start(car), start) }
}

/** Returns color, visibility and position of a part, or undefined if the car doesn't have it. */
const part = (page: Page, name: string) =>
  page.evaluate((name) => {
    const mesh = window.car.loaded()!.car.find(name)
    // Parts that were taken off the car give undefined, while hidden ones are still found and have
    // `isVisible: false`. Several tests depend on this difference.
    if (!mesh) return
    const { material } = mesh as PaintableMesh
    // Rounding to two decimals lets positions be compared with `toEqual` after they were moved and
    // moved back, for example 12.000001 and 12. The position is relative to the parent, not to the
    // world.
    const at = mesh.position.toArray().map((value) => Math.round(value * 100) / 100)
    return { color: material && `#${material.color.getHexString()}`, isVisible: mesh.visible, at }
  }, name)

/** Returns the color of a pixel at half the height of the screen. By default it is in the center, where the car is. */
async function middle(page: Page, x = 640) {
  // Draws at once, so the screenshot can't show a frame from before the last order.
  await page.evaluate(() => window.car.view.loop.drawNow())
  const clip = { x, y: 400, width: 1, height: 1 }
  // Without alpha, the raw data of one pixel is three bytes, so the result is a plain array of
  // red, green and blue from 0 to 255.
  return [
    ...(await sharp(await page.screenshot({ clip }))
      .removeAlpha()
      .raw()
      .toBuffer()),
  ]
}

/**
 * Builds one tuple per engine method, its name followed by its parameters, and joins them into a
 * union. An order such as `'paint', 'carBody', '#aa2211'` is therefore checked against the
 * parameters of `paint`.
 */
type Call = { [K in keyof CarEngine]: [K, ...Parameters<CarEngine[K]>] }[keyof CarEngine]
/**
 * Name and values travel to the browser as one serialized array, so they have to be plain data.
 * The cast to 'has' just gives the compiler some method name to index with; the real one is in
 * `verb`. If the method returns a promise, its result is awaited.
 */
const call = (page: Page, ...order: Call) =>
  page.evaluate(
    ([verb, ...values]) => (window.car[verb as 'has'] as (...v: unknown[]) => unknown)(...values),
    order,
  )

/**
 * The model and its material file share a name, so a name that was never stored, such as 'none',
 * makes the order fail. `type_id` decides which place on the car is filled: a second product with
 * the same type replaces the first.
 */
const fit = (page: Page, type_id: number, name: string) =>
  call(page, 'applyAccessory', { id: 1, type_id, model_path: `${BASE}${name}.glb` }, `${BASE}${name}.json`)

test('body, body parts and an added body kit have the same paint', async ({ page, shop }) => {
  const { open } = await openCar(page, shop)
  expect(await open()).toBe('shown')
  await call(page, 'paint', 'carBody', '#aa2211')
  expect(await part(page, 'carBody_01')).toMatchObject({ color: '#aa2211' })
  // The car is raised before the kit is added, so the kit has to take over both the earlier paint
  // and the current height: its position becomes [0, 3, 0], and [0, 0, 0] once the height is
  // reset.
  await call(page, 'setHeight', 3, 'wheelHub,wheelBrake')
  expect(await fit(page, 12, 'kit')).toBe('shown')
  expect(await part(page, 'carBody_color')).toMatchObject({ color: '#aa2211' })
  expect(await part(page, 'type_id_12')).toMatchObject({ at: [0, 3, 0] })
  // The kit takes the place of the original front, which is hidden but stays in the car.
  expect(await part(page, 'Front_master')).toMatchObject({ isVisible: false })
  await call(page, 'setHeight', 0, 'wheelHub,wheelBrake')
  expect(await part(page, 'type_id_12')).toMatchObject({ at: [0, 0, 0] })
})

test('a part keeps a color that it gets while it flashes', async ({ page, shop }) => {
  const { open } = await openCar(page, shop)
  await open()
  await page.evaluate(async () => {
    const flash = window.car.flash('carBody')
    // Lets the flash begin, so the paint arrives in the middle of it.
    await new Promise((resolve) => setTimeout(resolve, 100))
    window.car.paint('carBody', '#123456')
    await flash
    // Leaves time for a late step of the flash that would put the old color back.
    await new Promise((resolve) => setTimeout(resolve, 500))
  })
  expect(await part(page, 'carBody')).toMatchObject({ color: '#123456' })
})

test('wider wheels move the calipers inwards, at every track width, until they are removed', async ({
  page,
  shop,
}) => {
  const { open } = await openCar(page, shop)
  await open()
  const first = await part(page, 'left_front_B')
  await fit(page, 11, 'wheels')
  const pushed = await part(page, 'left_front_B')
  // For this wheel a smaller x is further inwards, since a wider track increases x below.
  expect(pushed!.at[0]).toBeLessThan(first!.at[0]!)
  await call(page, 'setTrack', 4)
  // The track width is shared by both sides, so 4 more moves each side by 2. The push by the
  // wheels has to be kept on top of it.
  expect((await part(page, 'left_front_B'))!.at[0]).toBe(pushed!.at[0]! + 2)
  await call(page, 'setTrack', 0)
  expect(await part(page, 'left_front_B')).toEqual(pushed)
  // The camber of the wheels must not change the result.
  await call(page, 'setCamber', 10)
  // Fitted again while the wheels are tilted: a distance measured from the tilted wheels would
  // leave the calipers in another place once the camber is back at 0.
  await fit(page, 11, 'wheels')
  await call(page, 'setCamber', 0)
  expect(await part(page, 'left_front_B')).toEqual(pushed)
  await call(page, 'setCamber', 10)
  // Removal happens while tilted as well, and the calipers must still end exactly where they were
  // before any wheels were added.
  await call(page, 'removeAccessory', 11)
  await call(page, 'setCamber', 0)
  expect(await part(page, 'left_front_B')).toEqual(first)
  expect(await part(page, 'wheelHub')).toMatchObject({ isVisible: true })
})

test('calipers that are added while wheels push the original ones inwards return to their place without these wheels', async ({
  page,
  shop,
}) => {
  const { open } = await openCar(page, shop)
  const group = (name: string) => CAR.find((one) => one.name === name)!.children!
  // Without these meshes, the original wheels don't push calipers.
  const wheels = group('wheelHub').map((wheel) => ({ ...wheel, children: wheel.children!.slice(0, 1) }))
  const car = CAR.map((one) => (one.name === 'wheelHub' ? { ...one, children: wheels } : one))
  await shop.store(`${BASE}car.glb`, modelOf(car))
  await shop.store(`${BASE}calipers.glb`, modelOf(group('wheelBrake')))
  await shop.store(`${BASE}calipers.json`, Buffer.from(JSON.stringify(surfacesOf(group('wheelBrake')))))
  await open()
  // Taken before anything is added. The calipers added later are built from the same group, so
  // they can be compared with this place directly.
  const place = await part(page, 'left_front_B')
  await fit(page, 11, 'wheels')
  await fit(page, 18, 'calipers')
  expect((await part(page, 'left_front_B'))!.at[0]).toBeLessThan(place!.at[0]!)
  // The added calipers arrived when the push was already in effect. Their place without it has to
  // be known too, or they would stay too far inwards here.
  await call(page, 'removeAccessory', 11)
  expect(await part(page, 'left_front_B')).toEqual(place)
})

test('wheels without a material file have the materials of their model, and each part can be painted', async ({
  page,
  shop,
}) => {
  const { open } = await openCar(page, shop)
  const material = { pbrMetallicRoughness: { baseColorFactor: [0, 0, 1, 1], roughnessFactor: 0.25 } }
  const wheels = WHEELS.map((wheel) => ({
    ...wheel,
    children: wheel.children!.map((mesh) => ({ ...mesh, material })),
  }))
  await shop.store(`${BASE}plain.glb`, modelOf(wheels))
  await open()
  const accessory = { id: 1, type_id: 11, model_path: `${BASE}plain.glb` }
  expect(await call(page, 'applyAccessory', accessory, '')).toBe('shown')
  const parts = () =>
    page.evaluate(() =>
      ['rim_04', 'check_04'].map((name) => {
        // Searches the added products alone, because the original wheels can contain meshes with
        // the same name.
        const mesh = window.car.loaded()!.car.products.getObjectByName(name) as PaintableMesh
        const { color, roughness } = mesh.material
        return { color: `#${color.getHexString()}`, roughness, isVisible: mesh.visible }
      }),
    )
  // Describes the hidden 'check_04'. The rim has the same blue and roughness but is visible.
  const size = { color: '#0000ff', roughness: 0.25, isVisible: false }
  expect(await parts()).toEqual([{ ...size, isVisible: true }, size])
  // The order names 'rim_01' while 'rim_04' is read, so the color must reach the rims of the other
  // wheels too. The roughness of 0.25 from the model is kept, and 'check_04' stays blue.
  await call(page, 'paint', 'rim_01', '#cc1122')
  expect(await parts()).toEqual([{ color: '#cc1122', roughness: 0.25, isVisible: true }, size])
})

test('a material file sets how strongly a surface reflects the scene, also after a change of scene or color', async ({
  page,
  shop,
}) => {
  const { open, scene } = await openCar(page, shop)
  const film = (material: object) => Buffer.from(JSON.stringify({ data: { carBody: { material } } }))
  // The intensity is text here, so the engine has to accept numbers written as strings.
  await shop.store(`${BASE}half.json`, film({ roughness: 0.9, envMapIntensity: '0.5' }))
  await shop.store(`${BASE}double.hdr`, evenLight({ isDouble: true }))
  await open()
  const programs = () => page.evaluate(() => window.car.stage.renderer.info.programs!.length)
  await call(page, 'applyMaterial', 'carBody', `${BASE}wrap.json`)
  // Painting the same color after each film leaves the reflection as the only difference between
  // the two measurements.
  await call(page, 'paint', 'carBody', '#336699')
  const color = await middle(page)
  const compiled = await programs()

  await call(page, 'applyMaterial', 'carBody', `${BASE}half.json`)
  await call(page, 'paint', 'carBody', '#336699')
  // Half the reflection makes the blue value of the pixel clearly darker, by more than 20 of 255.
  expect((await middle(page))[2]).toBeLessThan(color[2]! - 20)
  await call(page, 'setScene', { ...scene, hdr: `${BASE}double.hdr` })
  // A light twice as strong at half the intensity gives 2 × 0.5 = 1, so the pixel must equal the
  // first one. This fails if the change of scene resets the intensity.
  expect(await middle(page)).toEqual(color)
  // Neither the film nor the scene may cause another shader to be compiled, which could make the
  // picture stutter.
  expect(await programs()).toBe(compiled)
})

test('a color is applied to the added wheels, not to the hidden original ones', async ({ page, shop }) => {
  const { open } = await openCar(page, shop)
  await open()
  const own = await part(page, 'rim_01')
  await fit(page, 11, 'wheels')
  await call(page, 'paint', 'rim_01', '#cc1122')
  expect(await part(page, 'rim_01')).toMatchObject({ color: '#cc1122' })
  await call(page, 'removeAccessory', 11)
  // The original rim comes back with its own color, so the paint went to the added wheels alone.
  expect(await part(page, 'rim_01')).toEqual(own)
})

test('a color that is chosen while a film is loading replaces the film', async ({ page, shop }) => {
  const { open } = await openCar(page, shop)
  await open()
  const late = await shop.hold(`${BASE}wrap.json`)
  // Not awaited, since the promise can't settle while the file is held. Waiting for `arrived` then
  // makes sure that the paint comes second.
  const film = call(page, 'applyMaterial', 'carBody', `${BASE}wrap.json`)
  await late.arrived()
  await call(page, 'paint', 'carBody', '#336699')
  await late.release()
  // The late film must notice that it was replaced; applying it now would overwrite the newer
  // color.
  expect(await film).toBe('superseded')
  expect(await part(page, 'carBody')).toMatchObject({ color: '#336699' })
})

test('of two wheels the one chosen last is shown, also if the first one loads later', async ({
  page,
  shop,
}) => {
  const { open } = await openCar(page, shop)
  await open()
  const slow = await shop.hold(`${BASE}wheels.glb`)
  const first = fit(page, 11, 'wheels')
  await slow.arrived()
  // The kit is fitted under type 11 to compete for the same place as the held wheels, and it
  // finishes first.
  expect(await fit(page, 11, 'kit')).toBe('shown')
  await slow.release()
  expect(await first).toBe('superseded')
  expect(await part(page, 'rim_01')).toBeTruthy()
  const fitted = () => page.evaluate(() => window.car.loaded()!.car.products.children.length)
  // One product, not two: the late wheels were dropped instead of being added beside the kit.
  expect(await fitted()).toBe(1)

  // Wheels that were removed while they were loading don't appear.
  const late = await shop.hold(`${BASE}wheels.glb`)
  const third = fit(page, 11, 'wheels')
  await late.arrived()
  await call(page, 'removeAccessory', 11)
  await late.release()
  expect(await third).toBe('superseded')
  expect(await fitted()).toBe(0)
})

test('a livery is visible on the body, also after the WebGL context was lost', async ({ page, shop }) => {
  const { open } = await openCar(page, shop)
  await open()
  const plain = await middle(page)
  expect(await call(page, 'applyLivery', `${BASE}livery.png`)).toBe('shown')
  const [red, green] = await middle(page)
  // The livery is a half-transparent green, so the lead of green over red has to grow by more than
  // 30 compared with the bare body.
  expect(green! - red!).toBeGreaterThan(plain[1]! - plain[0]! + 30)
  const snapshot = () => call(page, 'snapshot')
  const before = await snapshot()
  const restoreContext = await dropContext(page)
  // Requested while there is no context and deliberately not awaited: the snapshot must wait for
  // the restored context instead of returning an empty picture.
  const early = snapshot()
  await restoreContext()
  // Comparing to a boolean keeps the long image texts out of the message if the test fails.
  expect((await early) === before).toBe(true)
  // Polls because the livery may return some frames after the context. Blue is not compared.
  await expect.poll(() => middle(page)).toEqual([red, green, expect.any(Number)])
  await call(page, 'removeLivery')
  expect(await middle(page)).toEqual(plain)
})

test('a livery lies below a number plate that is a transparent picture', async ({ page, shop }) => {
  const { open } = await openCar(page, shop)
  // The plate is in front of the body's side, but its center is further away from the camera.
  const car = [CAR[0]!, { name: 'licence', at: [-10, 0, 0], box: [96, 10, 120] }] satisfies typeof CAR
  const surfaces = surfacesOf(car)
  // Transparent surfaces are normally drawn from far to near by their centers, and this plate
  // doesn't write depth. By that order alone the livery would be painted over it.
  Object.assign(surfaces.data!.licence!.material!, { transparent: true, depthWrite: false })
  await shop.store(`${BASE}car.glb`, modelOf(car))
  await shop.store(`${BASE}car.json`, Buffer.from(JSON.stringify(surfaces)))
  await open()
  const plate = await middle(page)
  expect(await call(page, 'applyLivery', `${BASE}livery.png`)).toBe('shown')
  expect(await middle(page)).toEqual(plate)
})

test('a car opens before the logo of its number plate has loaded', async ({ page, shop }) => {
  const { start } = await openCar(page, shop)
  const car = [CAR[0]!, { name: 'licence', at: [0, 0, 0], box: [130, 130, 130] }] satisfies typeof CAR
  await shop.store(`${BASE}car.glb`, modelOf(car))
  await shop.store(`${BASE}car.json`, Buffer.from(JSON.stringify(surfacesOf(car))))
  await shop.store(`${BASE}logo.png`, await picture('#0000ff'))
  // Held before the start, so 'shown' can't depend on the logo.
  const logo = await shop.hold(`${BASE}logo.png`)
  const result = page.evaluate((car) => window.car.start(car), { ...start, logo: `${BASE}logo.png` })
  expect(await result).toBe('shown')
  const before = await middle(page)
  await logo.release()
  // The start has already been answered by now, so the changed pixel is the sign that the logo has
  // arrived.
  await expect.poll(() => middle(page)).not.toEqual(before)
})

test('leaving the color-mix restores the car, also if the split body is still loading', async ({
  page,
  shop,
}) => {
  const { open } = await openCar(page, shop)
  await open()
  await fit(page, 12, 'kit')
  const split = await shop.hold(`${BASE}split.glb`)
  const entering = call(page, 'enterColorMix', `${BASE}split.glb`, [])
  await split.arrived()
  // Leaves before the split body exists. The late file must then not replace the body, which the
  // next checks confirm.
  await call(page, 'exitColorMix')
  await split.release()
  expect(await entering).toBe('superseded')
  expect(await part(page, 'carBody')).toBeTruthy()

  expect(await call(page, 'enterColorMix', `${BASE}split.glb`, [])).toBe('shown')
  // Body and kit are really taken off during the color-mix, not just hidden, so both are
  // undefined. The original front, hidden by the kit, becomes visible again.
  expect([await part(page, 'carBody'), await part(page, 'type_id_12')]).toEqual([undefined, undefined])
  expect(await part(page, 'Front_master')).toMatchObject({ isVisible: true })
  await call(page, 'paint', 'door', '#00ff00')
  // The split body lets parts be painted one by one: the door turns green and the hood doesn't.
  expect(await part(page, 'door')).toMatchObject({ color: '#00ff00' })
  expect(await part(page, 'hood')).not.toMatchObject({ color: '#00ff00' })
  expect(await part(page, 'mirror_covers')).toMatchObject({ isVisible: true })
  await call(page, 'exitColorMix')
  expect(await part(page, 'type_id_12')).toBeTruthy()
  // Leaving puts the kit back on, and with it the rule that the original front is hidden.
  expect(await part(page, 'Front_master')).toMatchObject({ isVisible: false })
  expect(await part(page, 'door')).toBeUndefined()

  // Added mirrors have their own covers, in the body's paint. A new body kit ends the color-mix when it has loaded.
  await call(page, 'paint', 'carBody', '#aa2211')
  await fit(page, 21, 'kit')
  await call(page, 'enterColorMix', `${BASE}split.glb`, [])
  expect(await part(page, 'mirror_covers')).toMatchObject({ isVisible: false })
  expect(await part(page, 'carBody_color')).toMatchObject({ isVisible: true, color: '#aa2211' })
  // Removing the mirrors during the color-mix has to swap the covers at once, without leaving it
  // first.
  await call(page, 'removeAccessory', 21)
  expect(await part(page, 'mirror_covers')).toMatchObject({ isVisible: true })
  expect(await part(page, 'carBody_color')).toMatchObject({ isVisible: false })
  // A kit that can't be loaded must not end the color-mix; the split door is still there.
  expect(await fit(page, 12, 'none')).toBe('failed')
  expect(await part(page, 'door')).toBeTruthy()
  expect(await fit(page, 12, 'kit')).toBe('shown')
  expect(await part(page, 'door')).toBeUndefined()
  expect(await part(page, 'Front_master')).toMatchObject({ isVisible: false })
})

for (const profile of ['exterior', 'combined'])
  test(`a decal at the rear is drawn above the livery, also after the color-mix (${profile})`, async ({
    page,
    shop,
  }) => {
    const { open } = await openCar(page, shop, profile)
    await open()
    await shop.store(`${BASE}decal.png`, await picture('#ff0000'))
    await call(page, 'applyLivery', `${BASE}livery.png`)
    // The decal is further away from the camera than the center of the body.
    await call(page, 'pose', { fov: 40, position: { x: 256, y: 0, z: 360 } })
    await page.evaluate(async (decal) => {
      // The point is in screen coordinates from -1 to 1, so x = 0.2 lies 0.2 × 640 = 128 pixels
      // right of the center. That is pixel 768, which is sampled below.
      await window.car.placeDecal(window.car.pick({ x: 0.2, y: 0 }, 'car')[0]!, decal)
    }, `${BASE}decal.png`)
    const isOnTop = async () => {
      const [red, green] = await middle(page, 768)
      // The decal is red and the livery green, so red dominates if the decal is drawn last.
      expect(red).toBeGreaterThan(green! * 2)
    }
    await isOnTop()
    // Entering and leaving exchanges the body, after which the drawing order must still hold.
    await call(page, 'enterColorMix', `${BASE}split.glb`, [])
    await call(page, 'exitColorMix')
    await isOnTop()
  })

test('a decal moves with the body when the car is lowered', async ({ page, shop }) => {
  const { open } = await openCar(page, shop, 'lsui')
  await open()
  await call(page, 'offset', 55, 0, 0)
  // Raises the car before the decal is placed, so a decal that ignores the lowering below would
  // hang 6 too high.
  await call(page, 'setHeight', 6, 'wheelHub')
  const [decal, body] = await page.evaluate(async (picture) => {
    const hit = window.car.pick({ x: 0, y: 0 }, 'car')[0]!
    const name = await window.car.placeDecal(hit, picture)
    window.car.setHeight(0, 'wheelHub')
    const { car, decals } = window.car.loaded()!
    const decal = decals.group.getObjectByName(name as string)! as PaintableMesh
    const box = (mesh: PaintableMesh) => {
      mesh.geometry.computeBoundingBox()
      // Takes the box of the geometry into world coordinates, because the decal and the body can
      // have different parents.
      const { min, max } = mesh.geometry.boundingBox!.clone().applyMatrix4(mesh.matrixWorld)
      return [min.toArray(), max.toArray()]
    }
    return [box(decal), box(car.body)]
  }, `${BASE}livery.png`)
  // The decal has to lie within the body's box along x, y and z, with a tolerance of 0.01 for
  // rounding.
  for (let axis = 0; axis < 3; axis++) {
    expect(decal![0]![axis]).toBeGreaterThanOrEqual(body![0]![axis]! - 0.01)
    expect(decal![1]![axis]).toBeLessThanOrEqual(body![1]![axis]! + 0.01)
  }
})

test('snapshots have full resolution, also after "流畅" was chosen for the screen', async ({
  page,
  shop,
}) => {
  const { open } = await openCar(page, shop, 'lsui')
  await open()
  const photographs = await page.evaluate(async () => {
    const sharp = await window.car.snapshot()
    window.car.setAccuracy(0.3)
    return [sharp, await window.car.snapshot()]
  })
  // Identical data means that the lower accuracy did not reach the snapshot.
  expect(photographs[1] === photographs[0]).toBe(true)
  // 384 is 0.3 × 1280: after the snapshot, the screen is back at the accuracy that was chosen.
  expect(await page.evaluate(() => window.car.stage.renderer.domElement.width)).toBe(384)
})

test('missing files do not change the car', async ({ page, shop }) => {
  const { open, scene } = await openCar(page, shop)
  // Without its light the car still opens, so the missing scene has to be asked for separately
  // with `lacksScene`. The answer stays true after another failure and turns false once a scene is
  // shown.
  await shop.break(`${BASE}light.hdr`, 404)
  expect(await open()).toBe('shown')
  expect(await call(page, 'setScene', { ...scene, plane: `${BASE}none.glb` })).toBe('failed')
  expect(await call(page, 'lacksScene')).toBe(true)
  expect(await call(page, 'setScene', scene)).toBe('shown')
  expect(await call(page, 'lacksScene')).toBe(false)
  expect(await call(page, 'applyLivery', `${BASE}none.png`)).toBe('failed')
  expect(await call(page, 'applyMaterial', 'carBody', `${BASE}none.json`)).toBe('failed')
  expect(await fit(page, 11, 'none')).toBe('failed')
  // The original wheels are hidden only for wheels that did load, so the car never stands without
  // any.
  expect(await part(page, 'wheelHub')).toMatchObject({ isVisible: true })
  expect(await call(page, 'snapshot')).toContain('data:image/jpeg')
})

test('removed paints, wheels and liveries free their GPU memory', async ({ page, shop }) => {
  const { open, scene } = await openCar(page, shop)
  await open()
  const memory = () =>
    page.evaluate(() => {
      // Geometries and textures are counted once they are uploaded, which happens when they are
      // drawn.
      window.car.view.loop.drawNow()
      const { geometries, textures } = window.car.stage.renderer.info.memory
      return { geometries, textures }
    })
  const film = { color2: '#ff0000', num: 2, rim_distance: 0.5, rim_bias: 0, rim_opacity: 0.5 }
  const round = async () => {
    for (const color of ['#111111', '#eeeeee', '#336699']) await call(page, 'paint', 'carBody', color, film)
    await fit(page, 11, 'wheels')
    await call(page, 'applyLivery', `${BASE}livery.png`)
    // Draws while wheels and livery are on the car. Without this frame they might never reach the
    // GPU, and their removal would have nothing to free.
    await memory()
    await call(page, 'removeLivery')
    await call(page, 'removeAccessory', 11)
    await call(page, 'setScene', scene)
  }
  // The first round fills whatever is kept for reuse, so the count after it is the baseline. Three
  // more rounds must not raise it; a leak of one texture per round would show as 3 more.
  await round()
  const first = await memory()
  for (let i = 0; i < 3; i++) await round()
  expect(await memory()).toEqual(first)
})

test('one canvas shows exterior and interior, and the interior is not downloaded twice', async ({
  page,
  shop,
}) => {
  const { open } = await openCar(page, shop, 'combined')
  await open()
  // Position and field of view together show whether the exterior gets its own camera settings
  // back after the interior.
  const pose = () =>
    page.evaluate(() => {
      const { camera } = window.car.view
      return [...camera.position.toArray(), camera.fov].map((value) => Math.round(value * 100) / 100)
    })
  const outside = { pose: await pose(), color: await middle(page) }
  const interior = 'uploads/images/product/101/10101/1010101/0/'
  const view = {
    img_path: `${shop.origin}/${interior}cube_`,
    img_vague: `${shop.origin}/${interior}vague_`,
  }
  // Loads the interior while the exterior is still on screen; the switch follows as a separate
  // step.
  expect(await page.evaluate((view) => window.combined.interior.start(view), view)).toBe('shown')
  await page.evaluate(() => window.combined.showInterior({ isAnimated: true }))
  const inside = await middle(page)
  expect(inside).not.toEqual(outside.color)
  expect(await page.locator('canvas').count()).toBe(1)

  await page.evaluate(() => window.combined.showExterior())
  expect({ pose: await pose(), color: await middle(page) }).toEqual(outside)
  // Completes the loading of the tiles in view first, or outstanding ones would be counted as a
  // second download below.
  await page.evaluate(() => window.combined.interior.panorama.loadVisibleTiles())
  const asked = (await shop.requests(`${interior}*`)).length
  await page.evaluate(() => window.combined.showInterior())
  expect(await page.evaluate(() => window.combined.isInside)).toBe(true)
  expect((await shop.requests(`${interior}*`)).length).toBe(asked)
})

test('a color-shift film is drawn over the paint until the next paint', async ({ page, shop }) => {
  const { open } = await openCar(page, shop)
  await open()
  await call(page, 'paint', 'carBody', '#0000aa')
  const plain = await middle(page)
  // With `rim_bias: 0` the effect has a hard edge; with invalid numbers there is no effect.
  const film = { color2: '#ff0000', num: 1, rim_distance: 1, rim_bias: 0, rim_opacity: 1 }
  // `false` in place of a color keeps the paint and changes the film alone.
  await call(page, 'paint', 'carBody', false, film)
  // The film's red is added to the paint at full strength: red reaches 255, while green and blue
  // keep the values of the plain paint.
  expect(await middle(page)).toEqual([255, plain[1], plain[2]])
  await call(page, 'paint', 'carBody', false, { ...film, rim_opacity: 'none' })
  expect(await middle(page)).toEqual(plain)
  await call(page, 'paint', 'carBody', false, { ...film, is_laser: 1, original: 0 })
  expect(await middle(page)).toEqual([255, 255, 255])
  // An order without a film removes the previous effect, even though no color is given.
  await call(page, 'paint', 'carBody', false)
  expect(await middle(page)).toEqual(plain)
})

test('a car opens with an incomplete material file, and a message names the missing pictures', async ({
  page,
  shop,
}) => {
  const { open } = await openCar(page, shop)
  // Leaves out the entry of the plate although the model still has this mesh, so it has to open
  // without a description of its surface.
  const { licence: _, ...data } = surfacesOf(CAR).data
  // The color is a number here: 255 is 0x0000ff, which is blue. The picture 'm7' is referred to,
  // but the `imgs` stored below are empty, which triggers the message.
  data.carBody!.material = { color: 255, userData: { map_img_id: 'm7' } }
  data.sunroof = { material: {}, children: [] }
  await shop.store(`${BASE}car.json`, Buffer.from(JSON.stringify({ data, imgs: {} })))
  expect(await open()).toBe('shown')
  expect(await part(page, 'carBody')).toMatchObject({ color: '#0000ff' })
  await expect(page.getByText('导入图片失败')).toBeVisible()
  await expect(page.getByText('m7,')).toBeVisible()
})
