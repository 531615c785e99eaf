/*
 * Maps paths to 3D models, their surfaces as JSON, scene files and rendered covers. Entries check
 * the names in a path against the tables of the model code, or limit them by the pattern itself,
 * and return undefined for unknown ones. Models, scenes and covers become a job that modelFile
 * carries out with the renderer. Surfaces, liveries and decals are made directly and need no
 * renderer.
 */
import { defineDrawings } from '../drawing'
import { type KitName, KITS } from '../model/accessories'
import type { CoverPhoto } from '../model/coverPhotos'
import { type MakerDesignName, MAKER_DESIGNS } from '../model/makerDesigns'
import {
  type DecalName,
  decalPicture,
  DECALS,
  LIVERIES,
  type LiveryName,
  liveryPicture,
} from '../model/liveries'
import type { ModelJob } from '../model/createModelFile'
import {
  brakeSurfaces,
  carSurfaces,
  filmSurfaces,
  kitSurfaces,
  FINISHES,
  type Finish,
  wheelSurfaces,
} from '../model/surfaces'
import { WHEELS } from '../model/wheels'
import { GLB, modelFile } from '../modelWorker'
import type { Body } from '../shop/cars'

/**
 * Fixes the job and the content type now and waits for the renderer, so matching a path doesn't
 * start any work.
 */
const file = (job: ModelJob, type: string) => (renderer: Parameters<typeof modelFile>[0]) =>
  modelFile(renderer, job, type)
const surfaces = (make: () => Promise<object>) => async () => ({
  body: Buffer.from(JSON.stringify(await make())),
  type: 'application/json',
})

/** Parses a body with or without its maker, for example "suv-anlan". Returns undefined if it is unknown. */
function carNamed(name: string): { body: Body; maker?: MakerDesignName } | undefined {
  // A name that doesn't match leaves body undefined, which the next line rejects. "suv-anlan"
  // gives the body suv and the maker anlan.
  const [, body, maker] = /^(sedan|suv|van)(?:-(\w+))?$/.exec(name) ?? []
  // An unknown maker rejects the whole name instead of falling back to the plain body.
  if (!body || (maker && !(maker in MAKER_DESIGNS))) return undefined
  return { body: body as Body, ...(maker && { maker: maker as MakerDesignName }) }
}

/** Scenes by folder and file name on the CDN. */
const SCENE_FILES: Record<string, string> = {
  'outside/bg': 'studio',
  'inside/bg': 'hall',
  'outside/bg3': 'evening',
  'inside/bg3': 'hall',
  'evening/bg': 'evening',
}
/**
 * The file's ending alone decides which piece of a scene is made. The const assertion keeps each
 * kind a literal, as the type of the job requires.
 */
const SCENE_TYPES = {
  glb: { kind: 'ground', type: GLB },
  hdr: { kind: 'light', type: 'image/vnd.radiance' },
  jpg: { kind: 'sky', type: 'image/jpeg' },
} as const

/**
 * Covers are PNG unless the caller says otherwise; portraits, photos and scenes are JPEG.
 */
const cover = (photo: CoverPhoto, type = 'image/png') => file({ kind: 'cover', photo }, type)
const png = (draw: () => Promise<Buffer>) => async () => ({ body: await draw(), type: 'image/png' })

/**
 * Pictures for product tiles, rendered from the same models. Some paths name the customer's car; paths in old records
 * don't.
 */
