/**
 * Benchmark: compares the panorama engine with a general-purpose viewer. Both show the same view of the sample car over a
 * simulated shop network. Then it prints the memory use after a thousand color schemes. `benchCar` does the same for the
 * car engine.
 */
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser } from '@playwright/test'
import type { InteriorEngine } from '../src/engine/panorama/interiorEngine'
import { benchCar } from './benchCar'
import { drag, frameMs, openBench, printComparison } from './benchTools'
import { buildIfStale } from './buildIfStale'
import { findChromium } from './chromium.mjs'
import { openShop } from './openShop'
import { serveApp } from './serveApp'

const ROUNDS = 3
const SCHEMES = [1010101, 1010102, 1010103]
const viewer = createRequire(import.meta.url).resolve('marzipano/dist/marzipano.js')

declare global {
  interface Window {
    engine: InteriorEngine
  }
}

/** Runs in the page of the panorama engine: defines how to load a scheme and how to wait for its tiles. */
function setUpEngine() {
  window.bench.tilesLoaded = async () => {
    await window.engine.panorama.loadVisibleTiles()
    return performance.now()
  }
  window.bench.change = async (folder) => {
    await window.engine.swap({ img_path: `${folder}cube_`, img_vague: `${folder}vague_` })
  }
}

/** Runs in the viewer's page. Pictures, start view and field of view are the same; the low-resolution faces are its first level. */
function setUpViewer(folder: string) {
  /* eslint-disable @typescript-eslint/no-explicit-any -- The library has no types. */
  const { Marzipano } = window as any
  const viewer = new Marzipano.Viewer(document.querySelector('div'))
  const levels = [
    { tileSize: 512, size: 512, fallbackOnly: true },
    { tileSize: 256, size: 2048 },
  ]
  let isStable = false
  viewer.stage().addEventListener('renderComplete', (stable: boolean) => (isStable = stable))

  const show = (folder: string) => {
    const source = new Marzipano.ImageUrlSource((tile: { face: string; x: number; y: number; z: number }) => {
      const face = 'frblud'.indexOf(tile.face)
      // Our files of ceiling and floor are rotated by 180 degrees.
      const [x, y] = face < 4 ? [tile.x, tile.y] : [7 - tile.x, 7 - tile.y]
      return { url: `${folder}${tile.z ? `cube_${face}_${y}_${x}` : `vague_${face}`}.jpg` }
    })
    const view = new Marzipano.RectilinearView({ yaw: 0, pitch: 0.466, fov: Math.PI / 2 })
    const geometry = new Marzipano.CubeGeometry(levels)
    const previous = viewer.scene()
    if (previous) view.setParameters(previous.view().parameters())
    viewer.createScene({ source, geometry, view, pinFirstLevel: true }).switchTo({ transitionDuration: 0 })
    if (previous) viewer.destroyScene(previous)
    isStable = false
  }
  window.bench.tilesLoaded = async () => {
    let stableSinceMs = 0
    // After a drag the view keeps turning for a while and loads further tiles, so wait until it is stable for 500 ms.
    while (!stableSinceMs || performance.now() - stableSinceMs < 500) {
      await new Promise((resolve) => requestAnimationFrame(resolve))
      stableSinceMs = isStable ? stableSinceMs || performance.now() : 0
    }
    return stableSinceMs
  }
  window.bench.change = async (folder) => show(folder)
  show(folder)
}

const measures = {
  firstPicture: 'first picture, from the page’s start (ms)',
  afterDrag: 'all tiles loaded after a drag (ms)',
  afterChange: 'all tiles loaded after another scheme (ms)',
  frame: 'main thread per frame while turning (ms)',
  requests: 'pictures fetched',
  kilobytes: 'kilobytes fetched',
}
type Result = Record<keyof typeof measures, number>

