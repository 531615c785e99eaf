/*
 * Cuts a panorama in the browser, uploads it and compares the reopened view with reference looks,
 * then checks that a picture that fails or never arrives ends in a message. The first test
 * overwrites the second scheme's tiles with the first scheme's pictures, so a match with the first
 * look proves the whole way from cutting to display.
 */
import { expect, LOADING_MS, test } from './app'
import { difference, DIRECTIONS, lookTowards, openPanorama, schemeLook, state } from './panoramaView'

test('a panorama that was cut and uploaded shows the same view again', async ({ page, shop, baseURL }) => {
  const key = await shop.signIn('13800000002')
  await page.addInitScript((text) => localStorage.setItem('sessionKey', text), key)
  // On "localhost" a page outside the app uses the browser's storage for its session.
  await page.goto(`${baseURL!.replace('127.0.0.1', 'localhost')}/static/oViewer.html`)
  await page.waitForFunction(() => window.engine?.panorama.state.look)
  // Listening starts before the tap, so that the response can't slip by unnoticed.
  const reopened = page.waitForResponse(/1010102\/0\/cube_0_3_3\.jpg/, { timeout: LOADING_MS })
  await page.getByRole('button', { name: '切图并上传' }).tap()
  await reopened
  // The second scheme now has the pictures of the first one.
  for (const direction of Object.values(DIRECTIONS)) {
    await lookTowards(page, direction)
    await page.evaluate(() => window.engine.panorama.loadVisibleTiles())
    await expect.poll(async () => (await state(page)).loading.length).toBe(0)
    expect(await difference(page, schemeLook(1010101))).toBeLessThan(0.1)
  }
  // The view must also differ from the second scheme's own look. Without this, two similar schemes
  // would pass even if nothing had been uploaded.
  expect(await difference(page, schemeLook(1010102))).toBeGreaterThan(0.1)
})

for (const { what, answers } of [
  { what: 'is missing', answers: true },
  { what: 'never comes', answers: false },
])
  test(`a panorama that ${what} stops the cut with a message`, async ({ page }) => {
    // The clock is replaced before the page loads, so the page's timers run on it and 31 seconds
    // can be skipped below.
    await page.clock.install()
    // A handler that neither fulfills nor continues the route leaves the request open, which plays
    // the picture that never comes.
    await page.route(/view_0\.jpg/, (route) => (answers ? route.fulfill({ status: 404 }) : undefined))
    await openPanorama(page)
    await page.getByRole('button', { name: '切图并上传' }).tap()
    if (!answers) {
      await expect(page.getByText('切割中')).toBeVisible()
      await page.clock.fastForward(31_000)
    }
    await expect(page.getByText('全景图切割失败，请重试')).toBeVisible()
    await expect(page.getByText('切割中')).toBeHidden()
  })
