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

const SMALLEST = 2
const TURN = 0.15
const WAYS = { up: [0, 1, 0], down: [0, -1, 0], left: [0, 0, 1], right: [0, 0, -1] } as const

interface DecalTransform {
  /** In the group's own coordinates: the body moves up and down with it. */
  center: Vector3
  turn: Euler
  size: number
}

/** Pictures that staff stick on the body, one by one. */
export class Decals {
  readonly group = new Group()
  private readonly places = new Map<Mesh, DecalTransform>()

  constructor(
    private readonly body: Mesh,
    private readonly kind: 'lit' | 'unlit',
  ) {
    this.group.name = 'o_maper'
  }

  /** Where a tap would put a decal, from now on: the body may move while the picture loads. */
  aim({ point, face }: Intersection): DecalTransform {
    const { body, group, kind } = this
    group.updateWorldMatrix(true, false)
    const center = group.worldToLocal(point.clone())
    const normal = (face?.normal ?? new Vector3(0, 1, 0)).clone().transformDirection(body.matrixWorld)
    const nose = new Object3D()
    nose.position.copy(center)
    nose.lookAt(center.clone().addScaledVector(normal, 10))
    const turn = nose.rotation.clone()
    if (kind === 'unlit') turn.z = Math.random() * 2 * Math.PI
    return { center, turn, size: kind === 'lit' ? 100 : 20 }
  }

  stick(picture: Texture, place: DecalTransform): string {
    // Where it is transparent it must not hide a decal below it.
    const look = {
      map: picture,
      transparent: true,
      depthWrite: false,
      polygonOffset: true,
      polygonOffsetFactor: -4,
    }
    const material =
      this.kind === 'lit'
        ? new MeshPhysicalMaterial({ ...look, roughness: 0.4, metalness: 0.5, clearcoat: 0.6 })
        : new MeshBasicMaterial(look)
    const decal = new Mesh(undefined, material)
    let stamp = Date.now()
    while (this.find(`o_velnor_map_${stamp}`)) stamp++
    decal.name = `o_velnor_map_${stamp}`
    // On top of a livery, from wherever the car is seen.
    decal.renderOrder = 1
    this.places.set(decal, place)
    this.group.add(decal)
    this.wrap(decal)
    return decal.name
  }

  move(name: string, to: keyof typeof WAYS) {
    this.change(name, ({ center }) => center.add(new Vector3(...WAYS[to])))
  }

  scale(name: string, by: 'more' | 'less') {
    this.change(name, (place) => (place.size = Math.max(SMALLEST, place.size + (by === 'more' ? 2 : -2))))
  }

  turn(name: string, by: 1 | -1) {
    this.change(name, ({ turn }) => (turn.z = MathUtils.euclideanModulo(turn.z + by * TURN, 2 * Math.PI)))
  }

  remove(name: string) {
    const decal = this.find(name)
    if (!decal) return
    decal.removeFromParent()
    this.places.delete(decal)
  }

  clear() {
    this.group.clear()
    this.places.clear()
  }

  private find = (name: string) => [...this.places.keys()].find((decal) => decal.name === name)

  private change(name: string, step: (place: DecalTransform) => void) {
    const decal = this.find(name)
    if (!decal) return
    step(this.places.get(decal)!)
    this.wrap(decal)
  }

  private wrap(decal: Mesh) {
    const { body, group } = this
    const { center, turn, size } = this.places.get(decal)!
    group.updateWorldMatrix(true, false)
    body.updateWorldMatrix(true, false)
    const at = group.localToWorld(center.clone())
    const near = facing(body, new Matrix4().makeRotationFromEuler(turn).setPosition(at), size / 2)
    const geometry = new DecalGeometry(near, at, turn, new Vector3(size, size, size))
    decal.geometry = geometry.applyMatrix4(group.matrixWorld.clone().invert())
  }
}

/**
 * The part of a body on which a decal may lie: the triangles that reach into its box and face the viewer. Cutting
 * through all of them takes half a second, and a large decal would show on the other flank as well.
 */
function facing(body: Mesh, box: Matrix4, half: number): Mesh {
  const toBox = box.invert().multiply(body.matrixWorld)
  const { index, attributes } = body.geometry
  const corners = attributes.position!
  const places = new Float32Array(corners.count * 3)
  const corner = new Vector3()
  for (let i = 0; i < corners.count; i++)
    corner
      .fromBufferAttribute(corners, i)
      .applyMatrix4(toBox)
      .toArray(places, i * 3)

  const front = Math.sign(toBox.determinant())
  const kept: number[] = []
  const count = index?.count ?? corners.count
  for (let i = 0; i < count; i += 3) {
    const triangle = [0, 1, 2].map((step) => index?.getX(i + step) ?? i + step)
    const [a, b, c] = triangle.map((vertex) => vertex * 3) as [number, number, number]
    const isOutside = [0, 1, 2].some((axis) => {
      const [x, y, z] = [places[a + axis]!, places[b + axis]!, places[c + axis]!]
      return Math.min(x, y, z) > half || Math.max(x, y, z) < -half
    })
    if (isOutside) continue
    const side = (p: number, q: number) => (places[p]! - places[a]!) * (places[q + 1]! - places[a + 1]!)
    if (front * (side(b, c) - side(c, b)) > 0) kept.push(...triangle)
  }
  const part = new Mesh(new BufferGeometry())
  Object.assign(part.geometry.attributes, attributes)
  part.geometry.setIndex(kept)
  part.matrixWorld.copy(body.matrixWorld)
  return part
}
