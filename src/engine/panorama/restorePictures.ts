import type { Object3D, WebGLRenderer } from 'three'
import type { PicturePlane } from '../core/picturePlane'
import { restoreTexture } from '../core/textures'
import { Backdrop } from './backdrop'
import { forEachCube } from './faceLoader'

/** A look has up to a hundred pictures, and each takes 4 MB while it is decoded. */
const PARALLEL_DECODES = 4

type PictureMesh = Backdrop | PicturePlane
const textureOf = (mesh: PictureMesh) => (mesh instanceof Backdrop ? mesh.texture : mesh.material.map)

/**
 * Uploads the pictures of a panorama again after the browser has dropped the WebGL context. Needs no network. A picture that
 * can't be decoded again is hidden; the result is false then. Pictures that are replaced meanwhile are left alone.
 */
export async function restorePictures(
  renderer: WebGLRenderer,
  root: Object3D,
  backdrop: Backdrop,
  signal: AbortSignal,
): Promise<boolean> {
  const waiting: PictureMesh[] = [backdrop]
  forEachCube(root, ({ planes }) => waiting.push(...planes))
  let isComplete = true

  async function restore(mesh: PictureMesh) {
    const texture = textureOf(mesh)
    const isUsed = () => !signal.aborted && textureOf(mesh) === texture && isBelow(root, mesh)
    if (!texture || !isUsed()) return
    try {
      await restoreTexture(renderer, texture, isUsed)
      if (isUsed()) mesh.visible = true
    } catch (error) {
      if (!isUsed()) return
      console.warn(error)
      mesh.visible = isComplete = false
    }
  }
  const restoreWaiting = async () => {
    for (let mesh = waiting.shift(); mesh; mesh = waiting.shift()) await restore(mesh)
  }
  await Promise.all(Array.from({ length: PARALLEL_DECODES }, restoreWaiting))
  return isComplete
}

function isBelow(root: Object3D, object: Object3D): boolean {
  let isFound = false
  object.traverseAncestors((ancestor) => (isFound ||= ancestor === root))
  return isFound
}
