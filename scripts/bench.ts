/**
 * Opens the same view of the sample car in the panorama engine and in a general-purpose viewer, over a
 * network like a shop's, and prints how they compare; then what a thousand colour schemes cost in memory.
 */
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser, type CDPSession, type Page } from '@playwright/test'
import type { InteriorEngine } from '../src/engine/panorama/interiorEngine'
import { buildIfStale } from './buildIfStale'
import { findChromium } from './chromium.mjs'
import { openShop } from './openShop'
import { serveApp } from './serveApp'

const ROUNDS = 3
const NETWORK = { latency: 30, downloadThroughput: 20e6 / 8, uploadThroughput: 20e6 / 8, offline: false }
const SCHEMES = [1010101, 1010102, 1010103]
const viewer = createRequire(import.meta.url).resolve('marzipano/dist/marzipano.js')

interface Bench {
  frames: number
  firstPictureMs: number
  releasedMs: number
  /** The moment at which the last tile in view had come. */
  sharp(): Promise<number>
  change(folder: string): Promise<void>
}
declare global {
  interface Window {
    engine: InteriorEngine
    bench: Bench
  }
}

/** Counts frames and notes when one first covers the whole view. Both viewers draw with this call. */
function watchFrames() {
  const bench = { frames: 0, firstPictureMs: 0, releasedMs: 0 } as Bench
  window.bench = bench
  addEventListener('pointerup', () => (bench.releasedMs = performance.now()), true)

  const isCovered = (gl: WebGLRenderingContext) => {
    const pixel = new Uint8Array(4)
    return [0.1, 0.3, 0.5, 0.7, 0.9].every((x) => {
      const place = [x * gl.drawingBufferWidth, gl.drawingBufferHeight / 2] as const
      gl.readPixels(...place, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel)
      return pixel[3] === 255 && pixel[0]! + pixel[1]! + pixel[2]! < 765
    })
  }
  for (const { prototype } of [WebGLRenderingContext, WebGL2RenderingContext]) {
    const draw = prototype.drawElements
    let isFrameOpen = false
    prototype.drawElements = function (...call) {
      draw.apply(this, call)
      if (isFrameOpen) return
      isFrameOpen = true
      queueMicrotask(() => {
        isFrameOpen = false
        bench.frames++
        if (!bench.firstPictureMs && isCovered(this)) bench.firstPictureMs = performance.now()
      })
    }
  }
}

/** Buttons and busy mark of the page would be drawn along; the other viewer has none. */
function hideControls() {
  const style = Object.assign(document.createElement('style'), {
    textContent: 'nav, [role=status] { display: none !important }',
  })
  document.addEventListener('readystatechange', () => document.head.append(style), { once: true })
}

function driveEngine() {
  window.bench.sharp = async () => {
    await window.engine.panorama.sharpen()
    return performance.now()
  }
  window.bench.change = async (folder) => {
    await window.engine.swap({ img_path: `${folder}cube_`, img_vague: `${folder}vague_` })
  }
}

/** The same pictures, first view and field of view; the reduced faces are the viewer's coarse level. */
function driveViewer(folder: string) {
  /* eslint-disable @typescript-eslint/no-explicit-any -- It comes without types. */
  const { Marzipano } = window as any
  const viewer = new Marzipano.Viewer(document.querySelector('div'))
  const levels = [
    { tileSize: 512, size: 512, fallbackOnly: true },
    { tileSize: 256, size: 2048 },
  ]
  let isSharp = false
  viewer.stage().addEventListener('renderComplete', (stable: boolean) => (isSharp = stable))

  const show = (folder: string) => {
    const source = new Marzipano.ImageUrlSource((tile: { face: string; x: number; y: number; z: number }) => {
      const face = 'frblud'.indexOf(tile.face)
      // Ceiling and floor lie the other way round in our files.
      const [x, y] = face < 4 ? [tile.x, tile.y] : [7 - tile.x, 7 - tile.y]
      return { url: `${folder}${tile.z ? `cube_${face}_${y}_${x}` : `vague_${face}`}.jpg` }
    })
    const view = new Marzipano.RectilinearView({ yaw: 0, pitch: 0.466, fov: Math.PI / 2 })
    const geometry = new Marzipano.CubeGeometry(levels)
    const before = viewer.scene()
    if (before) view.setParameters(before.view().parameters())
    viewer.createScene({ source, geometry, view, pinFirstLevel: true }).switchTo({ transitionDuration: 0 })
    if (before) viewer.destroyScene(before)
    isSharp = false
  }
  window.bench.sharp = async () => {
    let sinceMs = 0
    // Let go in motion, it turns on for a while and asks for more tiles.
    while (!sinceMs || performance.now() - sinceMs < 500) {
      await new Promise((resolve) => requestAnimationFrame(resolve))
      sinceMs = isSharp ? sinceMs || performance.now() : 0
    }
    return sinceMs
  }
  window.bench.change = async (folder) => show(folder)
  show(folder)
}

