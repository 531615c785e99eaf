import {
  CustomBlending,
  Mesh,
  MeshBasicMaterial,
  OneFactor,
  OneMinusSrcAlphaFactor,
  PlaneGeometry,
  type Texture,
} from 'three'

export type PicturePlane = Mesh<PlaneGeometry, MeshBasicMaterial>

/** Creates a plane whose texture coordinates are flipped, because `ImageBitmap`s are uploaded with their top row first. */
export function pictureGeometry(width: number, height: number): PlaneGeometry {
  const geometry = new PlaneGeometry(width, height)
  const uv = geometry.getAttribute('uv')
  for (let i = 0; i < uv.count; i++) uv.setY(i, 1 - uv.getY(i))
  return geometry
}

/** Creates a plane that is drawn over everything rendered before it. It is hidden until it has a picture. */
export function picturePlane(geometry: PlaneGeometry): PicturePlane {
  // Decoded pictures have premultiplied alpha, which also avoids dark seams at the edges of a layer.
  const material = new MeshBasicMaterial({
    transparent: true,
    depthTest: false,
    depthWrite: false,
    blending: CustomBlending,
    blendSrc: OneFactor,
    blendDst: OneMinusSrcAlphaFactor,
  })
  const plane = new Mesh(geometry, material)
  plane.visible = false
  return plane
}

/** Replaces a plane's picture and disposes the previous texture. */
export function setPicture(plane: PicturePlane, texture: Texture) {
  const { material } = plane
  material.map?.dispose()
  if (!material.map) material.needsUpdate = true
  material.map = texture
  plane.visible = true
}
