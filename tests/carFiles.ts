/*
 * Builds binary glTF models, material files, small pictures and an environment map in memory. A
 * tree of named boxes becomes geometry whose bytes pile up in one binary buffer, while a JSON
 * description refers to them by index and byte offset. The same kind of tree yields the material
 * file, so passing one tree to both builders keeps the node names in step. The car, its other
 * wheels, a kit, a split body and a floor are such trees, and their positions are in the same
 * units.
 */
import sharp from 'sharp'
import { BoxGeometry, type BufferGeometry } from 'three'
import type { MaterialJson, NodeEntry } from '../src/engine/model/types'

interface Node {
  name: string
  /**
   * Offset from the parent node; [0, 0, 0] if left out.
   */
  at?: [number, number, number]
  /** Side lengths of a box. */
  box?: [number, number, number]
  /** A glTF material, for models without a material file. */
  material?: object
  children?: Node[]
}

/** Creates a binary glTF file that consists of boxes. */
export function modelOf(nodes: Node[]): Buffer {
  const parts: Buffer[] = []
  const json = {
    asset: { version: '2.0' },
    scene: 0,
    scenes: [{ nodes: [] as number[] }],
    nodes: [] as object[],
    meshes: [] as object[],
    materials: [] as object[],
    accessors: [] as object[],
    bufferViews: [] as object[],
    buffers: [{ byteLength: 0 }],
  }
  let offset = 0
  // Appends an array to the binary data and returns the index of its accessor. Each call starts
  // where the previous one ended, which `offset` remembers.
  const accessor = (
    array: ArrayBufferView,
    type: string,
    componentType: number,
    count: number,
    more = {},
  ) => {
    // A typed array can be a window on a larger buffer, so its own offset and length must be
    // passed on.
    const bytes = Buffer.from(array.buffer, array.byteOffset, array.byteLength)
    // Zero bytes fill up to a multiple of four: 6 bytes get -6 & 3 = 2 more, 8 bytes get none. The
    // view records the length without them, but `offset` has to include them.
    const padded = Buffer.concat([bytes, Buffer.alloc(-bytes.length & 3)])
    json.bufferViews.push({ buffer: 0, byteOffset: offset, byteLength: bytes.length })
    parts.push(padded)
    offset += padded.length
    return (
      json.accessors.push({ bufferView: json.bufferViews.length - 1, type, componentType, count, ...more }) -
      1
    )
  }
  const mesh = (geometry: BufferGeometry, material?: object) => {
    const floats = (name: string, type: string, more = {}) => {
      const { array, count } = geometry.getAttribute(name)
      return accessor(array as Float32Array, type, 5126, count, more)
    }
    // glTF requires minimum and maximum for positions, so the bounds are computed before that
    // accessor is written.
    geometry.computeBoundingBox()
    const { min, max } = geometry.boundingBox!
    const attributes = {
      POSITION: floats('position', 'VEC3', { min: min.toArray(), max: max.toArray() }),
      NORMAL: floats('normal', 'VEC3'),
      TEXCOORD_0: floats('uv', 'VEC2'),
      TEXCOORD_1: floats('uv', 'VEC2'),
    }
    const index = geometry.index!
    // A box split 4 x 4 x 4 has 6 sides with 5 x 5 vertices, 150 in all, so 16 bits are enough for
    // an index.
    const indices = accessor(Uint16Array.from(index.array), 'SCALAR', 5123, index.count)
    // Materials are compared by identity: nodes sharing one object share one entry, while an equal
    // copy gets its own.
    if (material && !json.materials.includes(material)) json.materials.push(material)
    const style = material && { material: json.materials.indexOf(material) }
    return json.meshes.push({ primitives: [{ attributes, indices, ...style }] }) - 1
  }
  // Children are added while the argument of `push` is still being built, so they precede their
  // parent in the list. The new length minus one is therefore the parent's own index.
  const add = ({ name, at = [0, 0, 0], box, material, children = [] }: Node): number =>
    json.nodes.push({
      name,
      translation: at,
      ...(box && { mesh: mesh(new BoxGeometry(...box, 4, 4, 4), material) }),
      ...(children.length && { children: children.map(add) }),
    }) - 1
  json.scenes[0]!.nodes = nodes.map(add)
  // Must follow the adding of all nodes, because each mesh moves `offset` on.
  json.buffers[0]!.byteLength = offset
  const chunk = (kind: number, bytes: Buffer) => {
    const head = Buffer.alloc(8)
    head.writeUInt32LE(bytes.length, 0)
    head.writeUInt32LE(kind, 4)
    return Buffer.concat([head, bytes])
  }
  const text = JSON.stringify(json)
  // The format wants the JSON chunk first and the binary chunk second. Trailing spaces don't
  // matter to a JSON parser.
  const body = Buffer.concat([
    chunk(0x4e4f534a, Buffer.from(text.padEnd(Math.ceil(Buffer.byteLength(text) / 4) * 4))),
    chunk(0x004e4942, Buffer.concat(parts)),
  ])
  const head = Buffer.from('glTF\x02\0\0\0\0\0\0\0', 'latin1')
  // The total length counts this header of 12 bytes, too.
  head.writeUInt32LE(body.length + 12, 8)
  return Buffer.concat([head, body])
}

