/*
 * Tests the panorama engine in a real browser against a fake shop that serves the pictures. The
 * usual path is that `openPanorama` loads the page, buttons or `window.engine` change the look,
 * `lookTowards` points the camera, and `difference` compares the screen with an expected look from
 * `schemeLook` or `hueLook`. Races are made repeatable by holding, delaying or breaking requests
 * in `shop`. A hold has to be set before the action that sends the requests, and `arrived` has to
 * be awaited before the state in between is checked.
 */
import type { Page } from '@playwright/test'
import type { Faces } from '../src/engine/panorama/faces'
import type { LayeredLook } from '../src/engine/panorama/types'
import { unzipSync } from 'fflate'
import sharp from 'sharp'
import { expect, test } from './app'
import { dropContext, loseContext } from './graphics'
import {
  difference,
  directionAt,
  DIRECTIONS,
  folder,
  hueLook,
  lookTowards,
  openPanorama,
  resting,
  schemeLook,
  state,
} from './panoramaView'
import type { Shop } from './shop'

const CARAMEL = 1010101
const WINE = 1010102
/** Allowed fractions of different points, for the high-resolution and the low-resolution picture. They differ at outlines. */
const SHARP = 0.1
/**
 * A sharp picture passes this limit too, so it suits moments when the tiles may or may not have
 * arrived.
 */
const SOFT = 0.25

/**
 * Matches the high-resolution tiles only. The low-resolution `vague_` pictures aren't covered, so
 * the interior still opens while these are held.
 */
const tiles = (scheme: number) => `${folder}10101/${scheme}/0/cube_*`
/**
 * Drags from a fixed point by the given distance. The steps send several move events, as a real
 * drag does, instead of a single jump.
 */
const swipe = async (page: Page, dx: number, dy = 0) => {
  await page.mouse.move(640, 400)
  await page.mouse.down()
  await page.mouse.move(640 + dx, 400 + dy, { steps: 6 })
  await page.mouse.up()
}

test('the interior is visible in every direction, first in low, then in high resolution', async ({
  page,
}) => {
  await openPanorama(page)
  const look = schemeLook(CARAMEL)
  for (const [name, direction] of Object.entries(DIRECTIONS)) {
    await lookTowards(page, direction)
    expect(await difference(page, look), `${name}, soft`).toBeLessThan(SOFT)
    // Wait for the tiles of this direction, otherwise the stricter check would race with the
    // downloads.
    await page.evaluate(() => window.engine.panorama.loadVisibleTiles())
    expect(await difference(page, look), `${name}, sharp`).toBeLessThan(SHARP)
  }
})

test('the first picture is shown before the engine has loaded, and the engine shows the same picture', async ({
  page,
  shop,
}) => {
  // The promise runs its callback at once, so `sendScript` is the real resolver before anything
  // can call it.
  let sendScript = () => {}
  const script = new Promise<void>((resolve) => (sendScript = resolve))
  await page.route('**/three-*.js', (route) => script.then(() => route.continue()))
  // Hold back the tiles, because they would change the picture.
  await shop.hold(tiles(CARAMEL), 999)
  await page.goto('/static/oViewer.html')
  await expect(page.locator('canvas')).toBeVisible()
  await expect(page.getByText('加载中')).toBeHidden()
  // Returns raw values without transparency, three per pixel, so that the same index means the
  // same pixel and channel in two pictures.
  const pixels = async () => {
    const picture = await page.screenshot({ clip: { x: 0, y: 0, width: 1280, height: 600 } })
    return sharp(picture).removeAlpha().raw().toBuffer()
  }
  // This has to be taken before the script is sent. Up to here the engine can't have drawn
  // anything.
  const first = await pixels()
  sendScript()
  await page.waitForFunction(() => window.engine?.panorama.state.look)
  expect(await difference(page, schemeLook(CARAMEL))).toBeLessThan(SOFT)
  const then = await pixels()
  // Not one color value may differ by more than 8 of 255, which allows for rounding but not for a
  // shifted or differently lit picture.
  expect(first.filter((value, i) => Math.abs(value - then[i]!) > 8)).toHaveLength(0)
})

test('only visible tiles are downloaded, at the start and after a drag, and never twice', async ({
  page,
  shop,
}) => {
  await openPanorama(page)
  // Returns the names of the tiles requested so far, cut after `cube_`. It first waits until the
  // tiles of the current view have loaded, so the list is complete for that view.
  const fetched = async () => {
    await page.evaluate(() => window.engine.panorama.loadVisibleTiles())
    return (await shop.requests(tiles(CARAMEL), 1)).map(({ path }) => path.split('cube_')[1]!)
  }
  const first = await fetched()
  // The copy keeps `first` in its order of arrival. A tile that was requested twice would be in
  // the list twice and fail this comparison.
  expect([...first].sort()).toEqual((await state(page)).loadedTiles)
  // Face 2 is behind the camera.
  expect(first.filter((name) => name.startsWith('2_'))).toEqual([])
  await swipe(page, 300)
  const all = await fetched()
  expect(all.length).toBeGreaterThan(first.length)
  // A set drops repeated names, so equal sizes mean that the drag didn't request a tile again.
  expect(new Set(all).size).toBe(all.length)
  // Tiles are also loaded for the final view after the drag.
  await resting(page)
  expect(await fetched()).toEqual(all)
})

