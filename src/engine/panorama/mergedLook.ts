import pLimit from 'p-limit'
import type { WebGLRenderer } from 'three'
import { toPicture } from '../core/canvas'
import { toJpegInWorker } from '../core/toJpegInWorker'
import { setPicture } from '../core/picturePlane'
import { type Decode, hasFile, keepFile } from '../core/pictures'
import { decodersOf, pictureTexture } from '../core/textures'
import { composeFace, type FaceRecipe, recipe } from './composeFaces'
import { FaceCube } from './faceCube'
import { hasMissingFaces } from './faceLoader'
import { type Face, FACES, HD_SIDES, type HdSize } from './faces'
import type { LayeredLook } from './types'

const PREVIEW_SIDE = 768
const encodeInTurn = pLimit(1)

/** A look whose layers are merged into one picture per face. Without `size` the pictures are small previews. */
export class MergedLook extends FaceCube {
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

  /** Returns functions that decode the six faces from main memory, or undefined if another look or size is shown. */
  decodersFor(look: LayeredLook, size?: HdSize): Decode[] | undefined {
    if (size !== this.size || JSON.stringify(look) !== JSON.stringify(this.composedLook)) return undefined
    return this.planes.map(({ material }) => decodersOf(material.map!)[0]!)
  }

  /**
   * Composes all six faces, or throws and changes nothing. The finished faces stay in main memory until `beforeUpload` has
   * ended, so that it can free GPU memory for them. `step` is called after each drawn layer and each finished face. If
   * `previous` shows the same look in the same size, its faces are used, which needs no download.
   */
  async compose(
    look: LayeredLook,
    signal: AbortSignal,
    {
      step,
      beforeUpload,
      previous,
    }: { step?(): void; beforeUpload?(): Promise<void>; previous?: MergedLook } = {},
  ) {
    const pictures: ImageBitmap[] = []
    const decoders = previous?.decodersFor(look, this.size)
    const sidePx = this.size ? HD_SIDES[this.size] : PREVIEW_SIDE
    const draw = async (face: Face) =>
      toPicture(await composeFace(recipe(look, face, this.size), sidePx, { signal, drawn: step }))
    try {
      for (const face of FACES) {
        pictures.push(await (decoders ? decoders[face]!().catch(() => draw(face)) : draw(face)))
        signal.throwIfAborted()
        step?.()
      }
      await beforeUpload?.()
    } catch (error) {
      for (const picture of pictures) picture.close()
      throw error
    }
    this.planes.forEach((plane, i) => {
      const picture = pictures[i]!
      const isEncoded = hasFile(picture)
      // Encode the pictures after they are shown, and one at a time, because they take up to 16 MB each.
      if (!isEncoded)
        keepFile(
          picture,
          encodeInTurn(() => toJpegInWorker(picture)),
        )
      setPicture(plane, pictureTexture(this.renderer, picture, { closes: isEncoded }))
    })
    // Set this only after success. Otherwise every later swap would fail because of one missing picture.
    this.composedLook = look
  }

  /** Composes the look again if a face is missing. Like `compose`, it throws if that fails. */
  async fillGaps(signal: AbortSignal): Promise<boolean> {
    if (hasMissingFaces(this)) await this.compose(this.composedLook, signal)
    return true
  }
}
