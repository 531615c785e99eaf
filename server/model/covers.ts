import sharp, { type Sharp } from 'sharp'
import type { Body } from '../shop/cars'
import { type KitName, kitParts } from './accessories'
import { along, clamp, minus, type Point, unit } from './blend'
import { brakeNodes, treeOf, wheelNodes } from './car'
import type { FaceName } from './faces'
import { type ModelNode, nodesOf } from './glb'
import { type LiveryName, liverySheet } from './liveries'
import { GROUND } from './measures'
import { type Camera, type Dress, meshesOf, photograph, raysOf } from './photo'
import { type CarScene, grain, JPEG } from './scenery'
import { SCENES } from './scenes'
import { shapeOf } from './shape'
import { sheenOf } from './sheens'
import { type Finish, FINISHES, sheetOf, surfaceOf } from './surfaces'
import type { WheelName } from './wheels'

/** What a tile of the shop shows. */
export type CoverOrder =
  | { shows: 'car' | 'portrait'; body: Body; maker?: FaceName; colour: string; livery?: LiveryName }
  | { shows: 'wheel'; design: WheelName; colour?: string | undefined }
  | { shows: 'brake'; pistons: 4 | 6; colour?: string | undefined }
  | { shows: 'kit'; body: Body; maker?: FaceName; name: KitName; colour?: string | undefined }
  | { shows: 'film'; finish: Finish; colour: string }
  | { shows: 'scene'; scene: string }
  | { shows: 'photo'; scene: string; body: Body; colour: string }

const THREE_QUARTERS: Camera = { from: [280, 48, 400], to: [-4, -3, 4.5], wide: 22.5 }
const SIZE = [480, 300] as const
/** A film's card shows this piece of a car, as the editor's first view does. */
export const SWATCH: Camera = { from: [256, 10, 360], to: [35, 4.2, 47], wide: 2.5 }

/** The car on a photograph, whose file is needed for it. */
export function carOn(order: CoverOrder): { body: Body; maker?: FaceName } | undefined {
  if (order.shows === 'film') return { body: 'sedan' }
  return 'body' in order ? { body: order.body, ...('maker' in order && { maker: order.maker }) } : undefined
}
/** A thread reads a car once for photographs in a row. More of them would fill the memory. */
const CARS_KEPT = 2
const cars = new Map<string, Promise<ModelNode[]>>()
function carOf(name: string, file: Uint8Array): Promise<ModelNode[]> {
  const nodes = cars.get(name) ?? nodesOf(file)
  cars.delete(name)
  cars.set(name, nodes)
  if (cars.size > CARS_KEPT) cars.delete(cars.keys().next().value!)
  return nodes
}

/** Meshes of accessories that take the colour of a card. */
const COLOURED = /^(rim|caliper|caps|feet|blades)(_|$)/
const fitted = (name: string, colour?: string): Dress => {
  const surface = surfaceOf(name)
  return { surface: colour && COLOURED.test(name) ? { ...surface, color: `#${colour}` } : surface }
}

interface Coat {
  colour: string
  /** Of an accessory on the car. */
  accessory?: string | undefined
  finish?: Finish
  livery?: LiveryName
}
/** What a car's meshes wear: paint, perhaps with a livery, and its number plates. */
async function wearing({ colour, accessory, finish = 'metallic', livery }: Coat) {
  const surface = { ...FINISHES[finish], color: `#${colour}` }
  const picture = livery && (await liverySheet(livery))
  // A sheen lies on the body alone.
  const paint: Dress = { surface, picture, weave: await sheetOf(surface) }
  const body: Dress = { ...paint, sheen: sheenOf(surface.color) }
  const plate: Dress = { surface: surfaceOf('licence'), picture: await sheetOf(surfaceOf('licence')) }
  return (name: string): Dress =>
    name === 'carBody'
      ? body
      : name.startsWith('carBody')
        ? paint
        : name === 'licence'
          ? plate
          : fitted(name, accessory)
}