test('what the page requests while tiles wait for a connection is sent before them', async ({
  page,
  shop,
}) => {
  // The browser opens six connections to a server.
  const held = await shop.hold(tiles(CARAMEL), 6)
  await openPanorama(page)
  await held.arrived(6)
  // The answer isn't awaited, because all six connections are still taken. Waiting here would
  // block the test before `release`.
  await page.evaluate((address) => void fetch(address), `${shop.origin}/requested-later`)
  await held.release()
  await shop.requests('requested-later', 1)
  // Counts the tiles that were sent by the time the later request arrived. Six were held, so fewer
  // than 12 means that less than one more round of six overtook it.
  const tilesBefore = (await shop.requests(tiles(CARAMEL))).length
  expect(tilesBefore).toBeLessThan(12)
  // More tiles follow afterwards. This shows that some were still waiting when the other request
  // was sent.
  await expect.poll(async () => (await state(page)).loadedTiles.length).toBeGreaterThan(tilesBefore)
})

test('a scheme chosen while tiles are loading replaces the whole view', async ({ page, shop }) => {
  const held = await shop.hold(tiles(CARAMEL), 999)
  await openPanorama(page)
  await lookTowards(page, DIRECTIONS.right!)
  await held.arrived()
  const pose = () => page.evaluate(() => window.engine.panorama.pose)
  const before = await pose()
  await page.getByRole('button', { name: '酒红' }).click()
  // The new scheme has to be under way before the old tiles are released. Only then do they arrive
  // late and could end up in the wrong picture.
  await shop.requests(tiles(WINE), 1)
  await held.release()
  await page.evaluate(() => window.engine.panorama.loadVisibleTiles())
  expect(await difference(page, schemeLook(WINE))).toBeLessThan(SHARP)
  // Changing the scheme must not move the camera.
  expect(await pose()).toEqual(before)
})

test('of two schemes tapped in a row the last one is shown, even if the first one loads later', async ({
  page,
  shop,
}) => {
  await openPanorama(page)
  // Only the low-resolution pictures of the first scheme are held, so the second one can overtake
  // it.
  const held = await shop.hold(`${folder}10101/${WINE}/0/vague_*`, 6)
  // `force` skips the checks that would otherwise make the click wait until the button is free.
  await page.getByRole('button', { name: '酒红' }).click({ force: true })
  await held.arrived(1)
  // Not awaited yet, because the held pictures are released only below. The function runs in the
  // page and can't see the constants of this module, so the scheme ids are written out.
  const ends = page.evaluate((cdn) => {
    const view = (id: number) => ({ img_path: `${cdn}${id}/0/cube_`, img_vague: `${cdn}${id}/0/vague_` })
    return Promise.all([window.engine.swap(view(1010102)), window.engine.swap(view(1010103))])
  }, `${shop.origin}/${folder}10101/`)
  await held.release()
  // The results are in the order of the calls: the first swap gives way and doesn't count as
  // failed.
  expect(await ends).toEqual(['superseded', 'shown'])
  await page.evaluate(() => window.engine.panorama.loadVisibleTiles())
  expect(await difference(page, schemeLook(1010103))).toBeLessThan(SHARP)
})

test('a scheme without pictures shows a message and keeps the view', async ({ page, shop }) => {
  await openPanorama(page)
  await shop.break(`${folder}10101/${WINE}/0/vague_2.jpg`, 404)
  await page.getByRole('button', { name: '酒红' }).click()
  await expect(page.getByText('暂无效果图')).toBeVisible()
  await expect(page.getByText('加载中')).toBeHidden()
  expect(await difference(page, schemeLook(CARAMEL))).toBeLessThan(SOFT)
  // After the failure another scheme must still open and load its tiles.
  await page.getByRole('button', { name: '象牙白' }).click()
  await expect.poll(async () => (await state(page)).loadedTiles.length).toBeGreaterThan(0)
})

test('rendering stops half a minute after the last drag and restarts with a drag or rotation', async ({
  page,
}) => {
  // The clock has to be replaced before the page opens, so that the timers of the page follow
  // `runFor` from the start.
  await page.clock.install()
  await openPanorama(page)
  const isDrawing = async () => (await state(page)).drawing
  await swipe(page, 60)
  // 29 seconds after the drag drawing goes on, and two seconds later, at 31, it has stopped. The
  // limit of half a minute lies in between.
  await page.clock.runFor(29_000)
  expect(await isDrawing()).toBe(true)
  await page.clock.runFor(2000)
  expect(await isDrawing()).toBe(false)
  // The second drag starts the half minute anew.
  await swipe(page, 60)
  expect(await isDrawing()).toBe(true)
  await page.clock.runFor(31_000)
  expect(await isDrawing()).toBe(false)

  const x = () => page.evaluate(() => window.engine.panorama.pose.position.x)
  const before = await x()
  await page.getByRole('button', { name: '旋转' }).click()
  // This is longer than the limit, so without the rotation drawing would have stopped. The changed
  // position shows that the camera really moves.
  await page.clock.runFor(31_000)
  expect(await isDrawing()).toBe(true)
  expect(await x()).not.toBeCloseTo(before, 3)
})

