import sharp, { type Sharp } from 'sharp'
import type { Body } from '../shop/cars'
import { type KitName, kitParts } from './accessories'
import { addScaled, clamp, subtract, type Point, normalize } from './math'
import { brakeNodes, nodesOf, wheelNodes } from './car'
import type { MakerDesignName } from './makerDesigns'
import { type ModelNode, readNodes } from './glb'
import { type LiveryName, liveryPixels } from './liveries'
import { GROUND } from './measures'
import { type Camera, type MeshMaterial, meshesOf, rasterize, cameraAxes } from './rasterizer'
import { type CarScene, randomAt, JPEG } from './scenery'
import { SCENES } from './scenes'
import { shapeOf } from './shape'
import { filmEffectOf } from './colorShifts'
import { type Finish, FINISHES, textureOf, surfaceOf } from './surfaces'
import type { WheelName } from './wheels'

/** Describes the picture on a product tile. */
export type CoverPhoto =
  | { shows: 'car' | 'portrait'; body: Body; maker?: MakerDesignName; color: string; livery?: LiveryName }
  | { shows: 'wheel'; design: WheelName; color?: string | undefined }
  | { shows: 'brake'; pistons: 4 | 6; color?: string | undefined }
  | { shows: 'kit'; body: Body; maker?: MakerDesignName; name: KitName; color?: string | undefined }
  | { shows: 'film'; finish: Finish; color: string }
  | { shows: 'scene'; scene: string }
  | { shows: 'photo'; scene: string; body: Body; color: string }

const THREE_QUARTERS: Camera = { from: [280, 48, 400], to: [-4, -3, 4.5], fovDegrees: 22.5 }
const SIZE = [480, 300] as const
/** The detail of a car on the card of a film, from the same direction as the editor's first view. */
export const FILM_CLOSE_UP: Camera = { from: [256, 10, 360], to: [35, 4.2, 47], fovDegrees: 2.5 }

/** The car model that a picture needs. Returns undefined if the picture shows no car. */
export function carModelFor(cover: CoverPhoto): { body: Body; maker?: MakerDesignName } | undefined {
  if (cover.shows === 'film') return { body: 'sedan' }
  return 'body' in cover ? { body: cover.body, ...('maker' in cover && { maker: cover.maker }) } : undefined
}
/** Number of car models that a worker thread keeps after reading their files. More would need too much memory. */
const CACHED_CARS = 2
const cars = new Map<string, Promise<ModelNode[]>>()
function loadCar(name: string, file: Uint8Array): Promise<ModelNode[]> {
  const nodes = cars.get(name) ?? readNodes(file)
  cars.delete(name)
  cars.set(name, nodes)
  if (cars.size > CACHED_CARS) cars.delete(cars.keys().next().value!)
  return nodes
}

/** Meshes of accessories that take the color of the color card. */
const COLORED_MESHES = /^(rim|caliper|caps|feet|blades)(_|$)/
const accessoryMaterial = (name: string, color?: string): MeshMaterial => {
  const surface = surfaceOf(name)
  return { surface: color && COLORED_MESHES.test(name) ? { ...surface, color: `#${color}` } : surface }
}

interface CarAppearance {
  color: string
  /** Color of an accessory on the car. */
  accessory?: string | undefined
  finish?: Finish
  livery?: LiveryName
}
/** Returns a function that gives the material of a car's mesh by its name. */
async function carMaterials({ color, accessory, finish = 'metallic', livery }: CarAppearance) {
  const surface = { ...FINISHES[finish], color: `#${color}` }
  const picture = livery && (await liveryPixels(livery))
  // Only the body shows the color shift of a film.
  const paint: MeshMaterial = { surface, picture, tiledTexture: await textureOf(surface) }
  const body: MeshMaterial = { ...paint, filmEffect: filmEffectOf(surface.color) }
  const plate: MeshMaterial = {
    surface: surfaceOf('licence'),
    picture: await textureOf(surfaceOf('licence')),
  }
  return (name: string): MeshMaterial =>
    name === 'carBody'
      ? body
      : name.startsWith('carBody')
        ? paint
        : name === 'licence'
          ? plate
          : accessoryMaterial(name, accessory)
}

