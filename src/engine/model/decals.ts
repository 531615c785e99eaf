import {
  Euler,
  Group,
  MathUtils,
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

interface Place {
  /** In the group's own coordinates: the body moves up and down with it. */
  centre: Vector3
  turn: Euler
  size: number
}

/** Pictures that staff stick on the body, one by one. */
export class Decals {
  readonly group = new Group()
  private readonly places = new Map<Mesh, Place>()

  constructor(
    private readonly body: Mesh,
    private readonly kind: 'lit' | 'unlit',
  ) {
    this.group.name = 'o_maper'
  }

  /** Where a tap would put a decal, from now on: the body may move while the picture loads. */
  aim({ point, face }: Intersection): Place {
    const { body, group, kind } = this
    group.updateWorldMatrix(true, false)
    const centre = group.worldToLocal(point.clone())
    const normal = (face?.normal ?? new Vector3(0, 1, 0)).clone().transformDirection(body.matrixWorld)
    const nose = new Object3D()
    nose.position.copy(centre)
    nose.lookAt(centre.clone().addScaledVector(normal, 10))
    const turn = nose.rotation.clone()
    if (kind === 'unlit') turn.z = Math.random() * 2 * Math.PI
    return { centre, turn, size: kind === 'lit' ? 100 : 20 }
  }

  stick(picture: Texture, place: Place): string {
    const look = { map: picture, transparent: true, polygonOffset: true, polygonOffsetFactor: -4 }
    const material =
      this.kind === 'lit'
        ? new MeshPhysicalMaterial({ ...look, roughness: 0.4, metalness: 0.5, clearcoat: 0.6 })
        : new MeshBasicMaterial({ ...look, depthWrite: false })
    const decal = new Mesh(undefined, material)
    let stamp = Date.now()
    while (this.find(`o_velnor_map_${stamp}`)) stamp++
    decal.name = `o_velnor_map_${stamp}`
    this.places.set(decal, place)
    this.group.add(decal)
    this.wrap(decal)
    return decal.name
  }

  move(name: string, to: keyof typeof WAYS) {
    this.change(name, ({ centre }) => centre.add(new Vector3(...WAYS[to])))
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

  private change(name: string, step: (place: Place) => void) {
    const decal = this.find(name)
    if (!decal) return
    step(this.places.get(decal)!)
    this.wrap(decal)
  }

  private wrap(decal: Mesh) {
    const { body, group } = this
    const { centre, turn, size } = this.places.get(decal)!
    group.updateWorldMatrix(true, false)
    body.updateWorldMatrix(true, false)
    const geometry = new DecalGeometry(
      body,
      group.localToWorld(centre.clone()),
      turn,
      new Vector3(size, size, size),
    )
    decal.geometry = geometry.applyMatrix4(group.matrixWorld.clone().invert())
  }
}
