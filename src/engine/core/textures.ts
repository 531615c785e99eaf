import { CubeTexture, LinearFilter, Texture, type WebGLRenderer } from 'three'
import { allPictures, decoderOf } from './pictures'

/** Uploads a picture to the GPU and closes the bitmap. */
export function pictureTexture(renderer: WebGLRenderer, picture: ImageBitmap): Texture {
  const texture = new Texture()
  texture.generateMipmaps = false
  texture.minFilter = LinearFilter
  return upload(renderer, texture, [picture])
}

/** Does the same for six cube faces in the order +x, -x, +y, -y, +z, -z. `prefix` is the common start of their addresses. */
export function cubeTexture(renderer: WebGLRenderer, faces: ImageBitmap[], prefix: string): CubeTexture {
  const texture = new CubeTexture()
  texture.userData.sidePx = faces[0]!.width
  texture.userData.prefix = prefix
  return upload(renderer, texture, faces)
}

function upload<T extends Texture>(renderer: WebGLRenderer, texture: T, pictures: ImageBitmap[]): T {
  texture.image = texture instanceof CubeTexture ? pictures : pictures[0]
  // `flipY` has no effect on bitmaps. Planes that show them have flipped texture coordinates instead.
  texture.flipY = false
  texture.userData.decoders ??= pictures.map(decoderOf)
  texture.needsUpdate = true
  renderer.initTexture(texture)
  for (const picture of pictures) picture.close()
  return texture
}

/**
 * Uploads a texture again after the browser has dropped the WebGL context, unless `isUsed` returns false by then. Needs no
 * network. Rejects if a picture can't be decoded again.
 */
export async function restoreTexture(renderer: WebGLRenderer, texture: Texture, isUsed: () => boolean) {
  const decoders = texture.userData.decoders as ReturnType<typeof decoderOf>[]
  const pictures = await allPictures(decoders.map((decode) => decode()))
  if (!isUsed()) return pictures.forEach((picture) => picture.close())
  // A frame that was drawn meanwhile gave the texture an empty storage, which three.js would keep.
  texture.dispose()
  upload(renderer, texture, pictures)
}

export const prefixOf = (texture: CubeTexture | null) => texture?.userData.prefix as string | undefined
