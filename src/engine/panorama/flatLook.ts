import type { Texture, WebGLRenderer } from 'three'
import { toPicture } from '../core/canvas'
import { setPicture } from '../core/picturePlane'
import { pictureTexture } from '../core/textures'
import { composeFace, type FaceRecipe, recipe } from './composeFaces'
import { FaceCube } from './faceCube'
import { type Face, FACES, HD_SIDES, type HdSize } from './faces'
import type { LayeredLook } from './types'

const PREVIEW_SIDE = 768

/** A look whose layers are merged into one picture per face. Without `size` the pictures are small previews. */
export class FlatLook extends FaceCube {
  private composedLook: LayeredLook = { layers: [] }

  constructor(
    private readonly renderer: WebGLRenderer,
    private readonly size?: HdSize,
  ) {
    super(size ? 'o_compose_psv' : 'ios_diy_mesh')
  }

  /** The look that is shown. To change a layer, call `compose` with a new look. */
  get look() {
    return this.composedLook
  }

  recipe(face: Face, size = this.size): FaceRecipe {
    return recipe(this.composedLook, face, size)
  }

  /** Composes all six faces, or throws and changes nothing. `step` is called after each drawn layer and each finished face. */
  async compose(look: LayeredLook, signal: AbortSignal, step?: () => void) {
    const pictures: Texture[] = []
    try {
      for (const face of FACES) {
        const sidePx = this.size ? HD_SIDES[this.size] : PREVIEW_SIDE
        const canvas = await composeFace(recipe(look, face, this.size), sidePx, { signal, drawn: step })
        pictures.push(pictureTexture(this.renderer, await toPicture(canvas)))
        signal.throwIfAborted()
        step?.()
      }
    } catch (error) {
      for (const picture of pictures) picture.dispose()
      throw error
    }
    this.planes.forEach((plane, i) => setPicture(plane, pictures[i]!))
    // Set this only after success. Otherwise every later swap would fail because of one missing picture.
    this.composedLook = look
  }

  restore(signal: AbortSignal) {
    return this.compose(this.composedLook, signal)
  }
}
