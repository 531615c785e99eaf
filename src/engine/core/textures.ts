import { CubeTexture, LinearFilter, Texture, type WebGLRenderer } from 'three'

/** Moves a picture to the graphics card; nothing of it stays behind. */
export function pictureTexture(renderer: WebGLRenderer, picture: ImageBitmap): Texture {
  const texture = new Texture(picture)
  texture.generateMipmaps = false
  texture.minFilter = LinearFilter
  return upload(renderer, texture, [picture])
}

/** The same for six faces in the order +x, -x, +y, -y, +z, -z; `prefix` is what their addresses share. */
export function cubeTexture(renderer: WebGLRenderer, faces: ImageBitmap[], prefix: string): CubeTexture {
  const texture = new CubeTexture(faces)
  texture.userData.sidePx = faces[0]!.width
  texture.userData.prefix = prefix
  return upload(renderer, texture, faces)
}

function upload<T extends Texture>(renderer: WebGLRenderer, texture: T, pictures: ImageBitmap[]): T {
  // Bitmaps can't be turned over while they are uploaded; planes that show them have their v turned over.
  texture.flipY = false
  texture.needsUpdate = true
  renderer.initTexture(texture)
  for (const picture of pictures) picture.close()
  return texture
}

export const prefixOf = (texture: CubeTexture | null) => texture?.userData.prefix as string | undefined
