import type { Object3D, WebGLRenderer } from 'three'
import type { PicturePlane } from '../core/picturePlane'
import { decodeInTurn } from '../core/pictures'
import { restoreTexture } from '../core/textures'
import { Backdrop } from './backdrop'
import { forEachCube } from './faceLoader'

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
  async function restore(mesh: PictureMesh): Promise<boolean> {
    const texture = textureOf(mesh)
    const isUsed = () => !signal.aborted && textureOf(mesh) === texture && isBelow(root, mesh)
    if (!texture || !isUsed()) return true
    try {
      await restoreTexture(renderer, texture, isUsed)
      if (isUsed()) mesh.visible = true
      return true
    } catch (error) {
      if (!isUsed()) return true
      console.warn(error)
      return (mesh.visible = false)
    }
  }
  const meshes: PictureMesh[] = [backdrop]
  forEachCube(root, ({ planes }) => meshes.push(...planes))
  const restored = await decodeInTurn.map(meshes, restore)
  return restored.every(Boolean)
}

function isBelow(root: Object3D, object: Object3D): boolean {
  let isFound = false
  object.traverseAncestors((ancestor) => (isFound ||= ancestor === root))
  return isFound
}
