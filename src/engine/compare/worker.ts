import { WebGLRenderer } from 'three'
import { UnchangedHalf, type HalfPose } from './unchangedHalf'

/** The first message; every later one is a pose, and gets one frame. */
export interface CompareStart {
  canvas: OffscreenCanvas
  faces: ImageBitmap[]
  pixelRatio: number
  pose: HalfPose
}

let half: UnchangedHalf
let renderer: WebGLRenderer
let size = ''

addEventListener('message', ({ data }: MessageEvent<CompareStart | HalfPose>) => {
  if (!('canvas' in data)) return draw(data)
  renderer = new WebGLRenderer({ canvas: data.canvas, antialias: true })
  renderer.setPixelRatio(data.pixelRatio)
  renderer.setClearColor('#ffffff', 1)
  half = new UnchangedHalf(renderer, data.faces)
  draw(data.pose)
  // By the next frame this one is on its way to the screen.
  requestAnimationFrame(() => postMessage('ready'))
})

function draw(pose: HalfPose) {
  const { width, height } = pose
  if (size !== `${width} ${height}`) renderer.setSize(width, height, false)
  size = `${width} ${height}`
  half.draw(pose)
}