test('the picture follows a drag, more slowly when zoomed in', async ({ page }) => {
  await openPanorama(page)
  // Each pair is a field of view and the angle in radians by which a drag of 80 pixels turns the
  // view. At half the field of view the angle is less than half: 0.13 instead of 0.157.
  for (const [fov, turned] of [
    [90, 0.314],
    [45, 0.13],
  ] as const) {
    await lookTowards(page, DIRECTIONS.ahead!, fov)
    const before = await directionAt(page, 640, 400)
    await page.mouse.move(600, 400)
    await page.mouse.down()
    await page.mouse.move(680, 400, { steps: 4 })
    // The view may still be catching up with the mouse, so the direction is measured after it has
    // come to rest, with the button still down.
    await resting(page)
    const after = await directionAt(page, 640, 400)
    expect(after.angleTo(before)).toBeCloseTo(turned, 2)
    // An angle has no sign, so the side to which the view turns is checked separately.
    expect(after.x).toBeLessThan(before.x)
    await page.mouse.up()
  }
})

test('one wheel step changes the field of view by one degree, also after the engine was opened again', async ({
  page,
}) => {
  await openPanorama(page)
  // Opening the engine again must not leave the old wheel listeners behind. With them one step
  // would change the view by several degrees.
  for (let i = 0; i < 2; i++) {
    await page.getByRole('button', { name: '重启' }).click()
    await page.waitForFunction(() => window.engine.panorama.state.look)
  }
  const fov = () => page.evaluate(() => window.engine.panorama.pose.fov)
  await page.mouse.move(640, 300)
  await page.mouse.wheel(0, -100)
  await expect.poll(fov).toBe(89)
  // From 89 two steps would lead to 91, but the field of view ends at 90.
  await page.mouse.wheel(0, 100)
  await page.mouse.wheel(0, 100)
  await expect.poll(fov).toBe(90)
  await expect(page.locator('canvas')).toHaveCount(1)
})

const SEATS = 101010805
const GREEN_SEATS = 101010818
const SECOND_ROW = 101010905
/**
 * The order matters: `layeredLook` derives the layer keys from it, so the seats at index 1 are
 * `part1`.
 */
const ZONES = [101010402, SEATS, 101010103, SECOND_ROW]
/**
 * The green seats take the place of the other seats and therefore get the same key, `part1`.
 */
const GREEN_ZONES = ZONES.map((id) => (id === SEATS ? GREEN_SEATS : id))

/**
 * Shows the zones and waits until they can be compared. Checking the name of the look alone could
 * be too early, because layers may still be loading.
 */
const showZones = async (page: Page) => {
  await page.getByRole('button', { name: '色区' }).click()
  // Rendering restarts when all layers have loaded.
  await expect.poll(() => state(page)).toMatchObject({ look: 'o_psv_diy', drawing: true })
}

test('a missing face of a zone shows the original interior until it is loaded again', async ({
  page,
  shop,
}) => {
  await openPanorama(page)
  // The picture has to be broken before the zones are shown, since that is when it is requested.
  await shop.break(`${folder}10101/hue/${SEATS}/0/cube5.png`, 404)
  await showZones(page)
  // This face fills the screen.
  await lookTowards(page, DIRECTIONS.down!, 55)
  // The expected look has all zones except the seats, whose missing face lets the original
  // interior show through.
  expect(await difference(page, hueLook(ZONES[0]!, ZONES[2]!, SECOND_ROW))).toBeLessThan(SHARP)
  await expect(page.getByText('图片加载失败')).toBeVisible()
  await page.getByRole('button', { name: '重试' }).click()
  await expect(page.getByText('图片加载失败')).toBeHidden()
  await expect.poll(() => difference(page, hueLook(...ZONES))).toBeLessThan(SHARP)
  // The other faces of the seats have to be there as well, not just the one that was loaded again.
  await lookTowards(page, DIRECTIONS.behind!)
  expect(await difference(page, hueLook(...ZONES))).toBeLessThan(SHARP)
})

test('a color chosen while a missing face is loading appears at once and stays', async ({ page, shop }) => {
  await openPanorama(page)
  const face = `${folder}10101/hue/${SEATS}/0/cube5.png`
  await shop.break(face, 404)
  await showZones(page)
  await lookTowards(page, DIRECTIONS.down!)
  // Set after the first failure, so it catches the request of the retry.
  const held = await shop.hold(face)
  await page.getByRole('button', { name: '重试' }).click()
  await held.arrived()
  expect(await state(page)).toMatchObject({ drawing: true })
  await page.getByRole('button', { name: '松针绿座椅' }).click()
  // Used twice: while the old face is still on its way, and again after it has arrived. The second
  // check shows that the late picture doesn't cover the new color.
  const isGreen = () => expect.poll(() => difference(page, hueLook(...GREEN_ZONES))).toBeLessThan(SHARP)
  await isGreen()
  await held.release()
  await expect(page.getByText('加载中')).toHaveCount(0)
  await isGreen()
})

