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

/** Decoded pictures are uploaded with their top row first. */
export function pictureGeometry(width: number, height: number): PlaneGeometry {
  const geometry = new PlaneGeometry(width, height)
  const uv = geometry.getAttribute('uv')
  for (let i = 0; i < uv.count; i++) uv.setY(i, 1 - uv.getY(i))
  return geometry
}

/** Lies over whatever was drawn before it, and is hidden until it has a picture. */
export function picturePlane(geometry: PlaneGeometry): PicturePlane {
  // Decoded pictures come with their colours multiplied by their alpha, which also keeps dark seams off
  // the edges of a layer.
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

/** Gives a plane another picture and frees the one it had. */
export function setPicture(plane: PicturePlane, texture: Texture) {
  const { material } = plane
  material.map?.dispose()
  if (!material.map) material.needsUpdate = true
  material.map = texture
  plane.visible = true
}
