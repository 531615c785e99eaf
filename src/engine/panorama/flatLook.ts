import type { Texture, WebGLRenderer } from 'three'
import { toPicture } from '../core/canvas'
import { setPicture } from '../core/picturePlane'
import { pictureTexture } from '../core/textures'
import { composeFace, type FaceRecipe, recipe } from './composeFaces'
import { FaceCube } from './faceCube'
import { type Face, FACES, HD_SIDES, type HdSize } from './faces'
import type { LayeredLook } from './types'

const PREVIEW_SIDE = 768

/** A look whose layers have been flattened into one picture for each face; without a size as a preview. */
export class FlatLook extends FaceCube {
  private made: LayeredLook = { layers: [] }

  constructor(
    private readonly renderer: WebGLRenderer,
    private readonly size?: HdSize,
  ) {
    super(size ? 'o_compose_psv' : 'ios_diy_mesh')
  }

  /** What it was made of; another layer needs another `compose`. */
  get look() {
    return this.made
  }

  recipe(face: Face, size = this.size): FaceRecipe {
    return recipe(this.made, face, size)
  }

  /** All six faces or none; `step` follows each layer that is drawn and each face that is done. */
  async compose(look: LayeredLook, signal: AbortSignal, step?: () => void) {
    const pictures: Texture[] = []
    try {
      for (const face of FACES) {
        const sidePx = this.size ? HD_SIDES[this.size] : PREVIEW_SIDE
        const canvas = await composeFace(recipe(look, face, this.size), sidePx, signal, step)
        pictures.push(pictureTexture(this.renderer, await toPicture(canvas)))
        signal.throwIfAborted()
        step?.()
      }
    } catch (error) {
      for (const picture of pictures) picture.dispose()
      throw error
    }
    this.planes.forEach((plane, i) => setPicture(plane, pictures[i]!))
    // Only now: noted before, one missing colour would make every later swap fail.
    this.made = look
  }

  restore(signal: AbortSignal) {
    return this.compose(this.made, signal)
  }
}
