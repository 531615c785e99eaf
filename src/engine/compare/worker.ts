import { WebGLRenderer } from 'three'
import { OriginalHalf, type HalfPose } from './originalHalf'

/** The first message to the worker. Each later message is a camera pose, for which it renders one frame. */
export interface CompareStart {
  canvas: OffscreenCanvas
  faces: ImageBitmap[]
  pixelRatio: number
  pose: HalfPose
}

let half: OriginalHalf
let renderer: WebGLRenderer
let size = ''

addEventListener('message', ({ data }: MessageEvent<CompareStart | HalfPose>) => {
  if (!('canvas' in data)) return draw(data)
  renderer = new WebGLRenderer({ canvas: data.canvas, antialias: true })
  renderer.setPixelRatio(data.pixelRatio)
  renderer.setClearColor('#ffffff', 1)
  half = new OriginalHalf(renderer, data.faces)
  draw(data.pose)
  // Wait for the next frame: by then the first one has been handed to the screen.
  requestAnimationFrame(() => postMessage('ready'))
})

function draw(pose: HalfPose) {
  const { width, height } = pose
  if (size !== `${width} ${height}`) renderer.setSize(width, height, false)
  size = `${width} ${height}`
  half.draw(pose)
}
