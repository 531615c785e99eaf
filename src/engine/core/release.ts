import { Material, Mesh, Texture, type Object3D } from 'three'

/**
 * Takes a group out of the scene and frees what it holds on the graphics card. Removing a mesh frees
 * nothing by itself, and a material does not free its textures.
 */
export function release(root: Object3D | null | undefined) {
  if (!root) return
  root.removeFromParent()
  root.traverse((object) => {
    if (!(object instanceof Mesh)) return
    object.geometry.dispose()
    for (const material of [object.material].flat()) releaseMaterial(material)
  })
}

function releaseMaterial(material: Material) {
  const uniforms = (material as { uniforms?: Record<string, { value: unknown }> }).uniforms ?? {}
  const held = [...Object.values(material), ...Object.values(uniforms).map((uniform) => uniform.value)]
  for (const value of held) if (value instanceof Texture) value.dispose()
  material.dispose()
}
