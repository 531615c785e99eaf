/*
 * Draws pictures as flat layers in a three.js scene, seen by a camera straight above them. `show`
 * puts one layer per picture into a group and connects the gestures once all loads have settled. A
 * gesture yields a new pose, which `move` applies to the group, so the camera stays where `lookAt`
 * put it. Changes request a frame from the loop, and `dispose` undoes what was collected in
 * `disposables`, including running downloads.
 */
import { Group, LinearSRGBColorSpace, PerspectiveCamera, Scene, Vector3, WebGLRenderer } from 'three'
import { FrameLoop } from '../core/frameLoop'
import { Disposables } from '../core/disposables'
import { pictureGeometry, picturePlane, setPicture, type PicturePlane } from '../core/picturePlane'
import { loadPicture } from '../core/pictures'
import { release } from '../core/release'
import { pictureTexture } from '../core/textures'
import type { CameraPose } from '../core/view'
import { BLINK_STEPS, blinkAt } from './blink'
import { panned, planeSize, zoomed, type FlatPose } from './panZoom'

/**
 * `id` becomes the layer's name, by which `showPart` and `partTips` find it.
 */
interface FlatPart {
  id: string
  url: string
}

/**
 * Shows a stack of images of one view, the first at the bottom. Dragging moves the stack, pinch and wheel zoom it.
 * Only the demonstration page `static/foot` uses this viewer, and the app never opens that page; both are kept on
 * purpose.
 */
export class FlatViewer {
  private readonly disposables = new Disposables()
  private readonly renderer = new WebGLRenderer({ antialias: true })
  private readonly scene = new Scene()
  private readonly camera: PerspectiveCamera
  private readonly target = new Vector3()
  private readonly layers = new Group()
  private blinking: ReturnType<typeof setInterval> | undefined
  private readonly loop: FrameLoop
  private pose: FlatPose = { x: 0, z: 0, scale: 1 }
  private readonly plane

  constructor(
    private readonly container: HTMLElement,
    { angle = 82 } = {},
  ) {
    // The container must have its size by now: canvas, camera aspect and layers take theirs from
    // it here.
    const size = { w: container.clientWidth, h: container.clientHeight }
    this.plane = planeSize(size)
    const { renderer, scene, disposables } = this
    disposables.add(() => {
      renderer.dispose()
      // Frees the WebGL context at once instead of at garbage collection, because browsers allow
      // only a limited number of them.
      renderer.forceContextLoss()
      renderer.domElement.remove()
    })
    renderer.setPixelRatio(devicePixelRatio)
    renderer.setClearColor('#ffffff', 1)
    renderer.outputColorSpace = LinearSRGBColorSpace
    // All layers lie at the same height, so the order in which they were added has to decide which
    // one covers another.
    renderer.sortObjects = false
    renderer.setSize(size.w, size.h)
    container.append(renderer.domElement)

    this.camera = new PerspectiveCamera(angle, size.w / size.h, 10, 4096)
    // The camera looks straight down. The upper edge of the pictures is at the top.
    this.camera.up.set(0, 0, -1)
    this.layers.name = 'o_psv'
    scene.add(this.camera, this.layers)
    disposables.add(() => release(this.layers))
    // `update` reports no movement of its own, so whatever changes the scene has to call
    // `invalidate` or `drawNow`.
    this.loop = new FrameLoop({ update: () => false, draw: () => renderer.render(scene, this.camera) })
    disposables.add(() => this.loop.stop())
    disposables.add(() => clearInterval(this.blinking))
    // Needs the loop, because `lookAt` invalidates it.
    this.lookAt(0, 0, 0)
  }

  /** Loads the pictures. Resolves when each has loaded or failed: true if none failed. Gestures work from then on. */
  async show(parts: readonly FlatPart[]): Promise<boolean> {
    const abort = new AbortController()
    this.disposables.add(() => abort.abort())
    const geometry = pictureGeometry(this.plane.w, this.plane.h)
    const loads = parts.map(async ({ id, url }) => {
      const layer = picturePlane(geometry)
      layer.name = id
      // The camera is at height 1, so the distance is 513. With the default angle of 82 degrees,
      // about 892 units are visible from top to bottom.
      layer.position.y = -512
      // Lays the plane flat, facing up, with its upper edge towards -z, the camera's `up`.
      layer.rotation.x = -Math.PI / 2
      // Runs before the first `await`, so the stack follows the order of `parts`, whichever
      // download finishes first.
      this.layers.add(layer)
      const picture = await loadPicture(url, { signal: abort.signal })
      setPicture(layer, pictureTexture(this.renderer, picture))
      this.loop.invalidate()
    })
    // A failed load doesn't stop the others. Its layer stays in the stack without a picture.
    const ends = await Promise.allSettled(loads)
    // After `dispose`, no listeners may be added any more.
    if (this.disposables.disposed) return false
    this.listen()
    return ends.every((end) => end.status === 'fulfilled')
  }

