import {
  LinearSRGBColorSpace,
  MathUtils,
  PerspectiveCamera,
  Quaternion,
  Scene,
  Vector3,
  WebGLRenderer,
} from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { FrameLoop } from './frameLoop'
import { Grip } from './grip'
import type { PanoHost } from './host'
import { Owner } from './owner'
import type { EngineUi } from './ui'

export interface StageOptions {
  container: HTMLElement
  touch: HTMLElement
  ui: EngineUi
  antialias: boolean
  fov: number
  near: number
  /** Which element turns the view. */
  listenOn: 'touch' | 'canvas'
  /** Which part of its speed a view that was let go in motion loses with each frame. */
  damping: number
  /** How far a drag turns the view; 1 is a whole turn for the height of the screen. */
  rotateSpeed: number
  pan: boolean
  /** Multiplies the device's pixel ratio. */
  accuracy?: number
}

interface Stage extends PanoHost {
  dispose(): void
}

/** Turning speed while a second picture turns along. */
const BESIDE_ANOTHER = 0.2

/** A renderer, camera and controls for a panorama that has the page to itself. */
export function createStage(options: StageOptions): Stage {
  const { container, touch, ui } = options
  const owner = new Owner()

  const renderer = new WebGLRenderer({ antialias: options.antialias })
  owner.own(() => {
    renderer.dispose()
    // Browsers keep only a few graphics contexts and take the oldest one away: give this one back now.
    renderer.forceContextLoss()
  })
  renderer.setPixelRatio(devicePixelRatio * (options.accuracy ?? 1))
  renderer.setClearColor('#ffffff', 1)
  renderer.outputColorSpace = LinearSRGBColorSpace
  renderer.sortObjects = false
  const canvas = renderer.domElement
  canvas.style.display = 'block'
  container.append(canvas)
  owner.own(() => canvas.remove())

  const scene = new Scene()
  const camera = new PerspectiveCamera(options.fov, 1, options.near, 4096)
  scene.add(camera)

  const controls = new OrbitControls(camera, options.listenOn === 'touch' ? touch : canvas)
  owner.own(controls)
  controls.minDistance = controls.maxDistance = 1
  controls.maxPolarAngle = Math.PI
  controls.enablePan = options.pan
  controls.zoomSpeed = 1.1

  const grip = owner.own(new Grip(controls, camera, options.damping, options.rotateSpeed))
  const moved = poseWatch(camera)
  const loop = new FrameLoop({
    update() {
      grip.update()
      return moved()
    },
    draw: () => renderer.render(scene, camera),
  })
  owner.own(() => loop.stop())

  let half = false
  let drawn = ''
  const size = () => ({ w: container.offsetWidth, h: container.offsetHeight })
  const fit = () => {
    const { w, h } = size()
    if (!w || !h) return
    const width = half ? w / 2 : w
    if (drawn === `${width} ${h}`) return
    const first = !drawn
    drawn = `${width} ${h}`
    renderer.setSize(width, h)
    canvas.style.marginLeft = `${w - width}px`
    camera.aspect = width / h
    camera.updateProjectionMatrix()
    // Setting the size clears the canvas: it would stay white until the next frame.
    if (!first) loop.drawNow()
  }
  const resizes = new ResizeObserver(fit)
  resizes.observe(container)
  owner.own(() => resizes.disconnect())
  fit()

  return {
    scene,
    camera,
    renderer,
    controls,
    container,
    touch,
    size,
    split(on) {
      half = on
      grip.rotateSpeed = on ? BESIDE_ANOTHER : options.rotateSpeed
      fit()
    },
    loop,
    stopGliding: () => grip.stopGliding(),
    cameraAtRest: () => grip.cameraAtRest(),
    ui,
    dispose: () => owner.dispose(),
  }
}

/** Tells whether the camera's picture moved by more than a small part of a pixel since it last did. */
function poseWatch(camera: PerspectiveCamera): () => boolean {
  const position = new Vector3(Infinity)
  const turn = new Quaternion()
  let lens = 0
  return () => {
    const now = camera.projectionMatrix.elements[0]! * camera.projectionMatrix.elements[5]!
    const still =
      now === lens &&
      camera.position.distanceToSquared(position) < 1e-8 &&
      camera.quaternion.angleTo(turn) < MathUtils.DEG2RAD * 0.005
    if (still) return false
    lens = now
    position.copy(camera.position)
    turn.copy(camera.quaternion)
    return true
  }
}
