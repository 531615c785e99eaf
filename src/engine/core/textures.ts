import { CubeTexture, LinearFilter, Texture, type WebGLRenderer } from 'three'
import { allPictures, type Decode, decoderOf } from './pictures'

/** Uploads a picture to the GPU and closes the bitmap, unless the caller still needs it. */
export function pictureTexture(
  renderer: WebGLRenderer,
  picture: ImageBitmap,
  { closes = true } = {},
): Texture {
  const texture = new Texture()
  texture.generateMipmaps = false
  texture.minFilter = LinearFilter
  return upload(renderer, texture, [picture], closes)
}

/** Does the same for six cube faces in the order +x, -x, +y, -y, +z, -z. `prefix` is the common start of their addresses. */
export function cubeTexture(renderer: WebGLRenderer, faces: ImageBitmap[], prefix: string): CubeTexture {
  const texture = new CubeTexture()
  texture.userData.sidePx = faces[0]!.width
  texture.userData.prefix = prefix
  return upload(renderer, texture, faces)
}

function upload<T extends Texture>(
  renderer: WebGLRenderer,
  texture: T,
  pictures: ImageBitmap[],
  closes = true,
): T {
  texture.image = texture instanceof CubeTexture ? pictures : pictures[0]
  // `flipY` has no effect on bitmaps. Planes that show them have flipped texture coordinates instead.
  texture.flipY = false
  texture.userData.decoders = pictures.map(decoderOf)
  texture.needsUpdate = true
  renderer.initTexture(texture)
  if (closes) for (const picture of pictures) picture.close()
  return texture
}

/** Returns functions that decode the pictures of a texture again, because the GPU may lose them. */
export const decodersOf = (texture: Texture) => texture.userData.decoders as Decode[]

/**
 * Uploads a texture again after the browser has dropped the WebGL context, unless `isUsed` returns false by then. Needs no
 * network. Rejects if a picture can't be decoded again.
 */
export async function restoreTexture(renderer: WebGLRenderer, texture: Texture, isUsed: () => boolean) {
  const pictures = await allPictures(decodersOf(texture).map((decode) => decode()))
  if (!isUsed()) return pictures.forEach((picture) => picture.close())
  // A frame that was drawn meanwhile gave the texture an empty storage, which three.js would keep.
  texture.dispose()
  upload(renderer, texture, pictures)
}

export const prefixOf = (texture: CubeTexture | null) => texture?.userData.prefix as string | undefined