test('a zone color with a missing face changes nothing, whichever face is missing', async ({
  page,
  shop,
}) => {
  await openPanorama(page)
  await showZones(page)
  await lookTowards(page, DIRECTIONS.down!)
  const toGreen = page.getByRole('button', { name: '松针绿座椅' })
  const face = (n: string) => `${folder}10101/hue/${GREEN_SEATS}/0/cube${n}.png`

  // First case: face 5 fails while face 2 is held back, so the color is incomplete before its
  // other pictures are all there.
  await shop.break(face('5'), 404)
  const others = await shop.hold(face('2'))
  await toGreen.click()
  await others.arrived()
  await others.release()
  await expect(page.getByText('图片加载失败')).toBeVisible()
  expect(await difference(page, hueLook(...ZONES))).toBeLessThan(SHARP)

  // The old message has to be gone, otherwise it would satisfy the check after the next click.
  await expect(page.getByText('图片加载失败')).toBeHidden()
  // Second case: face 5 fails last. The first attempt sent six requests to the shop. In the second
  // one face 5 is caught here in the browser and only five reach the shop, which makes 11.
  await page.route(`**/${face('5')}`, async (route) => {
    await shop.requests(face('*'), 11)
    await page.waitForLoadState('networkidle')
    await route.fulfill({ status: 404 })
  })
  await toGreen.click()
  await expect(page.getByText('图片加载失败')).toBeVisible()
  expect(await difference(page, hueLook(...ZONES))).toBeLessThan(SHARP)

  // Without the route face 5 loads normally, and the same color that failed twice has to appear.
  await page.unrouteAll()
  await toGreen.click()
  await expect.poll(() => difference(page, hueLook(...GREEN_ZONES))).toBeLessThan(SHARP)
})

test('a look without high-resolution pictures stays unchanged', async ({ page, shop }) => {
  await openPanorama(page)
  await showZones(page)
  // Broken only after the zones are on the screen, so the failure hits the high-resolution picture
  // and not the layers.
  await shop.break(`${folder}10101/hue/${SEATS}/0/cube2.png`, 404)
  await page.getByRole('button', { name: '高清' }).click()
  await expect(page.getByText('加载失败,数据缺失')).toBeVisible()
  await lookTowards(page, DIRECTIONS.behind!)
  await expect.poll(() => difference(page, hueLook(...ZONES))).toBeLessThan(SHARP)
})

test('the layers are there again after the high-resolution picture, also without a network', async ({
  page,
}) => {
  await openPanorama(page)
  await showZones(page)
  await lookTowards(page, DIRECTIONS.down!)
  await page.getByRole('button', { name: '高清' }).click()
  // The change has to be complete before the network goes away, otherwise its own downloads would
  // fail.
  await expect.poll(async () => (await state(page)).look).toBe('o_compose_psv')
  await page.context().setOffline(true)
  // Nothing can be downloaded now, so the layers have to come from what the page has kept.
  await showZones(page)
  expect(await difference(page, hueLook(...ZONES))).toBeLessThan(SHARP)
})

/**
 * The engine adds the number of the face and the type to the prefix, as in `cube5.png`.
 */
const zoneFaces = (shop: Shop, id: number): Faces => ({
  prefix: `${shop.origin}/${folder}10101/hue/${id}/0/cube`,
  type: 'png',
})
/**
 * Describes the original interior with zones on top, in the order given. The keys are `part0`,
 * `part1` and so on, and `swapLayers` finds the layer to replace by its key.
 */
const layeredLook = (shop: Shop, zones = ZONES) => ({
  base: `${shop.origin}/${folder}interior/1011/0/cube_`,
  layers: zones.map((id, i) => ({ key: `part${i}`, ...zoneFaces(shop, id) })),
})
/** Merges the zones into one picture per face. */
async function showMerged(page: Page, look: LayeredLook) {
  // The look is passed as an argument because the function runs in the page and can't reach
  // variables of the test.
  expect(await page.evaluate((look) => window.engine.showLayers(look, { isMerged: true }), look)).toBe(true)
  expect((await state(page)).look).toBe('ios_diy_mesh')
}