  showPart(id: string, visible: boolean) {
    const layer = this.layers.children.find(({ name }) => name === id)
    if (!layer) return
    layer.visible = visible
    this.loop.invalidate()
  }

  /** Lets layers blink twice to highlight them. */
  partTips(ids: readonly string[]) {
    clearInterval(this.blinking)
    const layers = (this.layers.children as PicturePlane[]).filter(({ name }) => ids.includes(name))
    let step = 0
    // 40 steps of 50 ms take 2 seconds. The last step has full opacity and the layer's own colors,
    // so nothing has to be reset.
    this.blinking = setInterval(() => {
      const { isDark, opacity } = blinkAt(++step)
      for (const { material } of layers) {
        // Colors are premultiplied with alpha, so both have to change for a fade.
        material.color.setScalar(isDark ? 0 : opacity)
        material.opacity = opacity
      }
      this.loop.invalidate()
      if (step === BLINK_STEPS) clearInterval(this.blinking)
    }, 50)
  }

  /** Returns the current view as a JPEG data URL. */
  snapshot(): string {
    // The browser may clear the drawing buffer after showing it, so the frame must be drawn right
    // before it is read.
    this.loop.drawNow()
    return this.renderer.domElement.toDataURL('image/jpeg')
  }

  /**
   * The view direction is vertical, which is why `up` can't stay on the y axis.
   */
  lookAt(x: number, y: number, z: number) {
    this.target.set(x, y, z)
    this.camera.position.set(x, y + 1, z)
    this.camera.lookAt(this.target)
    this.loop.invalidate()
  }

  point(): CameraPose {
    const { x, y, z } = this.camera.position
    return { position: { x, y, z }, fov: this.camera.fov }
  }

  dispose() {
    this.disposables.dispose()
  }

  private move(pose: FlatPose) {
    this.pose = pose
    this.layers.position.set(pose.x, 0, pose.z)
    // The height isn't scaled, so zooming keeps the layers' distance from the camera.
    this.layers.scale.set(pose.scale, 1, pose.scale)
    this.loop.invalidate()
  }

  private listen() {
    const { disposables, container } = this
    // `finger` is the last position of a single touch, `span` the last distance between two.
    // Setting one clears the other, so a change between drag and pinch starts afresh and the
    // picture doesn't jump.
    let finger: { x: number; y: number } | undefined
    let span: number | undefined

    const at = ({ clientX, clientY }: Touch) => ({ x: Math.ceil(clientX), y: Math.ceil(clientY) })
    const touch = (event: TouchEvent) => {
      const [a, b] = event.touches
      const isMove = event.type === 'touchmove'
      if (event.touches.length === 1 && a) {
        const now = at(a)
        if (isMove && finger)
          this.move(panned(this.pose, { dx: now.x - finger.x, dy: now.y - finger.y }, this.plane))
        finger = now
        span = undefined
      } else if (event.touches.length === 2 && a && b) {
        const now = Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY)
        // Only the direction of the change is passed on, not how far the fingers moved.
        if (isMove && span !== undefined) this.move(zoomed(this.pose, now > span))
        span = now
        finger = undefined
      }
    }
    disposables.listen(container, 'touchstart', touch, { passive: true })
    disposables.listen(container, 'touchmove', touch, { passive: true })
    const wheel = (event: WheelEvent) => {
      event.preventDefault()
      // A purely horizontal scroll has a `deltaY` of 0 and is ignored. Scrolling up zooms like
      // spreading two fingers.
      if (event.deltaY) this.move(zoomed(this.pose, event.deltaY < 0))
    }
    // `preventDefault` works only in a listener that isn't passive; without it the page could
    // scroll as well.
    disposables.listen(container, 'wheel', wheel, { passive: false })
  }
}