/** Creates a material file that gives every mesh of a model the same material. */
export function surfacesOf(nodes: Node[], material: NodeEntry['material'] = {}): MaterialJson {
  const entry = ({ name, children = [] }: Node): NodeEntry => ({
    name,
    visible: !name.startsWith('check_'),
    material: { roughness: 0.6, metalness: 0, ...material },
    children: children.map(entry),
  })
  // Top-level nodes are keyed by name, so of two with the same name the last would win.
  return { data: Object.fromEntries(nodes.map((node) => [node.name, entry(node)])), imgs: {} }
}

const corners = { left_front: [38, 60], left_back: [38, -60], right_front: [-38, 60], right_back: [-38, -60] }
/**
 * A rim is 24 high around y = -18 and ends at -30, half a unit above the top of the floor in
 * GROUND.
 */
const wheel = (width: number): Node[] =>
  Object.entries(corners).map(([name, [x, z]], i) => ({
    name,
    at: [x!, -18, z!],
    children: [
      { name: `rim_0${i + 1}`, box: [width, 24, 24] },
      { name: `check_0${i + 1}`, box: [width, 20, 20] },
    ],
  }))

export const CAR: Node[] = [
  { name: 'carBody', at: [0, 4, 0], box: [74, 30, 190] },
  { name: 'carBody_01', at: [0, 24, 0], box: [50, 10, 80] },
  { name: 'licence', at: [0, 0, 96], box: [20, 5, 1] },
  { name: 'wheelHub', children: wheel(8) },
  {
    name: 'wheelBrake',
    children: Object.entries(corners).map(([name, [x, z]], i) => ({
      name: `${name}_B`,
      at: [x! * 0.9, -18, z!],
      children: [{ name: `caliper_0${i + 1}`, box: [2, 8, 8] }],
    })),
  },
  { name: 'Front_master', at: [0, 0, 96], box: [70, 8, 4] },
  { name: 'Back_master', at: [0, 10, -96], box: [70, 8, 4] },
  {
    name: 'Mirror_master',
    at: [0, 14, 40],
    children: [
      { name: 'mirrors', box: [90, 5, 5] },
      { name: 'carBody_color', box: [89, 4, 4] },
    ],
  },
  { name: 'Interior', at: [0, 10, 0] },
]
/** Other wheels for the car. Like its original ones, they are wide enough to touch the calipers. */
export const WHEELS = wheel(12)
export const KIT: Node[] = [
  { name: 'kit', children: [{ name: 'carBody_color', at: [0, 0, 100], box: [72, 10, 6] }] },
]
/**
 * Door and hood meet at z = -10: the door spans -10 to 90, the hood -90 to -10.
 */
export const SPLIT: Node[] = [
  {
    name: 'carBody_diy',
    children: [
      { name: 'door', at: [0, 4, 40], box: [74, 30, 100] },
      { name: 'hood', at: [0, 4, -50], box: [74, 30, 80] },
      { name: 'mirror_covers', at: [0, 14, 40], box: [90, 5, 5] },
    ],
  },
]
export const GROUND: Node[] = [{ name: 'floor', at: [0, -31, 0], box: [900, 1, 900] }]

export const picture = (background: string, type: 'png' | 'jpeg' = 'png') =>
  sharp({ create: { width: 8, height: 8, channels: 4, background } })
    .toFormat(type)
    .toBuffer()

/** Creates an environment map (HDR) with the same light from all directions. */
export function evenLight({ isDouble = false } = {}): Buffer {
  const [width, height] = [16, 8]
  const head = `#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y ${height} +X ${width}\n`
  // Each pixel is three mantissas and a shared exponent. One more in the exponent, 130 instead of
  // 129, doubles the light.
  return Buffer.concat([
    Buffer.from(head),
    Buffer.alloc(width * height * 4, Buffer.from([128, 128, 128, isDouble ? 130 : 129])),
  ])
}