const covers = defineDrawings([
  {
    pattern: /^uploads\/models\/covers\/cars\/([a-z-]+)\/([0-9a-f]{6})\.(png|jpg)$/,
    draw([, name, color, type]) {
      const car = carNamed(name!)
      if (!car) return undefined
      // The ending chooses the view as well as the format: png shows the car, jpg its portrait.
      return type === 'png'
        ? cover({ shows: 'car', ...car, color: color! })
        : cover({ shows: 'portrait', ...car, color: color! }, 'image/jpeg')
    },
  },
  {
    pattern: /^uploads\/models\/covers\/liveries\/(?:([a-z-]+)\/)?(\w+)\.(png|jpg)$/,
    // Old paths without a car show the livery on a sedan.
    draw([, car = 'sedan', name, type]) {
      const on = carNamed(car)
      if (!on || !(name! in LIVERIES)) return undefined
      const livery = name as LiveryName
      // The paint comes from the livery and can't be chosen in the path.
      const dressed = { ...on, color: LIVERIES[livery].carColor, livery }
      return type === 'png'
        ? cover({ shows: 'car', ...dressed })
        : cover({ shows: 'portrait', ...dressed }, 'image/jpeg')
    },
  },
  {
    pattern: /^uploads\/models\/covers\/wheels\/(\w+)(?:\/([0-9a-f]{6}))?\.png$/,
    draw: ([, design, color]) =>
      design! in WHEELS ? cover({ shows: 'wheel', design: design!, color }) : undefined,
  },
  {
    pattern: /^uploads\/models\/covers\/brakes\/([46])(?:\/([0-9a-f]{6}))?\.png$/,
    // The pattern admits only 4 and 6, so the number needs no further check.
    draw: ([, pistons, color]) => cover({ shows: 'brake', pistons: Number(pistons) as 4 | 6, color }),
  },
  {
    pattern:
      /^uploads\/models\/covers\/kits\/(?:((?:sedan|suv|van)[a-z-]*)\/)?(\w+)(?:\/([0-9a-f]{6}))?\.png$/,
    // The pattern takes the first folder as a car only if it starts with a body's name. Otherwise,
    // in a path such as "rack/abcdef.png", the kit would be read as the car and the color as the
    // kit.
    draw([, car = 'sedan', name, color]) {
      const on = carNamed(car)
      return on && name! in KITS ? cover({ shows: 'kit', ...on, name: name as KitName, color }) : undefined
    },
  },
  {
    pattern: /^uploads\/models\/covers\/films\/(\w+)\/([0-9a-f]{6})\.png$/,
    draw: ([, finish, color]) =>
      finish! in FINISHES ? cover({ shows: 'film', finish: finish as Finish, color: color! }) : undefined,
  },
  {
    pattern: /^uploads\/models\/photos\/(hall|evening)\/(sedan|suv|van)\/([0-9a-f]{6})\.jpg$/,
    draw: ([, scene, body, color]) =>
      cover({ shows: 'photo', scene: scene!, body: body as Body, color: color! }, 'image/jpeg'),
  },
  {
    pattern: /^modelMtls\/scenes\/(outside|inside|evening)\/cover\.jpg$/,
    // Each of the three names in the pattern has a "bg" entry in SCENE_FILES, so the lookup can't
    // fail.
    draw: ([, name]) => cover({ shows: 'scene', scene: SCENE_FILES[`${name}/bg`]! }, 'image/jpeg'),
  },
])

export default defineDrawings([
  ...covers,
  {
    pattern: /^uploads\/models\/liveries\/(\w+)\.png$/,
    draw: ([, name]) => (name! in LIVERIES ? png(() => liveryPicture(name as LiveryName)) : undefined),
  },
  {
    pattern: /^uploads\/models\/decals\/(\w+)\.png$/,
    draw: ([, name]) => (name! in DECALS ? png(() => decalPicture(name as DecalName)) : undefined),
  },
  {
    pattern: /^uploads\/models\/(cars|panels)\/([a-z-]+)\.glb$/,
    draw([, kind, name]) {
      // Cars and panels accept a maker in the name, unlike the kits below, which are modeled per
      // body.
      const car = carNamed(name!)
      return car && file({ kind: kind === 'cars' ? 'car' : 'panels', ...car }, GLB)
    },
  },
  {
    pattern: /^uploads\/models\/cars\/([0-9a-f]{6})\.json$/,
    // The path has the color without its number sign, which is added here.
    draw: ([, color]) => surfaces(() => carSurfaces(`#${color}`)),
  },
  {
    pattern: /^uploads\/models\/wheels\/(\w+)\.glb$/,
    draw: ([, design]) => (design! in WHEELS ? file({ kind: 'wheels', design: design! }, GLB) : undefined),
  },
  {
    pattern: /^uploads\/models\/kits\/(sedan|suv|van)\/(\w+)\.glb$/,
    draw: ([, body, name]) =>
      name! in KITS ? file({ kind: 'kit', name: name as KitName, body: body as Body }, GLB) : undefined,
  },
  { pattern: /^uploads\/models\/kits\.json$/, draw: () => surfaces(kitSurfaces) },
  { pattern: /^uploads\/models\/wheels\.json$/, draw: () => surfaces(wheelSurfaces) },
  {
    pattern: /^uploads\/models\/brakes\/([46])\.glb$/,
    draw: ([, pistons]) => file({ kind: 'brakes', pistons: Number(pistons) as 4 | 6 }, GLB),
  },
  { pattern: /^uploads\/models\/brakes\.json$/, draw: () => surfaces(brakeSurfaces) },
  {
    pattern: /^uploads\/models\/films\/(\w+)\.json$/,
    draw: ([, finish]) => (finish! in FINISHES ? surfaces(() => filmSurfaces(finish as Finish)) : undefined),
  },
  {
    pattern: /^modelMtls\/scenes\/(\w+\/\w+)\.(glb|hdr|jpg)$/,
    draw([, name, ending]) {
      // The key is folder and file name, so "outside/bg3" gives evening. "outside/cover.jpg"
      // matches this pattern too, but has no entry here; the covers above handle it.
      const scene = SCENE_FILES[name!]
      // The cast only satisfies the type checker. The pattern limits the ending to the three keys.
      const { kind, type } = SCENE_TYPES[ending as 'glb']
      return scene ? file({ kind, scene }, type) : undefined
    },
  },
])