test('a merged look is there again after the high-resolution picture, also without a network', async ({
  page,
  shop,
}) => {
  await openPanorama(page)
  await showMerged(page, layeredLook(shop))
  await lookTowards(page, DIRECTIONS.down!)
  // It carries the key of the seats, so it replaces them and adds no further layer.
  const seats = { key: 'part1', ...zoneFaces(shop, GREEN_SEATS) }
  expect(await page.evaluate((seats) => window.engine.swapLayers([seats]), seats)).toBe(true)
  const look = layeredLook(shop, GREEN_ZONES)
  expect(await page.evaluate((look) => window.engine.composeHd(look, '6k'), look)).toBe(true)
  await page.context().setOffline(true)
  // The look includes the swapped color. Offline this works only if the pictures of the swap were
  // kept along with those of the first look.
  await showMerged(page, look)
  expect(await difference(page, hueLook(...GREEN_ZONES))).toBeLessThan(SHARP)
})

test('in merged mode a missing color does not spoil the next swap, and a color chosen during a retry stays', async ({
  page,
  shop,
}) => {
  await openPanorama(page)
  const swap = (key: string, id: number) =>
    page.evaluate((layer) => window.engine.swapLayers([layer]), { key, ...zoneFaces(shop, id) })
  await showMerged(page, layeredLook(shop))
  // There are no pictures for this id, so the swap fails and the look stays as it was.
  expect(await swap('part0', 404)).toBe(false)
  await expect(page.getByText('加载失败,数据缺失')).toBeVisible()
  // A lost response doesn't mean that a color is missing.
  const isMissing = () =>
    page.evaluate((layer) => window.engine.isMissing(layer), { key: 'part0', ...zoneFaces(shop, 404) })
  expect(await isMissing()).toBe(true)
  // With status 503 the server has failed, but the picture may exist, so the color must not be
  // reported as missing.
  await shop.break(`${folder}10101/hue/404/0/cube4.png`, 503)
  expect(await isMissing()).toBe(false)
  expect(await swap('part1', GREEN_SEATS)).toBe(true)
  await lookTowards(page, DIRECTIONS.down!)
  const isGreen = async () => expect(await difference(page, hueLook(...GREEN_ZONES))).toBeLessThan(SHARP)
  await isGreen()

  // A color that is chosen during a retry stays, too.
  expect(await swap('part1', SEATS)).toBe(true)
  // All layers now have gaps, so the retry has something to load.
  await losePictures(page)
  const held = await shop.hold(`${folder}10101/hue/${ZONES[0]}/0/cube5.png`)
  // The retry isn't awaited, because one of its pictures is held and the swap has to happen in the
  // meantime.
  const retry = page.evaluate(() => window.engine.panorama.fillGaps())
  await held.arrived()
  expect(await swap('part1', GREEN_SEATS)).toBe(true)
  await held.release()
  // The check has to follow the end of the retry, when its late pictures could have replaced the
  // green seats.
  await retry
  await isGreen()
})

test('a packed look shows the same picture again, including hidden layers', async ({ page, shop }) => {
  await openPanorama(page)
  await showZones(page)
  const picture = () => page.evaluate(() => window.engine.snapshot('cover'))
  const whole = await picture()
  await page.evaluate(() => window.engine.showLayer('hue_imgs8', false))
  // The snapshot still contains the hidden layer, while the screen, checked next, doesn't.
  expect(await picture()).toBe(whole)
  await lookTowards(page, DIRECTIONS.behind!)
  expect(await difference(page, hueLook(ZONES[0]!, ZONES[2]!, SECOND_ROW))).toBeLessThan(SHARP)
  const archive = await page.evaluate(async () => {
    const archive = await window.engine.packLook('15/96/0/', '6k')
    // Only plain data can be returned from the page, so the archive travels as base64 text. The
    // text is built byte by byte, because passing all bytes as arguments of one call could exceed
    // the limit of the browser.
    const bytes = new Uint8Array(await (archive as Blob).arrayBuffer())
    let text = ''
    for (const byte of bytes) text += String.fromCharCode(byte)
    return btoa(text)
  })
  const files = Object.entries(unzipSync(Buffer.from(archive, 'base64')))
  // Names that end with a slash are folders. The archive has an entry for each level of the path.
  expect(files.filter(([name]) => name.endsWith('/')).map(([name]) => name)).toEqual([
    '15/',
    '15/96/',
    '15/96/0/',
  ])
  // Takes in the low-resolution faces and the tiles. A missing or wrongly named picture changes
  // the count.
  const pictures = files.filter(([name]) => /^15\/96\/0\/(vague_\d|cube_\d_\d_\d)\.jpg$/.test(name))
  expect(pictures).toHaveLength(390)
  // The unpacked files are put into the shop, so the page can open them like the pictures of any
  // scheme.
  await Promise.all(
    pictures.map(([name, body]) => shop.store(`uploads/images/share/${name}`, Buffer.from(body))),
  )

  const saved = `${shop.origin}/uploads/images/share/15/96/0/`
  await page.evaluate(
    (saved) => window.engine.swap({ img_path: `${saved}cube_`, img_vague: `${saved}vague_` }),
    saved,
  )
  expect((await state(page)).look).toBe('o_psv')
  // Looking behind matters here, because that is where the hidden seats were missing on the
  // screen.
  for (const direction of [DIRECTIONS.ahead!, DIRECTIONS.behind!]) {
    await lookTowards(page, direction)
    await page.evaluate(() => window.engine.panorama.loadVisibleTiles())
    expect(await difference(page, hueLook(...ZONES))).toBeLessThan(SHARP)
  }
})