async function measure(browser: Browser, address: string, folders: string[], setUp?: () => void) {
  const { page, session } = await openBench(browser)
  const pictures = new Set<string>()
  let bytes = 0
  session.on('Network.responseReceived', ({ requestId, response }) => {
    if (response.url.startsWith(new URL(folders[0]!).origin)) pictures.add(requestId)
  })
  session.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    if (pictures.has(requestId)) bytes += encodedDataLength
  })

  await page.goto(address)
  await page.waitForFunction(() => window.bench.firstPictureMs)
  if (setUp) await page.evaluate(setUp)
  const firstPicture = await page.evaluate(() => window.bench.firstPictureMs)
  await page.evaluate(() => window.bench.tilesLoaded())

  await drag(page, 400, 20)
  const afterDrag = await page.evaluate(
    async () => (await window.bench.tilesLoaded()) - window.bench.releasedMs,
  )
  const afterChange = await page.evaluate(async (folder) => {
    const startMs = performance.now()
    await window.bench.change(folder)
    return (await window.bench.tilesLoaded()) - startMs
  }, folders[1]!)

  const frame = await frameMs(page, session)
  await page.close()
  return { firstPicture, afterDrag, afterChange, frame, requests: pictures.size, kilobytes: bytes / 1000 }
}

async function printMemory(browser: Browser, address: string, folders: string[]) {
  const page = await browser.newPage({ viewport: { width: 320, height: 200 } })
  const session = await page.context().newCDPSession(page)
  await page.goto(address)
  await page.waitForFunction(() => window.engine?.panorama.state.look)
  console.log('\nschemes shown   textures   geometries   heap (MB)')
  let shown = 0
  for (const until of [1, 100, 1000]) {
    const { textures, geometries } = await page.evaluate(
      async ([folders, from, until]) => {
        for (let i = from; i < until; i++) {
          const folder = folders[i % folders.length]!
          await window.engine.swap({ img_path: `${folder}cube_`, img_vague: `${folder}vague_` })
          if (i % 10 === 9 || i + 1 === until) await window.engine.panorama.loadVisibleTiles()
        }
        return window.engine.panorama.state.memory
      },
      [folders, shown, until] as const,
    )
    shown = until
    await session.send('HeapProfiler.collectGarbage')
    const { usedSize } = await session.send('Runtime.getHeapUsage')
    const columns = [until, textures, geometries, (usedSize / 1e6).toFixed(1)]
    console.log(columns.map((value, i) => String(value).padStart([13, 11, 13, 12][i]!)).join(''))
  }
  await page.close()
}

const folder = mkdtempSync(join(tmpdir(), 'bench-'))
await buildIfStale()
const shop = await openShop({ stateFolder: join(folder, 'shop') })
copyFileSync(viewer, join(folder, 'viewer.js'))
const [app, viewerApp] = await Promise.all(
  ['dist', folder].map((folder) => serveApp({ port: 0, settings: shop.settings, folder })),
)
const browser = await chromium.launch({
  executablePath: findChromium(),
  args: [
    '--use-angle=swiftshader',
    '--enable-unsafe-swiftshader',
    '--ignore-gpu-blocklist',
    // Otherwise Chromium would remove the previous, blank page one second later and disturb the measurement.
    '--disable-features=DelayLayerTreeViewDeletionOnLocalSwap',
  ],
})
try {
  const folders = SCHEMES.map((id) => `${shop.origin}/uploads/images/product/101/10101/${id}/0/`)
  // Both pages open the first view when they load.
  writeFileSync(
    join(folder, 'index.html'),
    `<!doctype html><div style="position:fixed;inset:0"></div><script src="viewer.js"></script>
    <script>(${String(setUpViewer)})("${folders[0]!}")</script>`,
  )
  const enginePage = `${app!.origin}/static/oViewer.html`
  const ours: Result[] = []
  const theirs: Result[] = []
  // The first round isn't counted, because the shop still draws the pictures.
  for (let round = 0; round <= ROUNDS; round++) {
    const results = [
      await measure(browser, enginePage, folders, setUpEngine),
      await measure(browser, `${viewerApp!.origin}/`, folders),
    ] as const
    if (!round) continue
    ours.push(results[0])
    theirs.push(results[1])
  }
  printComparison(measures, ours, theirs)
  await printMemory(browser, enginePage, folders)
  await benchCar(browser, shop.origin, app!.origin, folder, viewerApp!.origin)
} finally {
  await browser.close()
  rmSync(folder, { recursive: true, force: true })
}
process.exit()