/** Cameras for close-ups of accessories on the saloon. */
const CLOSE_UPS: Record<string, Camera> = {
  front: { from: [150, 30, 330], to: [14, -16, 92], fovDegrees: 15 },
  wing: { from: [-150, 70, -330], to: [0, 10, -92], fovDegrees: 17 },
  mirror: { from: [190, 40, 230], to: [41, 14, 34], fovDegrees: 4 },
  knives: { from: [230, 5, 260], to: [33, -13, 88], fovDegrees: 7 },
}
const WHOLE_WHEEL: Camera = { from: [150, 14, 52], to: [0, 0, 0], fovDegrees: 19 }
const CALIPER: Camera = { from: [150, 14, 52], to: [2, 0.5, -6.5], fovDegrees: 6.5 }

const kitNodes = (name: KitName, body: Body) => {
  const shape = shapeOf(body)
  return nodesOf(kitParts(name, shape), shape)
}
function centerOf(nodes: ModelNode[]): Point {
  const points = nodes.flatMap(({ part, children = [] }) =>
    [part, ...children.map((child) => child.part)].flatMap((mesh) => mesh?.points ?? []),
  )
  return [0, 1, 2].map((axis) => {
    const places = points.map((point) => point[axis]!)
    return (places.reduce((a, b) => Math.min(a, b)) + places.reduce((a, b) => Math.max(a, b))) / 2
  }) as Point
}
/**
 * The camera for an accessory. It is moved by the difference between the accessory's positions on this body and on the
 * saloon.
 */
function cameraOf(name: KitName, body: Body): Camera {
  const { from, to, fovDegrees } =
    name === 'knives'
      ? CLOSE_UPS.knives!
      : name.startsWith('mirror')
        ? CLOSE_UPS.mirror!
        : name === 'wing' || name === 'ducktail'
          ? CLOSE_UPS.wing!
          : CLOSE_UPS.front!
  const offset = subtract(centerOf(kitNodes(name, body)), centerOf(kitNodes(name, 'sedan')))
  return { from: addScaled(from, offset, 1), to: addScaled(to, offset, 1), fovDegrees }
}

/** Replaces an original part of a car by an accessory. */
function replaceByKit(car: ModelNode[], name: KitName, body: Body): ModelNode[] {
  const originalPart = {
    front: 'Front_master',
    wing: 'Back_master',
    ducktail: 'Back_master',
    mirror: 'Mirror_master',
    lip: 'frontLip',
    knives: 'airKnife',
  }[name.split('_')[0]!]
  return [...car.filter((node) => node.name !== originalPart), ...kitNodes(name, body)]
}

type Size = readonly [width: number, height: number]
/** Renders only the background of a scene. */
function renderBackground(camera: Camera, [width, height]: Size, scene: CarScene) {
  const { ahead, aside, up } = cameraAxes(camera)
  const reach = (2 * Math.tan((camera.fovDegrees * Math.PI) / 360)) / width
  const pixels = Buffer.alloc(width * height * 3)
  for (let i = 0; i < width * height; i++) {
    const [x, y] = [
      ((i % width) + 0.5 - width / 2) * reach,
      (height / 2 - Math.floor(i / width) - 0.5) * reach,
    ]
    const ray = normalize([0, 1, 2].map((k) => ahead[k]! + aside[k]! * x + up[k]! * y) as Point)
    scene
      .backgroundAt(camera.from, ray)
      .forEach((value, c) => (pixels[i * 3 + c] = 255 * clamp(value + randomAt(i, c) / 255)))
  }
  return sharp(pixels, { raw: { width, height, channels: 3 } })
}

