import { CubeTexture, LinearFilter, Texture, type WebGLRenderer } from 'three'

/** Uploads a picture to the GPU and closes the bitmap. */
export function pictureTexture(renderer: WebGLRenderer, picture: ImageBitmap): Texture {
  const texture = new Texture(picture)
  texture.generateMipmaps = false
  texture.minFilter = LinearFilter
  return upload(renderer, texture, [picture])
}

/** Does the same for six cube faces in the order +x, -x, +y, -y, +z, -z. `prefix` is the common start of their addresses. */
export function cubeTexture(renderer: WebGLRenderer, faces: ImageBitmap[], prefix: string): CubeTexture {
  const texture = new CubeTexture(faces)
  texture.userData.sidePx = faces[0]!.width
  texture.userData.prefix = prefix
  return upload(renderer, texture, faces)
}

function upload<T extends Texture>(renderer: WebGLRenderer, texture: T, pictures: ImageBitmap[]): T {
  // `flipY` has no effect on bitmaps. Planes that show them have flipped texture coordinates instead.
  texture.flipY = false
  texture.needsUpdate = true
  renderer.initTexture(texture)
  for (const picture of pictures) picture.close()
  return texture
}

export const prefixOf = (texture: CubeTexture | null) => texture?.userData.prefix as string | undefined
