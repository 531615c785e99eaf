import sharp from 'sharp'
import type { MaterialEntry } from '../../src/engine/model/materialFile'
import type { Body } from '../shop/cars'
import { type KitName, kitParts } from './accessories'
import { cross, minus, type Point, unit } from './blend'
import { brakeNodes, carNodes, treeOf, wheelNodes } from './car'
import type { ModelNode } from './glb'
import { type LiveryName, liverySheet } from './liveries'
import { Part } from './part'
import { type Camera, meshesOf, photograph } from './photo'
import { JPEG } from './scenery'
import { SCENES } from './scenes'
import { shapeOf } from './shape'
import { type Finish, FINISHES, surfaceOf } from './surfaces'
import type { WheelName } from './wheels'

/** What a tile of the shop shows. */
export type CoverOrder =
  | { shows: 'car'; body: Body; colour: string; livery?: LiveryName }
  | { shows: 'wheel'; design: WheelName }
  | { shows: 'brake'; pistons: 4 | 6 }
  | { shows: 'kit'; name: KitName }
  | { shows: 'film'; finish: Finish; colour: string }
  | { shows: 'scene'; scene: string }

const THREE_QUARTERS: Camera = { from: [280, 48, 400], to: [2, -3, 0], wide: 22.5 }
const SIZE = [480, 300] as const

const paintOf = (colour: string, finish: Finish = 'metallic'): MaterialEntry => ({
  ...FINISHES[finish],
  color: `#${colour}`,
  isBody: true,
})
const PLATE: MaterialEntry = { color: '#b9dcc5', roughness: 0.4 }
const wearing = (paint: MaterialEntry) => (name: string) =>
  name.startsWith('carBody') ? paint : name === 'licence' ? PLATE : surfaceOf(name)

/** Cars are made once for all the photographs of a thread. */
const cars = new Map<Body, ModelNode[]>()
function carOf(body: Body): ModelNode[] {
  const nodes = cars.get(body) ?? carNodes(body)
  cars.set(body, nodes)
  return nodes
}

/** A camera that sees an accessory large. */
const CLOSE: Record<string, Camera> = {
  front: { from: [150, 30, 330], to: [14, -16, 92], wide: 15 },
  wing: { from: [-150, 70, -330], to: [0, 10, -92], wide: 17 },
  mirror: { from: [190, 40, 230], to: [41, 14, 34], wide: 4 },
  knives: { from: [230, 5, 260], to: [36, -14, 88], wide: 5 },
}
const cameraOf = (name: KitName): Camera =>
  name === 'knives'
    ? CLOSE.knives!
    : name.startsWith('mirror')
      ? CLOSE.mirror!
      : name === 'wing' || name === 'ducktail'
        ? CLOSE.wing!
        : CLOSE.front!

/** A car that wears an accessory in place of its own part. */
function withKit(name: KitName): ModelNode[] {
  const shape = shapeOf('sedan')
  const stock = {
    front: 'Front_master',
    wing: 'Back_master',
    ducktail: 'Back_master',
    mirror: 'Mirror_master',
    lip: 'frontLip',
    knives: 'airKnife',
  }[name.split('_')[0]!]
  return [...carOf('sedan').filter((node) => node.name !== stock), ...treeOf(kitParts(name, shape), shape)]
}

/** A car's photograph before its scene. */
async function sceneCover(name: string): Promise<Buffer> {
  const scene = SCENES[name]!
  const { from, to, wide } = THREE_QUARTERS
  const ahead = unit(minus(to, from))
  const aside = unit(cross(ahead, [0, 1, 0]))
  const up = cross(aside, ahead)
  const [width, height] = SIZE
  const reach = (2 * Math.tan((wide * Math.PI) / 360) * 1.6) / width
  const ground = Buffer.alloc(width * height * 3)
  for (let i = 0; i < width * height; i++) {
    const [x, y] = [
      ((i % width) + 0.5 - width / 2) * reach,
      (height / 2 - Math.floor(i / width) - 0.5) * reach,
    ]
    const ray = unit([0, 1, 2].map((k) => ahead[k]! + aside[k]! * x + up[k]! * y) as Point)
    scene.sky(ray).forEach((value, c) => (ground[i * 3 + c] = 225 * Math.min(1, value)))
  }
  const car = await photograph(
    meshesOf(carOf('sedan'), wearing(paintOf('8f979e'))),
    THREE_QUARTERS,
    scene,
    SIZE,
  )
  return sharp(ground, { raw: { width, height, channels: 3 } })
    .composite([{ input: car }])
    .jpeg(JPEG)
    .toBuffer()
}

export async function cover(order: CoverOrder): Promise<Buffer> {
  const scene = SCENES.studio!
  switch (order.shows) {
    case 'car': {
      const meshes = meshesOf(carOf(order.body), wearing(paintOf(order.colour)))
      return photograph(
        meshes,
        THREE_QUARTERS,
        scene,
        SIZE,
        order.livery && (await liverySheet(order.livery)),
      )
    }
    case 'kit':
      return photograph(
        meshesOf(withKit(order.name), wearing(paintOf('7a0d14'))),
        cameraOf(order.name),
        scene,
        SIZE,
      )
    case 'wheel':
    case 'brake': {
      const shape = shapeOf('sedan')
      const nodes =
        order.shows === 'wheel'
          ? wheelNodes(shape, order.design, false)
          : brakeNodes(shape, order.pistons, false)
      const [wheel] = nodes
      return photograph(
        meshesOf([{ ...wheel!, at: [0, 0, 0] }], surfaceOf),
        { from: [150, 14, 52], to: [0, 0, 0], wide: order.shows === 'wheel' ? 12.5 : 7.5 },
        scene,
        [300, 300],
      )
    }
    case 'film': {
      // A draped corner: a dome shows how a film takes the light.
      const part = new Part().blob([0, 0, 0], [75, 50, 30], 3, undefined, 96, 64)
      const surface = { ...paintOf(order.colour, order.finish) }
      return photograph(
        [{ part, surface }],
        { from: [60, 60, 260], to: [0, 16, 0], wide: 19 },
        scene,
        [240, 240],
      )
    }
    case 'scene':
      return sceneCover(order.scene)
  }
}