test('packing a look fails if a picture is missing, and stops when it is cancelled', async ({
  page,
  shop,
}) => {
  await openPanorama(page)
  await showZones(page)
  const seats = `${folder}10101/hue/${SEATS}/0/cube`
  // A missing picture of the original interior and one of a zone have different messages.
  for (const [file, message] of [
    [`${folder}interior/1011/0/cube_3.jpg`, '加载失败,底图缺失'],
    [`${seats}4.png`, '加载失败,数据缺失'],
  ] as const) {
    await shop.break(file, 404)
    expect(await page.evaluate(() => window.engine.packLook('1/', '6k'))).toBe(false)
    await expect(page.getByText(message)).toBeVisible()
  }

  // Two held pictures keep the packing busy until it is cancelled.
  const pictures = await shop.hold(`${seats}*`, 2)
  // The signal exists only inside the page, so an event in the page triggers it. The call isn't
  // awaited, because it ends only after that event.
  const packing = page.evaluate(() => {
    const wanted = new AbortController()
    addEventListener('stop packing', () => wanted.abort())
    return window.engine.packLook('1/', '6k', wanted.signal)
  })
  await pictures.arrived(2)
  // The workers of the failed attempts may still be terminating.
  await expect.poll(() => page.workers()).toHaveLength(2)
  await page.evaluate(() => dispatchEvent(new Event('stop packing')))
  expect(await packing).toBe(false)
  // Cancelling has to end the workers by itself. The pictures are released only afterwards, so
  // their arrival can't be what ended them.
  await expect.poll(() => page.workers()).toHaveLength(0)
  await pictures.release()
})

// Runs the same test twice, the second time in a browser that seems to offer no WebGL on an
// `OffscreenCanvas`.
for (const isOld of [false, true])
  test(`the original interior is shown beside the look and rotates with it${isOld ? ', also without WebGL in workers' : ''}`, async ({
    page,
  }) => {
    if (isOld)
      await page.addInitScript(() => {
        // The original method is kept for 2D contexts, which have to go on working. For any other
        // kind the page gets null, as from a browser that doesn't support it.
        const { getContext } = OffscreenCanvas.prototype
        OffscreenCanvas.prototype.getContext = function (this: OffscreenCanvas, kind: '2d') {
          return kind === '2d' ? getContext.call(this, kind) : null
        } as typeof getContext
      })
    await openPanorama(page)
    await page.getByRole('button', { name: '对比' }).click()
    await expect(page.locator('canvas')).toHaveCount(2)
    await expect(page.getByText('加载中')).toBeHidden()
    // The original interior is drawn by one worker, or by none where that isn't possible.
    expect(page.workers()).toHaveLength(isOld ? 0 : 1)
    // A drag on the original interior rotates the look as well.
    await page.mouse.move(200, 300)
    await page.mouse.down()
    await page.mouse.move(500, 350, { steps: 6 })
    await page.mouse.up()
    // An empty look stands for the interior without a scheme, which fills the left half.
    await expect
      .poll(() => difference(page, {}, { left: 0, width: 640 }), { message: 'bare half' })
      .toBeLessThan(SHARP)
    expect(await difference(page, schemeLook(CARAMEL), { left: 640, width: 640 })).toBeLessThan(SOFT)

    await page.getByRole('button', { name: '对比' }).click()
    await expect(page.locator('canvas')).toHaveCount(1)
    // Closing the comparison has to end its worker as well.
    expect(page.workers()).toHaveLength(0)
    expect(await difference(page, schemeLook(CARAMEL))).toBeLessThan(SOFT)
  })

test('without an original interior the compare view doesn’t open', async ({ page, shop }) => {
  await openPanorama(page)
  // The picture is broken after the page has opened, so only the comparison misses it.
  await shop.break(`${folder}interior/1011/0/cube_3.jpg`, 404)
  await page.getByRole('button', { name: '对比' }).click()
  await expect(page.getByText('该方案暂无对比数据')).toBeVisible()
  await expect(page.locator('canvas')).toHaveCount(1)
})

test('a shifted picture loads its visible tiles without a drag, and snapshots aren’t shifted', async ({
  page,
}) => {
  await openPanorama(page)
  const snapshot = () => page.evaluate(() => window.engine.snapshot('share'))
  const pixelsAt = async (x: number) => {
    const picture = await page.screenshot({ clip: { x, y: 100, width: 600, height: 400 } })
    return sharp(picture).removeAlpha().raw().toBuffer()
  }
  // Taken before the shift, to be compared with a snapshot after it.
  const poster = await snapshot()
  const { loadedTiles: before } = await state(page)
  await resting(page)
  const middle = await pixelsAt(240)

  // Moves the picture 400 pixels to the right: what began at 240 now begins at 640, where the next
  // comparison looks.
  await page.evaluate(() => window.engine.setPictureShift(400))
  await expect.poll(async () => (await state(page)).loadedTiles.length).toBeGreaterThan(before.length)
  // The new tiles sharpen the picture bit by bit, so this is repeated until less than one percent
  // of the values differ by more than 24.
  await expect
    .poll(async () => {
      const moved = await pixelsAt(640)
      return moved.filter((value, i) => Math.abs(value - middle[i]!) > 24).length / moved.length
    })
    .toBeLessThan(0.01)
  // Comparing with `===` first means that a failure prints only a boolean and not two whole
  // pictures as text.
  expect((await snapshot()) === poster).toBe(true)
})

