import { Material, Mesh, Texture, type Object3D } from 'three'

/**
 * Removes an object from the scene and disposes its geometries, materials and textures. three.js does neither when a mesh
 * is removed, and disposing a material doesn't dispose its textures.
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