const measures = {
  firstPicture: 'first picture, from the page’s start (ms)',
  afterDrag: 'sharp after a drag (ms)',
  afterChange: 'sharp after another scheme (ms)',
  frame: 'main thread per frame while turning (ms)',
  requests: 'pictures fetched',
  kilobytes: 'kilobytes fetched',
}
type Result = Record<keyof typeof measures, number>

async function drag(page: Page, byPx: number, steps: number) {
  await page.mouse.move(640, 400)
  await page.mouse.down()
  for (let i = 1; i <= steps; i++) {
    await page.mouse.move(640 + (byPx * i) / steps, 400)
    await page.waitForTimeout(12)
  }
  await page.mouse.up()
}

async function busyMs(session: CDPSession) {
  const { metrics } = await session.send('Performance.getMetrics')
  return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
}

async function measure(
  browser: Browser,
  address: string,
  folders: string[],
  drive: (folder: string) => void,
) {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  const session = await page.context().newCDPSession(page)
  await session.send('Network.enable')
  await session.send('Performance.enable')
  await session.send('Network.emulateNetworkConditions', NETWORK)
  const pictures = new Set<string>()
  let bytes = 0
  session.on('Network.responseReceived', ({ requestId, response }) => {
    if (response.url.startsWith(new URL(folders[0]!).origin)) pictures.add(requestId)
  })
  session.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    if (pictures.has(requestId)) bytes += encodedDataLength
  })

  // The compiler wraps functions in a helper that the page doesn't have.
  await page.addInitScript('globalThis.__name = (it) => it')
  await page.addInitScript(watchFrames)
  await page.addInitScript(hideControls)
  await page.goto(address)
  await page.waitForFunction(() => window.engine || 'Marzipano' in window)
  await page.evaluate(drive, folders[0]!)
  await page.waitForFunction(() => window.bench.firstPictureMs)
  const firstPicture = await page.evaluate(() => window.bench.firstPictureMs)
  await page.evaluate(() => window.bench.sharp())

  await drag(page, 400, 20)
  const afterDrag = await page.evaluate(async () => (await window.bench.sharp()) - window.bench.releasedMs)
  const afterChange = await page.evaluate(async (folder) => {
    const startMs = performance.now()
    await window.bench.change(folder)
    return (await window.bench.sharp()) - startMs
  }, folders[1]!)

  const frames = () => page.evaluate(() => window.bench.frames)
  const before = { ms: await busyMs(session), frames: await frames() }
  await drag(page, 300, 100)
  const frame = ((await busyMs(session)) - before.ms) / ((await frames()) - before.frames)
  await page.close()
  return { firstPicture, afterDrag, afterChange, frame, requests: pictures.size, kilobytes: bytes / 1000 }
}

const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!

function printComparison(ours: Result[], theirs: Result[]) {
  console.log(`${''.padEnd(46)}${['engine', 'viewer', 'ratio'].map((title) => title.padStart(9)).join('')}`)
  for (const [key, title] of Object.entries(measures) as [keyof Result, string][]) {
    const [a, b] = [ours, theirs].map((results) => median(results.map((result) => result[key]))) as [
      number,
      number,
    ]
    const digits = key === 'frame' ? 2 : 0
    const columns = [a.toFixed(digits), b.toFixed(digits), (a / b).toFixed(2)]
    console.log(title.padEnd(46) + columns.map((text) => text.padStart(9)).join(''))
  }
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
          if (i % 10 === 9 || i + 1 === until) await window.engine.panorama.sharpen()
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
writeFileSync(
  join(folder, 'index.html'),
  '<!doctype html><div style="position:fixed;inset:0"></div><script src="viewer.js"></script>',
)
const [app, other] = await Promise.all(
  ['dist', folder].map((folder) => serveApp({ port: 0, settings: shop.settings, folder })),
)
const browser = await chromium.launch({
  executablePath: findChromium(),
  args: ['--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--ignore-gpu-blocklist'],
})
try {
  const folders = SCHEMES.map((id) => `${shop.origin}/uploads/images/product/101/10101/${id}/0/`)
  const enginePage = `${app!.origin}/static/oViewer.html`
  const ours: Result[] = []
  const theirs: Result[] = []
  // In the first round the shop still draws the pictures.
  for (let round = 0; round <= ROUNDS; round++) {
    const results = [
      await measure(browser, enginePage, folders, driveEngine),
      await measure(browser, `${other!.origin}/`, folders, driveViewer),
    ] as const
    if (!round) continue
    ours.push(results[0])
    theirs.push(results[1])
  }
  printComparison(ours, theirs)
  await printMemory(browser, enginePage, folders)
} finally {
  await browser.close()
  rmSync(folder, { recursive: true, force: true })
}
process.exit()