test('a snapshot has the exact size and high resolution up to its edges', async ({ page }) => {
  await openPanorama(page)
  await page.evaluate(() => window.engine.panorama.loadVisibleTiles())
  const { length } = (await state(page)).loadedTiles
  for (const [size, width, height] of [
    ['share', 1600, 900],
    ['cover', 600, 323],
  ] as const) {
    // The picture is decoded in the page, because its real size is known only then.
    const picture = await page.evaluate(async (size) => {
      const image = new Image()
      image.src = await window.engine.snapshot(size)
      await image.decode()
      document.body.append(image)
      image.style.cssText = 'position:fixed;inset:0;width:1280px;height:720px;z-index:9'
      return [image.naturalWidth, image.naturalHeight]
    }, size)
    expect(picture).toEqual([width, height])
  }
  // After a drag, tiles that are only partly visible aren't loaded.
  expect((await state(page)).loadedTiles.length).toBeGreaterThan(length)
})

test('many looks need no more memory than the first', async ({ page, shop }) => {
  await openPanorama(page)
  // Each round shows a scheme with its tiles, then the layers, then the high-resolution picture,
  // and so replaces every kind of look. With `i % 3` the two rounds of the second call use the
  // schemes 1010101 and 1010102.
  const memoryAfter = (changes: number) =>
    page.evaluate(
      async ([schemes, look, changes]) => {
        const { engine } = window
        for (let i = 0; i < changes; i++) {
          const scheme = `${schemes}${1010101 + (i % 3)}/0/`
          await engine.swap({ img_path: `${scheme}cube_`, img_vague: `${scheme}vague_` })
          await engine.panorama.loadVisibleTiles()
          await engine.showLayers(look)
          await engine.composeHd(look, '6k')
        }
        return engine.panorama.state.memory
      },
      [`${shop.origin}/${folder}10101/`, layeredLook(shop), changes] as const,
    )
  const first = await memoryAfter(1)
  // The first round sets the measure. Anything that a later round doesn't free makes the numbers
  // differ.
  expect(await memoryAfter(2)).toEqual(first)
})

test('the picture is restored after the WebGL context was lost, also without a network', async ({ page }) => {
  const offline = (isOffline: boolean) => page.context().setOffline(isOffline)
  // The network goes first, so nothing can be downloaded while the picture is being restored. The
  // last call waits until that is done.
  const loseOffline = async () => {
    await offline(true)
    await loseContext(page)
    await page.evaluate(() => window.engine.panorama.restored())
  }

  await openPanorama(page)
  await page.evaluate(() => window.engine.panorama.loadVisibleTiles())
  await loseOffline()
  const soft = await difference(page, schemeLook(CARAMEL))
  expect(soft).toBeLessThan(SOFT)
  // Only the low-resolution picture comes back without a network. The tiles are gone and follow
  // once it is connected again.
  expect((await state(page)).loadedTiles).toEqual([])
  await offline(false)
  await expect.poll(() => difference(page, schemeLook(CARAMEL))).toBeLessThan(SHARP)

  await showZones(page)
  await lookTowards(page, DIRECTIONS.behind!)
  await loseOffline()
  expect(await difference(page, hueLook(...ZONES))).toBeLessThan(SHARP)
  await offline(false)

  await page.getByRole('button', { name: '高清' }).click()
  await expect.poll(async () => (await state(page)).look).toBe('o_compose_psv')
  await loseOffline()
  expect(await difference(page, hueLook(...ZONES))).toBeLessThan(SHARP)
  await offline(false)

  await page.getByRole('button', { name: '对比' }).click()
  await expect(page.locator('canvas')).toHaveCount(2)
  await expect(page.getByText('加载中')).toBeHidden()
  // With a network both halves have to come back, the look on the right and the original interior
  // on the left.
  await loseContext(page)
  await expect.poll(() => difference(page, hueLook(...ZONES), { left: 640, width: 640 })).toBeLessThan(SHARP)
  await expect.poll(() => difference(page, {}, { left: 0, width: 640 })).toBeLessThan(SHARP)
  // Without a network the original interior can't be loaded again.
  await loseOffline()
  // The comparison closes and leaves the look alone, filling the whole width.
  await expect(page.locator('canvas')).toHaveCount(1)
  expect(await difference(page, hueLook(...ZONES))).toBeLessThan(SHARP)
})

