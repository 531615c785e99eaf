import type { PerspectiveCamera, Scene, WebGLRenderer } from 'three'
import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import type { FrameLoop } from './frameLoop'
import type { EngineUi } from './ui'

/** Whoever owns the renderer: a stage of its own, or an engine that shows more than the panorama. */
export interface PanoHost {
  scene: Scene
  camera: PerspectiveCamera
  renderer: WebGLRenderer
  controls: OrbitControls
  /** Holds the renderer's canvas. */
  container: HTMLElement
  /** Feels the fingers; covers the container. */
  touch: HTMLElement
  /** The container's size in page pixels. */
  size(): { w: number; h: number }
  /** Draws on the whole container, or on its right half beside a second picture. */
  split(half: boolean): void
  loop: FrameLoop
  /** Ends what a flick left of its motion. */
  stopGliding(): void
  /** The camera as it will stand when it has come to rest. */
  cameraAtRest(): PerspectiveCamera
  ui: EngineUi
}
