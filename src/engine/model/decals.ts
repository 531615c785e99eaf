import {
  BufferGeometry,
  Euler,
  Group,
  MathUtils,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  MeshPhysicalMaterial,
  Object3D,
  Vector3,
  type Intersection,
  type Texture,
} from 'three'
import { DecalGeometry } from 'three/addons/geometries/DecalGeometry.js'

const MIN_SIZE = 2
const ROTATION_STEP = 0.15
const DIRECTIONS = { up: [0, 1, 0], down: [0, -1, 0], left: [0, 0, 1], right: [0, 0, -1] } as const

interface DecalTransform {
  /** In the coordinates of the group, which moves with the body when the ride height changes. */
  center: Vector3
  rotation: Euler
  size: number
}

/** Decals: pictures that staff place on the body. */
export class Decals {
  readonly group = new Group()
  private readonly transforms = new Map<Mesh, DecalTransform>()

  constructor(
    private readonly body: Mesh,
    private readonly kind: 'lit' | 'unlit',
  ) {
    this.group.name = 'o_maper'
  }

  /**
   * Returns the transform of a decal at a tapped point. Call it before loading the picture, because the body may move
   * meanwhile.
   */
  transformAt({ point, face }: Intersection): DecalTransform {
    const { body, group, kind } = this
    group.updateWorldMatrix(true, false)
    const center = group.worldToLocal(point.clone())
    const normal = (face?.normal ?? new Vector3(0, 1, 0)).clone().transformDirection(body.matrixWorld)
    const orientation = new Object3D()
    orientation.position.copy(center)
    orientation.lookAt(center.clone().addScaledVector(normal, 10))
    const rotation = orientation.rotation.clone()
    if (kind === 'unlit') rotation.z = Math.random() * 2 * Math.PI
    return { center, rotation, size: kind === 'lit' ? 100 : 20 }
  }

  add(picture: Texture, transform: DecalTransform): string {
    // Without `depthWrite`, the transparent area of a decal doesn't hide another decal below it.
    const options = {
      map: picture,
      transparent: true,
      depthWrite: false,
      polygonOffset: true,
      polygonOffsetFactor: -4,
    }
    const material =
      this.kind === 'lit'
        ? new MeshPhysicalMaterial({ ...options, roughness: 0.4, metalness: 0.5, clearcoat: 0.6 })
        : new MeshBasicMaterial(options)
    const decal = new Mesh(undefined, material)
    let timestamp = Date.now()
    while (this.find(`o_velnor_map_${timestamp}`)) timestamp++
    decal.name = `o_velnor_map_${timestamp}`
    // Draw decals after the livery, from every viewing direction.
    decal.renderOrder = 1
    this.transforms.set(decal, transform)
    this.group.add(decal)
    this.updateGeometry(decal)
    return decal.name
  }

  move(name: string, to: keyof typeof DIRECTIONS) {
    this.change(name, ({ center }) => center.add(new Vector3(...DIRECTIONS[to])))
  }

  scale(name: string, by: 'more' | 'less') {
    this.change(
      name,
      (transform) => (transform.size = Math.max(MIN_SIZE, transform.size + (by === 'more' ? 2 : -2))),
    )
  }

  rotate(name: string, by: 1 | -1) {
    this.change(
      name,
      ({ rotation }) =>
        (rotation.z = MathUtils.euclideanModulo(rotation.z + by * ROTATION_STEP, 2 * Math.PI)),
    )
  }

  remove(name: string) {
    const decal = this.find(name)
    if (!decal) return
    decal.removeFromParent()
    this.transforms.delete(decal)
  }

  clear() {
    this.group.clear()
    this.transforms.clear()
  }

  private find = (name: string) => [...this.transforms.keys()].find((decal) => decal.name === name)

  private change(name: string, step: (transform: DecalTransform) => void) {
    const decal = this.find(name)
    if (!decal) return
    step(this.transforms.get(decal)!)
    this.updateGeometry(decal)
  }

  private updateGeometry(decal: Mesh) {
    const { body, group } = this
    const { center, rotation, size } = this.transforms.get(decal)!
    group.updateWorldMatrix(true, false)
    body.updateWorldMatrix(true, false)
    const position = group.localToWorld(center.clone())
    const target = visibleTriangles(
      body,
      new Matrix4().makeRotationFromEuler(rotation).setPosition(position),
      size / 2,
    )
    const geometry = new DecalGeometry(target, position, rotation, new Vector3(size, size, size))
    decal.geometry = geometry.applyMatrix4(group.matrixWorld.clone().invert())
  }
}

/**
 * Returns a mesh with the triangles of the body that are inside the decal's box and face outwards there. Projecting the
 * decal on all triangles would take half a second, and a large decal would also appear on the other side of the car.
 */
function visibleTriangles(body: Mesh, box: Matrix4, halfSize: number): Mesh {
  const toBox = box.invert().multiply(body.matrixWorld)
  const { index, attributes } = body.geometry
  const vertices = attributes.position!
  const positions = new Float32Array(vertices.count * 3)
  const vertex = new Vector3()
  for (let i = 0; i < vertices.count; i++)
    vertex
      .fromBufferAttribute(vertices, i)
      .applyMatrix4(toBox)
      .toArray(positions, i * 3)

  const orientationSign = Math.sign(toBox.determinant())
  const indices: number[] = []
  const count = index?.count ?? vertices.count
  for (let i = 0; i < count; i += 3) {
    const triangle = [0, 1, 2].map((step) => index?.getX(i + step) ?? i + step)
    const [a, b, c] = triangle.map((vertex) => vertex * 3) as [number, number, number]
    const isOutside = [0, 1, 2].some((axis) => {
      const [x, y, z] = [positions[a + axis]!, positions[b + axis]!, positions[c + axis]!]
      return Math.min(x, y, z) > halfSize || Math.max(x, y, z) < -halfSize
    })
    if (isOutside) continue
    const side = (p: number, q: number) =>
      (positions[p]! - positions[a]!) * (positions[q + 1]! - positions[a + 1]!)
    if (orientationSign * (side(b, c) - side(c, b)) > 0) indices.push(...triangle)
  }
  const part = new Mesh(new BufferGeometry())
  Object.assign(part.geometry.attributes, attributes)
  part.geometry.setIndex(indices)
  part.matrixWorld.copy(body.matrixWorld)
  return part
}