/** A camera that sees an accessory of the saloon large. */
const CLOSE: Record<string, Camera> = {
  front: { from: [150, 30, 330], to: [14, -16, 92], wide: 15 },
  wing: { from: [-150, 70, -330], to: [0, 10, -92], wide: 17 },
  mirror: { from: [190, 40, 230], to: [41, 14, 34], wide: 4 },
  knives: { from: [230, 5, 260], to: [33, -13, 88], wide: 7 },
}
const WHOLE_WHEEL: Camera = { from: [150, 14, 52], to: [0, 0, 0], wide: 19 }
const CALIPER: Camera = { from: [150, 14, 52], to: [2, 0.5, -6.5], wide: 6.5 }

const kitNodes = (name: KitName, body: Body) => {
  const shape = shapeOf(body)
  return treeOf(kitParts(name, shape), shape)
}
function middleOf(nodes: ModelNode[]): Point {
  const points = nodes.flatMap(({ part, children = [] }) =>
    [part, ...children.map((child) => child.part)].flatMap((own) => own?.points ?? []),
  )
  return [0, 1, 2].map((axis) => {
    const places = points.map((point) => point[axis]!)
    return (places.reduce((a, b) => Math.min(a, b)) + places.reduce((a, b) => Math.max(a, b))) / 2
  }) as Point
}
/** Cars of other bodies have the accessory elsewhere; the camera goes along. */
function cameraOf(name: KitName, body: Body): Camera {
  const { from, to, wide } =
    name === 'knives'
      ? CLOSE.knives!
      : name.startsWith('mirror')
        ? CLOSE.mirror!
        : name === 'wing' || name === 'ducktail'
          ? CLOSE.wing!
          : CLOSE.front!
  const off = minus(middleOf(kitNodes(name, body)), middleOf(kitNodes(name, 'sedan')))
  return { from: along(from, off, 1), to: along(to, off, 1), wide }
}

/** A car that wears an accessory in place of its own part. */
function withKit(car: ModelNode[], name: KitName, body: Body): ModelNode[] {
  const stock = {
    front: 'Front_master',
    wing: 'Back_master',
    ducktail: 'Back_master',
    mirror: 'Mirror_master',
    lip: 'frontLip',
    knives: 'airKnife',
  }[name.split('_')[0]!]
  return [...car.filter((node) => node.name !== stock), ...kitNodes(name, body)]
}

type Size = readonly [width: number, height: number]
/** What a camera sees of a scene where nothing stands. */
function backdrop(camera: Camera, [width, height]: Size, scene: CarScene) {
  const { ahead, aside, up } = raysOf(camera)
  const reach = (2 * Math.tan((camera.wide * Math.PI) / 360)) / width
  const pixels = Buffer.alloc(width * height * 3)
  for (let i = 0; i < width * height; i++) {
    const [x, y] = [
      ((i % width) + 0.5 - width / 2) * reach,
      (height / 2 - Math.floor(i / width) - 0.5) * reach,
    ]
    const ray = unit([0, 1, 2].map((k) => ahead[k]! + aside[k]! * x + up[k]! * y) as Point)
    scene
      .behind(camera.from, ray)
      .forEach((value, c) => (pixels[i * 3 + c] = 255 * clamp(value + grain(i, c) / 255)))
  }
  return sharp(pixels, { raw: { width, height, channels: 3 } })
}

/** A scene alone: it is offered for every car. */
const EMPTY: Camera = { from: [330, 40, 560], to: [0, 50, 0], wide: 52 }
/** With a car before it; low enough to see what lies around. */
const IN_SCENE: Camera = { from: [270, 8, 388], to: [0, 3, 0], wide: 27 }
/** Looked at twice across and down: thin lines would break. */
const sceneBehind = (camera: Camera, scene: CarScene) =>
  backdrop(camera, [SIZE[0] * 2, SIZE[1] * 2], scene).resize(...SIZE)

