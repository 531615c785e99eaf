/** Benchmark: compares the car engine with a general-purpose 3D viewer, then prints the GPU memory after many changes. */
import { cpSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { Browser, Page } from '@playwright/test'
import type { CombinedEngine } from '../src/engine/model/combinedEngine'
import { frameMs, openBench, printComparison } from './benchTools'

declare global {
  interface Window {
    car: CombinedEngine['car']
    combined: CombinedEngine
  }
}

const ROUNDS = 3
/** Number of mouse moves while the car turns. Few, because rendering a car without a GPU is slow. */
const STEPS = 12
const require = createRequire(import.meta.url)
const measures = {
  firstPicture: 'car in the picture, from the page’s start (ms)',
  frame: 'main thread per frame while turning (ms)',
  kilobytes: 'kilobytes fetched',
}
type Result = Record<keyof typeof measures, number>

const filesAt = (shop: string) => {
  const scene = `${shop}/modelMtls/scenes/outside/bg`
  return {
    model: `${shop}/uploads/models/cars/sedan.glb`,
    modelSize: 0,
    materials: `${shop}/uploads/models/cars/7a0d14.json`,
    scene: { hdr: `${scene}.hdr`, img: `${scene}.jpg`, plane: `${scene}.glb`, maxDistance: 680 },
  }
}
type Files = ReturnType<typeof filesAt>

async function startEngine(page: Page, files: Files) {
  return page.evaluate(async (files) => {
    while (!window.car) await new Promise((resolve) => setTimeout(resolve, 5))
    const result = await window.car.start(files)
    if (result !== 'shown') throw new Error(`The car wasn't shown: ${result}`)
    window.car.view.loop.drawNow()
    return performance.now()
  }, files)
}

/** Shows the car in the viewer, with the plain materials of the model. It loads neither our material file nor the ground. */
function startViewer(page: Page, files: Files) {
  return page.evaluate(async ({ model, scene }) => {
    await customElements.whenDefined('model-viewer')
    const viewer = document.createElement('model-viewer')
    viewer.setAttribute('style', 'width: 100%; height: 100%')
    viewer.setAttribute('camera-controls', '')
    viewer.setAttribute('environment-image', scene.hdr)
    const loaded = new Promise((resolve) => viewer.addEventListener('load', resolve, { once: true }))
    viewer.setAttribute('src', model)
    document.querySelector('div')!.append(viewer)
    await loaded
    await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
    return performance.now()
  }, files)
}

async function measure(browser: Browser, address: string, files: Files, start: typeof startEngine) {
  const { page, session } = await openBench(browser)
  let bytes = 0
  session.on('Network.loadingFinished', ({ encodedDataLength }) => (bytes += encodedDataLength))
  await page.goto(address)
  const firstPicture = await start(page, files)
  const frame = await frameMs(page, session, STEPS)
  await page.close()
  return { firstPicture, frame, kilobytes: bytes / 1000 }
}

/** Changes the paint thirty times, the wheels ten times, and opens the interior ten times. Prints the GPU objects that remain. */
async function printMemory(browser: Browser, address: string, shop: string) {
  const page = await browser.newPage({ viewport: { width: 320, height: 200 } })
  await page.goto(`${address}?profile=combined`)
  await startEngine(page, filesAt(shop))
  const folder = `${shop}/uploads/images/product/101/10101/1010101/0/`
  console.log('\nafter changes of the car   textures   geometries')
  for (const round of ['first', 'tenth']) {
    const { textures, geometries } = await page.evaluate(
      async ([folder, count]) => {
        const { car, combined } = window
        for (let i = 0; i < count; i++) {
          for (const color of ['#7a0d14', '#c0c2c4', '#1c4a2a']) car.paint('carBody', color)
          const design = ['star', 'fine'][i % 2]!
          const wheels = { id: 1, type_id: 11, model_path: `uploads/models/wheels/${design}.glb` }
          await car.applyAccessory(wheels, 'uploads/models/wheels.json')
          car.view.loop.drawNow()
          car.removeAccessory(11)
          if (!combined.interior.panorama?.state.look) {
            await combined.interior.start({ img_path: `${folder}cube_`, img_vague: `${folder}vague_` })
            // Loads all tiles. They stay in memory while the interior is closed.
            await combined.interior.panorama.loadVisibleTiles()
          }
          await combined.showInterior()
          combined.showExterior()
          car.view.loop.drawNow()
        }
        return car.stage.renderer.info.memory
      },
      [folder, round === 'first' ? 1 : 9] as const,
    )
    console.log(`${round.padEnd(24)}${String(textures).padStart(11)}${String(geometries).padStart(13)}`)
  }
  await page.close()
}

/** Writes the viewer's page into `folder`, which is served at `viewerOrigin`, and runs the benchmark. */
export async function benchCar(
  browser: Browser,
  shop: string,
  app: string,
  folder: string,
  viewerOrigin: string,
) {
  cpSync(require.resolve('@google/model-viewer/dist/model-viewer.min.js'), join(folder, 'car-viewer.js'))
  const decoder = join(dirname(require.resolve('three')), '../examples/jsm/libs/draco/gltf')
  cpSync(decoder, join(folder, 'draco'), { recursive: true })
  writeFileSync(
    join(folder, 'car.html'),
    `<!doctype html><div style="position:fixed;inset:0"></div>
    <script>self.ModelViewerElement = { dracoDecoderLocation: '/draco/' }</script>
    <script type="module" src="car-viewer.js"></script>`,
  )
  const files = filesAt(shop)
  const enginePage = `${app}/static/oModel.html`
  const ours: Result[] = []
  const theirs: Result[] = []
  // The shop generates these files at the first request, so request them before measuring.
  const { model, scene } = files
  for (const address of [model, scene.hdr, scene.img, scene.plane]) await (await fetch(address)).arrayBuffer()
  for (let round = 0; round < ROUNDS; round++) {
    ours.push(await measure(browser, enginePage, files, startEngine))
    theirs.push(await measure(browser, `${viewerOrigin}/car.html`, files, startViewer))
  }
  console.log('')
  printComparison(measures, ours, theirs)
  await printMemory(browser, enginePage, shop)
}
