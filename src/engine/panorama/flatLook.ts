import type { Texture, WebGLRenderer } from 'three'
import { toPicture } from '../core/canvas'
import { setPicture } from '../core/picturePlane'
import { pictureTexture } from '../core/pictures'
import { composeFace, type FaceRecipe } from './composeFaces'
import { FaceCube } from './faceCube'

/** A look whose layers have been flattened into one picture for each face. */
export class FlatLook extends FaceCube {
  private recipes: FaceRecipe[] = []

  constructor(
    private readonly renderer: WebGLRenderer,
    name: 'ios_diy_mesh' | 'o_compose_psv',
    private readonly sidePx: number,
  ) {
    super(name)
  }

  /** All six faces or none; `step` follows each layer that is drawn and each face that is done. */
  async compose(recipes: FaceRecipe[], signal: AbortSignal, step?: () => void) {
    const faces: Texture[] = []
    try {
      for (const recipe of recipes) {
        const canvas = await composeFace(recipe, this.sidePx, signal, step)
        faces.push(pictureTexture(this.renderer, await toPicture(canvas), ''))
        signal.throwIfAborted()
        step?.()
      }
    } catch (error) {
      for (const face of faces) face.dispose()
      throw error
    }
    this.planes.forEach((plane, i) => setPicture(plane, faces[i]!))
    this.recipes = recipes
  }

  restore(signal: AbortSignal) {
    return this.compose(this.recipes, signal)
  }
}