/** The camera of a catalogue's picture, which is also shown as an upright slice of its middle. */
const PORTRAIT: Camera = { from: [262, 22, 390], to: [2, -9, 0], wide: 26 }

/** The same dark floor is below every car. */
const floors = new Map<number, Sharp>()
function floorOf(size: Size): Sharp {
  const known = floors.get(size[0])
  if (known) return known.clone()
  const floor = backdrop(PORTRAIT, size, SCENES.studio!)
  floors.set(size[0], floor)
  return floor.clone()
}

/** A car on a dark floor in which it is mirrored. */
async function portrait(car: ModelNode[], coat: Coat, size: Size): Promise<Buffer> {
  const { studio } = SCENES
  const worn = await wearing(coat)
  const half = size.map((length) => length / 2) as [number, number]
  const below = ([x, y, z]: Point): Point => [x, 2 * GROUND - y, z]
  const mirrored = { ...PORTRAIT, from: below(PORTRAIT.from), to: below(PORTRAIT.to) }
  const standing = car.filter(({ name }) => name !== 'shadow')
  const [photo, reflection] = await Promise.all([
    photograph(meshesOf(car, worn), PORTRAIT, studio!, size),
    photograph(meshesOf(standing, worn), mirrored, studio!, half, 1),
  ])
  const mirror = await sharp(reflection)
    .flip()
    .resize(...size)
    .blur(size[0] / 260)
    .composite([
      {
        input: Buffer.from([0, 0, 0, 34]),
        raw: { width: 1, height: 1, channels: 4 },
        tile: true,
        blend: 'dest-in',
      },
    ])
    .png()
    .toBuffer()
  return floorOf(size)
    .composite([{ input: mirror }, { input: photo }])
    .jpeg({ quality: 88 })
    .toBuffer()
}

/** Takes a tile's photograph; `file` is the model of the car on it. */
export async function cover(
  order: CoverOrder,
  isSmall: boolean,
  file: Uint8Array = new Uint8Array(),
): Promise<Buffer> {
  const { studio } = SCENES
  const shown = carOn(order)
  const car = shown ? await carOf([...Object.values(shown), isSmall].join(), file) : []
  switch (order.shows) {
    case 'car':
      return photograph(meshesOf(car, await wearing(order)), THREE_QUARTERS, studio!, SIZE)
    case 'portrait':
      return portrait(car, order, isSmall ? [240, 240] : [960, 960])
    case 'kit':
      return photograph(
        meshesOf(
          withKit(car, order.name, order.body),
          await wearing({ colour: '7a0d14', accessory: order.colour }),
        ),
        cameraOf(order.name, order.body),
        studio!,
        SIZE,
      )
    case 'wheel':
    case 'brake': {
      const shape = shapeOf('sedan')
      const [wheel] =
        order.shows === 'wheel'
          ? wheelNodes(shape, order.design, false)
          : brakeNodes(shape, order.pistons, false)
      return photograph(
        meshesOf([{ ...wheel!, at: [0, 0, 0] }], (name) => fitted(name, order.colour)),
        order.shows === 'wheel' ? WHOLE_WHEEL : order.colour ? CALIPER : { ...WHOLE_WHEEL, wide: 12 },
        studio!,
        SIZE,
      )
    }
    case 'film':
      return photograph(
        meshesOf(car, await wearing({ colour: order.colour, finish: order.finish })),
        SWATCH,
        studio!,
        [256, 160],
      )
    case 'scene':
      return sceneBehind(EMPTY, SCENES[order.scene]!).jpeg(JPEG).toBuffer()
    case 'photo': {
      const scene = SCENES[order.scene]!
      const photo = await photograph(meshesOf(car, await wearing(order)), IN_SCENE, scene, SIZE)
      return sceneBehind(IN_SCENE, scene)
        .composite([{ input: photo }])
        .jpeg(JPEG)
        .toBuffer()
    }
  }
}
