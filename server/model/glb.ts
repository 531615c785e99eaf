import { Document, type Mesh, NodeIO, type Node as GltfNode } from '@gltf-transform/core'
import { KHRDracoMeshCompression, KHRMaterialsUnlit } from '@gltf-transform/extensions'
import draco3d from 'draco3dgltf'
import type { Point } from './math'
import { MeshBuilder } from './meshBuilder'

/** A node of a model. `at` is its position in its parent. */
export interface ModelNode {
  name: string
  at?: Point
  part?: MeshBuilder
  children?: ModelNode[]
  /** The node can have the body's paint, which needs the ambient occlusion of each point. */
  isPainted?: boolean
  /** A texture that the model file contains. It is shown without lighting. */
  picture?: { body: Buffer; type: string }
}

const encoder = draco3d.createEncoderModule()

/** Writes a binary glTF file with compressed meshes. */
export async function writeGlb(nodes: ModelNode[]): Promise<Buffer> {
  const document = new Document()
  const buffer = document.createBuffer()
  const scene = document.createScene()
  document
    .createExtension(KHRDracoMeshCompression)
    .setRequired(true)
    .setEncoderOptions({
      method: KHRDracoMeshCompression.EncoderMethod.EDGEBREAKER,
      encodeSpeed: 3,
      decodeSpeed: 5,
      // Round the points of all parts to one grid. Otherwise there would be gaps between neighbouring parts.
      quantizationVolume: 'scene',
      quantizationBits: { POSITION: 14, NORMAL: 12, TEX_COORD: 12 },
    })
  const accessor = (type: 'SCALAR' | 'VEC2' | 'VEC3', array: Float32Array | Uint32Array) =>
    document.createAccessor().setType(type).setArray(array).setBuffer(buffer)

  function meshOf({ name, part, picture, isPainted }: ModelNode) {
    const { points, normals, uvs, ambientOcclusion, triangles } = part!
    const primitive = document
      .createPrimitive()
      .setIndices(accessor('SCALAR', new Uint32Array(triangles)))
      .setAttribute('POSITION', accessor('VEC3', new Float32Array(points.flat())))
      .setAttribute('NORMAL', accessor('VEC3', new Float32Array(normals.flat())))
    const hasUvs = uvs.some(([u, v]) => u || v)
    // Leave out empty texture coordinates. With them, metal flakes would be stretched to long lines.
    if (hasUvs) primitive.setAttribute('TEXCOORD_0', accessor('VEC2', new Float32Array(uvs.flat())))
    // The second texture coordinates hold the ambient occlusion, as a position on a gradient from dark to bright.
    if (isPainted)
      primitive.setAttribute(
        'TEXCOORD_1',
        accessor('VEC2', new Float32Array(ambientOcclusion.flatMap((value) => [value, 0.5]))),
      )
    const material = document.createMaterial(name)
    if (picture) {
      const texture = document
        .createTexture(name)
        .setImage(new Uint8Array(picture.body))
        .setMimeType(picture.type)
      material
        .setBaseColorTexture(texture)
        .setExtension('KHR_materials_unlit', document.createExtension(KHRMaterialsUnlit).createUnlit())
    }
    return document.createMesh(name).addPrimitive(primitive.setMaterial(material))
  }
  const meshes = new Map<MeshBuilder, Mesh>()
  function nodeOf(node: ModelNode): GltfNode {
    const gltfNode = document.createNode(node.name)
    if (node.at) gltfNode.setTranslation(node.at)
    if (node.part?.triangles.length) {
      const mesh = meshes.get(node.part) ?? meshOf(node)
      meshes.set(node.part, mesh)
      gltfNode.setMesh(mesh)
    }
    for (const child of node.children ?? []) gltfNode.addChild(nodeOf(child))
    return gltfNode
  }
  for (const node of nodes) scene.addChild(nodeOf(node))
  const io = new NodeIO()
    .registerExtensions([KHRDracoMeshCompression, KHRMaterialsUnlit])
    .registerDependencies({ 'draco3d.encoder': await encoder })
  return Buffer.from(await io.writeBinary(document))
}

const decoder = draco3d.createDecoderModule()

/** Reads the nodes of a file that `writeGlb()` has written. */
export async function readNodes(file: Uint8Array): Promise<ModelNode[]> {
  const io = new NodeIO()
    .registerExtensions([KHRDracoMeshCompression, KHRMaterialsUnlit])
    .registerDependencies({ 'draco3d.decoder': await decoder })
  // The reader needs data that begins at a multiple of four bytes. A copy does, a file from another thread may not.
  const document = await io.readBinary(new Uint8Array(file))
  function partOf(mesh: Mesh): MeshBuilder {
    const part = new MeshBuilder()
    const [primitive] = mesh.listPrimitives()
    const read = (name: string) => primitive!.getAttribute(name)
    const [points, normals, uv, ambientOcclusion] = ['POSITION', 'NORMAL', 'TEXCOORD_0', 'TEXCOORD_1'].map(
      read,
    )
    for (let i = 0; i < points!.getCount(); i++)
      part.add(
        [points!.getElement(i, [0, 0, 0]), normals!.getElement(i, [0, 0, 0])],
        uv?.getElement(i, [0, 0]),
        ambientOcclusion?.getElement(i, [0, 0])[0],
      )
    for (const corner of primitive!.getIndices()!.getArray()!) part.triangles.push(corner)
    return part
  }
  const nodeOf = (node: GltfNode): ModelNode => {
    const mesh = node.getMesh()
    return {
      name: node.getName(),
      at: node.getTranslation(),
      part: mesh ? partOf(mesh) : undefined,
      children: node.listChildren().map(nodeOf),
    }
  }
  return document.getRoot().listScenes()[0]!.listChildren().map(nodeOf)
}
