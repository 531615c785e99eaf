/** What the measurements of panorama and car have in common. */
import type { Browser, CDPSession, Page } from '@playwright/test'

/** A shop's network. */
const NETWORK = { latency: 30, downloadThroughput: 20e6 / 8, uploadThroughput: 20e6 / 8, offline: false }

export interface Bench {
  frames: number
  firstPictureMs: number
  releasedMs: number
  /** The moment at which the last tile in view had come. */
  sharp(): Promise<number>
  change(folder: string): Promise<void>
}
declare global {
  interface Window {
    bench: Bench
  }
}

/** Counts frames and notes when one first covers the whole view. */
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
  let isFrameOpen = false
  let cutWidth = 0
  const drawn = (gl: WebGLRenderingContext) => {
    // A single pixel only has the graphics card ready.
    const isTrial = cutWidth === 1 && gl.isEnabled(gl.SCISSOR_TEST)
    const isOnScreen = !gl.getParameter(gl.FRAMEBUFFER_BINDING)
    if (isFrameOpen || isTrial || !isOnScreen) return
    isFrameOpen = true
    queueMicrotask(() => {
      isFrameOpen = false
      bench.frames++
      if (!bench.firstPictureMs && isCovered(gl)) bench.firstPictureMs = performance.now()
    })
  }
  for (const { prototype } of [WebGLRenderingContext, WebGL2RenderingContext]) {
    const { drawElements, drawArrays, scissor } = prototype
    // Asking the graphics card for it would wait for all that was drawn before.
    prototype.scissor = function (...box) {
      scissor.apply(this, box)
      cutWidth = box[2]
    }
    prototype.drawElements = function (...call) {
      drawElements.apply(this, call)
      drawn(this)
    }
    prototype.drawArrays = function (...call) {
      drawArrays.apply(this, call)
      drawn(this)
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

/** A page of a tablet's size on the shop's network, whose frames are counted. */
export async function openBench(browser: Browser) {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  const session = await page.context().newCDPSession(page)
  await session.send('Network.enable')
  await session.send('Performance.enable')
  await session.send('Network.emulateNetworkConditions', NETWORK)
  // The compiler wraps functions in a helper that the page doesn't have.
  await page.addInitScript('globalThis.__name = (it) => it')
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

async function busyMs(session: CDPSession) {
  const { metrics } = await session.send('Performance.getMetrics')
  return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
}

/** Work of the main thread for each frame while the view turns. */
export async function frameMs(page: Page, session: CDPSession, steps = 100) {
  const frames = () => page.evaluate(() => window.bench.frames)
  const before = { ms: await busyMs(session), frames: await frames() }
  await drag(page, 300, steps)
  return ((await busyMs(session)) - before.ms) / ((await frames()) - before.frames)
}

const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!

/** One line for each measure: the middle results of both sides, and how they compare. */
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