/** Camera for pictures of an empty scene. */
const EMPTY: Camera = { from: [330, 40, 560], to: [0, 50, 0], fovDegrees: 52 }
/** Camera for pictures of a car in a scene, low enough to show the surroundings. */
const IN_SCENE: Camera = { from: [270, 8, 388], to: [0, 3, 0], fovDegrees: 27 }
/** Renders the background at double size and scales it down. Otherwise thin lines would break. */
const renderScene = (camera: Camera, scene: CarScene) =>
  renderBackground(camera, [SIZE[0] * 2, SIZE[1] * 2], scene).resize(...SIZE)

/** Camera for pictures in the catalogue, which also shows an upright strip from their middle. */
const PORTRAIT: Camera = { from: [262, 22, 390], to: [2, -9, 0], fovDegrees: 26 }

/** Backgrounds of portraits by width. They are the same for all cars. */
const floors = new Map<number, Sharp>()
function floorOf(size: Size): Sharp {
  const known = floors.get(size[0])
  if (known) return known.clone()
  const floor = renderBackground(PORTRAIT, size, SCENES.studio!)
  floors.set(size[0], floor)
  return floor.clone()
}

/** Renders a car on a dark floor that reflects it. */
async function renderPortrait(car: ModelNode[], appearance: CarAppearance, size: Size): Promise<Buffer> {
  const { studio } = SCENES
  const materials = await carMaterials(appearance)
  const half = size.map((length) => length / 2) as [number, number]
  const below = ([x, y, z]: Point): Point => [x, 2 * GROUND - y, z]
  const mirrored = { ...PORTRAIT, from: below(PORTRAIT.from), to: below(PORTRAIT.to) }
  const standing = car.filter(({ name }) => name !== 'shadow')
  const [photo, reflection] = await Promise.all([
    rasterize(meshesOf(car, materials), PORTRAIT, studio!, size),
    rasterize(meshesOf(standing, materials), mirrored, studio!, half, 1),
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

/** Renders the picture of a product tile. `file` is the model of the car from `carModelFor()`. */
export async function renderCover(
  cover: CoverPhoto,
  isSmall: boolean,
  file: Uint8Array = new Uint8Array(),
): Promise<Buffer> {
  const { studio } = SCENES
  const shown = carModelFor(cover)
  const car = shown ? await loadCar([...Object.values(shown), isSmall].join(), file) : []
  switch (cover.shows) {
    case 'car':
      return rasterize(meshesOf(car, await carMaterials(cover)), THREE_QUARTERS, studio!, SIZE)
    case 'portrait':
      return renderPortrait(car, cover, isSmall ? [240, 240] : [960, 960])
    case 'kit':
      return rasterize(
        meshesOf(
          replaceByKit(car, cover.name, cover.body),
          await carMaterials({ color: '7a0d14', accessory: cover.color }),
        ),
        cameraOf(cover.name, cover.body),
        studio!,
        SIZE,
      )
    case 'wheel':
    case 'brake': {
      const shape = shapeOf('sedan')
      const [wheel] =
        cover.shows === 'wheel'
          ? wheelNodes(shape, cover.design, false)
          : brakeNodes(shape, cover.pistons, false)
      return rasterize(
        meshesOf([{ ...wheel!, at: [0, 0, 0] }], (name) => accessoryMaterial(name, cover.color)),
        cover.shows === 'wheel' ? WHOLE_WHEEL : cover.color ? CALIPER : { ...WHOLE_WHEEL, fovDegrees: 12 },
        studio!,
        SIZE,
      )
    }
    case 'film':
      return rasterize(
        meshesOf(car, await carMaterials({ color: cover.color, finish: cover.finish })),
        FILM_CLOSE_UP,
        studio!,
        [256, 160],
      )
    case 'scene':
      return renderScene(EMPTY, SCENES[cover.scene]!).jpeg(JPEG).toBuffer()
    case 'photo': {
      const scene = SCENES[cover.scene]!
      const photo = await rasterize(meshesOf(car, await carMaterials(cover)), IN_SCENE, scene, SIZE)
      return renderScene(IN_SCENE, scene)
        .composite([{ input: photo }])
        .jpeg(JPEG)
        .toBuffer()
    }
  }
}