test('a color and a snapshot that are wanted while the WebGL context is lost arrive complete', async ({
  page,
}) => {
  await openPanorama(page)
  await showZones(page)
  await lookTowards(page, DIRECTIONS.down!)
  const snapshot = () => page.evaluate(() => window.engine.snapshot('cover'))
  const before = await snapshot()

  const restoreContext = await dropContext(page)
  // Requested while there is no context, and awaited only after it is back. It must wait for the
  // restored picture and not return an empty one.
  const early = snapshot()
  await restoreContext()
  expect((await early) === before).toBe(true)

  const restoreAgain = await dropContext(page)
  // The color is chosen while nothing can be drawn, and must not get lost when the context
  // returns.
  await page.getByRole('button', { name: '松针绿座椅' }).click()
  await restoreAgain()
  await expect.poll(() => difference(page, hueLook(...GREEN_ZONES))).toBeLessThan(SHARP)
})

/** Loses the WebGL context while pictures can't be decoded again. "重试" works afterwards. */
async function losePictures(page: Page) {
  // Keeps a reference to the real function in the page, so that it can be put back later.
  const decode = await page.evaluateHandle(() => window.createImageBitmap)
  const restoreContext = await dropContext(page)
  // The replacement has to be in place before the context returns, because that is when the
  // pictures are decoded again.
  await page.evaluate(() => {
    window.createImageBitmap = () => Promise.reject(new Error('not enough memory'))
  })
  await restoreContext()
  await expect(page.getByText('图片加载失败')).toBeVisible()
  // Without the real function a later retry would fail as well.
  await page.evaluate((decode) => void (window.createImageBitmap = decode), decode)
}

test('pictures that can’t be decoded again after the WebGL context was lost can be downloaded again', async ({
  page,
}) => {
  await openPanorama(page)
  await showZones(page)
  await lookTowards(page, DIRECTIONS.behind!)
  await losePictures(page)
  // The kept pictures are of no use here, so the retry has to bring every zone back.
  await page.getByRole('button', { name: '重试' }).click()
  await expect.poll(() => difference(page, hueLook(...ZONES))).toBeLessThan(SHARP)
  await expect(page.getByText('图片加载失败')).toBeHidden()
})

test('a snapshot of a rotating view has the wanted camera pose', async ({ page, shop }) => {
  await openPanorama(page)
  const pose = { position: { x: 0.7, y: -0.6, z: 0.9 }, fov: 90 }
  const snapshot = () => page.evaluate((pose) => window.engine.snapshot('cover', { pose }), pose)
  await page.getByRole('button', { name: '旋转' }).click()
  // Slow tiles make the snapshot wait while the rotation goes on. A camera that moved in the
  // meantime would change the picture.
  await shop.delay(tiles(CARAMEL), 1000, 6)
  const rotating = await snapshot()
  await page.getByRole('button', { name: '旋转' }).click()
  // With the rotation stopped, the same pose has to give exactly the same picture.
  expect((await snapshot()) === rotating).toBe(true)
})

test('a mask that had loaded when the WebGL context was lost lies over the interior', async ({
  page,
  shop,
}) => {
  await openPanorama(page)
  const scheme = `${folder}10101/${WINE}/0/`
  const mask = `${folder}10101/hue/${GREEN_SEATS}/0/cube`
  const interior = await shop.hold(`${scheme}vague_*`, 6)
  // Not awaited, because it ends only when the held interior has arrived.
  const started = page.evaluate(
    ([scheme, mask]) =>
      window.engine.start({ img_path: `${scheme}cube_`, img_vague: `${scheme}vague_`, mask }),
    [`${shop.origin}/${scheme}`, `${shop.origin}/${mask}`] as const,
  )
  await interior.arrived(6)
  // The requests for the mask have to be made before the context is lost, while the interior is
  // still held. This gives the order that the test is about.
  await shop.requests(`${mask}*`, 6)
  await loseContext(page)
  await interior.release()
  expect(await started).toBe('shown')
  await lookTowards(page, DIRECTIONS.down!)
  await page.evaluate(() => window.engine.panorama.loadVisibleTiles())
  // The expected look is the scheme with the green seats laid over it.
  expect(await difference(page, { ...schemeLook(WINE), ...hueLook(GREEN_SEATS) })).toBeLessThan(SHARP)
})

test('the interior opens even if the WebGL context was lost before the engine had loaded', async ({
  page,
}) => {
  let sendScript = () => {}
  const script = new Promise<void>((resolve) => (sendScript = resolve))
  await page.route('**/three-*.js', (route) => script.then(() => route.continue()))
  await page.goto('/static/oViewer.html')
  await expect(page.locator('canvas')).toBeVisible()
  // The returned function, which would restore the context, isn't called here. The engine has to
  // get to a picture without it.
  await dropContext(page)
  sendScript()
  await page.waitForFunction(() => window.engine?.panorama.state.look)
  expect(await difference(page, schemeLook(CARAMEL))).toBeLessThan(SOFT)
})
