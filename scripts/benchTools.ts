/** Shared functions of the benchmarks. */
import type { Browser, CDPSession, Page } from '@playwright/test'

/** Simulated network of a shop: 20 Mbit/s. */
const NETWORK = { latency: 30, downloadThroughput: 20e6 / 8, uploadThroughput: 20e6 / 8, offline: false }

export interface Bench {
  frames: number
  firstPictureMs: number
  releasedMs: number
  /** Resolves when all visible tiles are loaded. Returns the time of the last one in ms. */
  tilesLoaded(): Promise<number>
  /** Shows another color scheme. */
  change(folder: string): Promise<void>
}
declare global {
  interface Window {
    bench: Bench
  }
}

/** Runs in the page: counts frames, and measures when a frame first fills the whole view. */
function watchFrames() {
  const bench = { frames: 0, firstPictureMs: 0, releasedMs: 0 } as Bench
  window.bench = bench
  addEventListener('pointerup', () => (bench.releasedMs = performance.now()), true)

  const isCovered = (gl: WebGLRenderingContext) => {
    const pixel = new Uint8Array(4)
    return [0.1, 0.3, 0.5, 0.7, 0.9].every((x) => {
      const position = [x * gl.drawingBufferWidth, gl.drawingBufferHeight / 2] as const
      gl.readPixels(...position, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel)
      return pixel[3] === 255 && pixel[0]! + pixel[1]! + pixel[2]! < 765
    })
  }
  let isFramePending = false
  let scissorWidth = 0
  const countFrame = (gl: WebGLRenderingContext) => {
    // The engine renders a single pixel to compile its shaders. That is no frame.
    const isWarmup = scissorWidth === 1 && gl.isEnabled(gl.SCISSOR_TEST)
    const isOnScreen = !gl.getParameter(gl.FRAMEBUFFER_BINDING)
    if (isFramePending || isWarmup || !isOnScreen) return
    isFramePending = true
    queueMicrotask(() => {
      isFramePending = false
      bench.frames++
      if (!bench.firstPictureMs && isCovered(gl)) bench.firstPictureMs = performance.now()
    })
  }
  for (const { prototype } of [WebGLRenderingContext, WebGL2RenderingContext]) {
    const { drawElements, drawArrays, scissor } = prototype
    // Records the scissor width, because reading it from WebGL would wait for the GPU.
    prototype.scissor = function (...box) {
      scissor.apply(this, box)
      scissorWidth = box[2]
    }
    prototype.drawElements = function (...call) {
      drawElements.apply(this, call)
      countFrame(this)
    }
    prototype.drawArrays = function (...call) {
      drawArrays.apply(this, call)
      countFrame(this)
    }
  }
}

/** Runs in the page: hides buttons and loading indicator, because the viewer has none to render. */
function hideControls() {
  const style = Object.assign(document.createElement('style'), {
    textContent: 'nav, [role=status] { display: none !important }',
  })
  document.addEventListener('readystatechange', () => document.head.append(style), { once: true })
}

/** Opens a page of a tablet's size on the simulated network and counts its frames. */
export async function openBench(browser: Browser) {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  const session = await page.context().newCDPSession(page)
  await session.send('Network.enable')
  await session.send('Performance.enable')
  await session.send('Network.emulateNetworkConditions', NETWORK)
  // tsx wraps functions in calls of `__name`, which the page doesn't have.
  await page.addInitScript('globalThis.__name = (value) => value')
  await page.addInitScript(watchFrames)
  await page.addInitScript(hideControls)
  return { page, session }
}

export async function drag(page: Page, byPx: number, steps: number) {
  await page.mouse.move(640, 400)
  await page.mouse.down()
  for (let i = 1; i <= steps; i++) {
    await page.mouse.move(640 + (byPx * i) / steps, 400)
    await page.waitForTimeout(12)
  }
  await page.mouse.up()
}

/** Total time that the main thread has spent on tasks. */
async function busyMs(session: CDPSession) {
  const { metrics } = await session.send('Performance.getMetrics')
  return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
}

/** Main thread time per frame while the view turns. */
export async function frameMs(page: Page, session: CDPSession, steps = 100) {
  const frames = () => page.evaluate(() => window.bench.frames)
  const before = { ms: await busyMs(session), frames: await frames() }
  await drag(page, 300, steps)
  return ((await busyMs(session)) - before.ms) / ((await frames()) - before.frames)
}

const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!

/** Prints one line for each measure: the medians of both sides and their ratio. */
export function printComparison<Key extends string>(
  measures: Record<Key, string>,
  ours: Record<Key, number>[],
  theirs: Record<Key, number>[],
) {
  console.log(`${''.padEnd(46)}${['engine', 'viewer', 'ratio'].map((title) => title.padStart(9)).join('')}`)
  for (const [key, title] of Object.entries(measures) as [Key, string][]) {
    const [a, b] = [ours, theirs].map((results) => median(results.map((result) => result[key]))) as [
      number,
      number,
    ]
    const digits = key === 'frame' ? 2 : 0
    const columns = [a.toFixed(digits), b.toFixed(digits), (a / b).toFixed(2)]
    console.log(title.padEnd(46) + columns.map((text) => text.padStart(9)).join(''))
  }
}
