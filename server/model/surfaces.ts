/*
 * Builds the material files of cars, wheels, brakes, accessories and films: trees of nodes, plus
 * the pictures that those nodes refer to. `surfaceOf` finds a material by mesh name, `entry` and
 * `group` wrap it into nodes, and `fileOf` walks a finished tree, collects the picture ids in
 * `userData` and embeds each picture once as a data URL. Pictures are drawn by code on request and
 * not kept, so a second file draws them again. `textureOf` gives a material's color picture as raw
 * pixels instead. Many nodes hold the material objects of the tables themselves, so change a copy,
 * not the entry.
 */
import sharp from 'sharp'
import type { MaterialEntry, MaterialJson, NodeEntry } from '../../src/engine/model/types'
import type { KitName } from './accessories'
import { CORNERS } from './car'
import type { PixelImage } from './rasterizer'
import { randomAt } from './scenery'

/** Blending constants of three.js that keep reflections on glass at their full strength. */
const GLASS = {
  transparent: true,
  depthWrite: false,
  blending: 5,
  blendSrc: 201,
  blendDst: 205,
  metalness: 0,
}
/** Options for pictures on other surfaces. With the same options, these materials share one shader program. */
const PRINT = { transparent: true, depthWrite: false }
/**
 * Full roughness and a specular strength of 0 leave no highlight, so the black stays black under
 * lamps. `holes` uses this very object, while the other entries spread it and may override the
 * color.
 */
const BLACK = { color: '#000000', roughness: 1, specularIntensity: 0, metalness: 0 }

/** Materials of the meshes of cars and accessories, by mesh name. */
const SURFACES: Record<string, MaterialEntry> = {
  glass: { ...GLASS, color: '#07090b', roughness: 0.02, opacity: 0.74 },
  gap: { ...BLACK },
  liner: { ...BLACK },
  lining: { ...BLACK, color: '#050506' },
  gloss: { color: '#060607', metalness: 0, roughness: 0.03 },
  matt: {
    color: '#0b0c0d',
    metalness: 0,
    roughness: 0.6,
    specularIntensity: 0.5,
  },
  bright: { color: '#a4a9af', metalness: 1, roughness: 0.2 },
  mirror: { color: '#c8ced4', metalness: 1, roughness: 0.03 },
  lens: { ...GLASS, color: '#000000', roughness: 0.02, opacity: 0.06 },
  dark: { color: '#0a0b0d', metalness: 0.3, roughness: 0.32 },
  light: { color: '#000000', emissive: '#f1f6ff', emissiveIntensity: 2.4, roughness: 0.4 },
  lamp: { color: '#ffffff', emissive: '#cfe2ff', emissiveIntensity: 0.75, roughness: 0.05 },
  chrome: { color: '#b9bdc2', metalness: 1, roughness: 0.16 },
  darkRed: { color: '#140102', metalness: 0.2, roughness: 0.3 },
  redLens: { ...GLASS, color: '#180102', roughness: 0.03, opacity: 0.35 },
  red: { color: '#1a0000', emissive: '#ff1410', emissiveIntensity: 1.5, roughness: 0.4 },
  reflector: { color: '#7a0406', roughness: 0.05, metalness: 0 },
  seat: { color: '#6f665c', roughness: 0.62, metalness: 0 },
  screen: { color: '#000000', emissive: '#1d3550', emissiveIntensity: 0.8, roughness: 0.1 },
  tyre: { color: '#141415', roughness: 0.62, metalness: 0 },
  tread: { ...BLACK, color: '#040404' },
  rim: { color: '#a9adb3', metalness: 1, roughness: 0.22 },
  inside: { color: '#15161a', metalness: 0.7, roughness: 0.35 },
  disc: { color: '#7d8085', metalness: 1, roughness: 0.4 },
  holes: BLACK,
  caliper: { color: '#b8141c', roughness: 0.16, metalness: 0 },
  shadow: { ...BLACK, ...PRINT, userData: { map_img_id: 'shadow' } },
  licence: { ...PRINT, color: '#ffffff', roughness: 0.4, metalness: 0, userData: { map_img_id: 'plate' } },
}

/** Meshes that have the same material as another one. Each mesh of a model needs its own name. */
const SAME_AS: Record<string, string> = {
  bars: 'gloss',
  edge: 'gloss',
  lip: 'gloss',
  blades: 'gloss',
  front_blade: 'gloss',
  front_bars: 'gloss',
  wing_feet: 'gloss',
  lip_line: 'reflector',
  feet: 'gloss',
  caps: 'gloss',
  mirrors: 'mirror',
  cockpit: 'matt',
  posts: 'chrome',
}

/** How often the texture with metal flakes repeats on the body. */
const FLAKES = { normalRepeatX: 40, normalRepeatY: 28 }
/**
 * The finishes that spread this share one `userData` object. That is why `withAoMap` builds a new
 * object to add its id: writing into this one would change the other finishes too.
 */
const WITH_FLAKES = { ...FLAKES, userData: { normalMap_img_id: 'flakes' } }
const LACQUER = { clearcoat: 1, clearcoatRoughness: 0.015 }

/** Finishes of paint and film. */
export const FINISHES = {
  metallic: { ...LACQUER, ...WITH_FLAKES, metalness: 0.72, roughness: 0.3 },
  gloss: { ...LACQUER, metalness: 0, roughness: 0.5, specularIntensity: 0 },
  pearl: {
    ...LACQUER,
    ...WITH_FLAKES,
    metalness: 0.45,
    roughness: 0.3,
    iridescence: 0.7,
    iridescenceIOR: 1.6,
  },
  /** Like pearl, but its color hardly changes. */
  shimmer: {
    ...LACQUER,
    ...WITH_FLAKES,
    metalness: 0.55,
    roughness: 0.24,
    iridescence: 0.15,
    iridescenceIOR: 1.6,
  },
  satin: { metalness: 0.5, roughness: 0.42, clearcoat: 0.25, clearcoatRoughness: 0.45 },
  matt: { metalness: 0.25, roughness: 0.62 },
  chrome: { metalness: 1, roughness: 0.12 },
  carbon: {
    ...LACQUER,
    metalness: 0.4,
    roughness: 0.4,
    mapRepeatX: 160,
    mapRepeatY: 110,
    userData: { map_img_id: 'carbon' },
  },
} satisfies Record<string, MaterialEntry>
export type Finish = keyof typeof FINISHES

/**
 * The `type` becomes part of the MIME type, so it has to match how `body` was encoded.
 */
const dataUrl = (type: string, body: Buffer) => `data:image/${type};base64,${body.toString('base64')}`
/**
 * Asks `at` for the color of each pixel, row by row from the top left. With `colors`, the PNG
 * stores a palette of at most that many colors, without dithering, which would scatter wrong
 * pixels through an exact pattern.
 */
const pngFrom = (
  width: number,
  height: number,
  at: (x: number, y: number) => [number, number, number],
  colors?: number,
) => {
  const pixels = Buffer.alloc(width * height * 3)
  // The bytes take whole numbers from 0 to 255. Fractions are cut off and larger values wrap
  // around, so `at` has to stay in that range. With a width of 256, pixel 257 is x = 1, y = 1 and
  // starts at byte 771.
  for (let i = 0; i < width * height; i++) pixels.set(at(i % width, Math.floor(i / width)), i * 3)
  return sharp(pixels, { raw: { width, height, channels: 3 } })
    .png(colors ? { palette: true, colors, dither: 0 } : {})
    .toBuffer()
}
const pngFromSvg = (text: string) => sharp(Buffer.from(text)).png().toBuffer()

/** Textures of the materials, by their id. */
const PICTURES: Record<string, () => Promise<Buffer>> = {
  /**
   * A gradient from dark to bright. The second texture coordinates of a mesh select its ambient occlusion from this.
   */
  shade: () =>
    pngFrom(256, 2, (x) => {
      const light = x / 255
      // The sRGB curve, with its straight piece near black. A linear light of 128 / 255, about
      // 0.5, becomes about 187 instead of 128.
      const value = 255 * (light < 0.0031 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055)
      return [value, value, value]
    }),
  /**
   * A normal map. Four neighbouring pixels lean in four directions, so that the surface looks even from a distance.
   * Otherwise one would see how the texture repeats.
   */
  flakes: () => {
    const side = 256
    // One random lean for each block of 2 by 2 pixels, so 128 * 128 entries. `turn` picks one of
    // eight directions, and a random value below 0.25 makes the flake tilt more strongly.
    const leans = Array.from({ length: (side / 2) ** 2 }, (_, i) => ({
      turn: Math.floor(randomAt(i, 1) * 8),
      tilt: randomAt(i, 2) < 0.25 ? 14 : 5,
    }))
    // Eight directions with two tilts make 16 different colors at most, so the palette of 16 holds
    // them all and the smaller file loses nothing.
    return pngFrom(
      side,
      side,
      (x, y) => {
        // Halving both coordinates finds the block. The pixel at x = 5, y = 3 belongs to block 1 *
        // 128 + 2 = 130.
        const { turn, tilt } = leans[(y >> 1) * (side / 2) + (x >> 1)]!
        // The order 0, 1, 3, 2 numbers the pixels around the block, not row by row. Each step
        // turns the lean by 90 degrees, so the four leans of a block cancel out.
        const quarter = [0, 1, 3, 2][(y % 2) * 2 + (x % 2)]!
        const angle = (Math.PI / 4) * (turn + 2 * quarter)
        // 128 stands for no lean in x or y, and `tilt` moves it by at most 14 steps. Blue stays at
        // 254, so the normal points almost straight out.
        return [128 + Math.round(Math.cos(angle) * tilt), 128 + Math.round(Math.sin(angle) * tilt), 254]
      },
      16,
    )
  },
  /** A fabric in which the threads cross over and under each other in pairs. */
  carbon: () =>
    pngFrom(64, 64, (x, y) => {
      // Blocks of 16 pixels alternate two by two along a row, and each row of blocks is shifted by
      // one. The pattern repeats after four blocks, which is the full 64 pixels, so the tiles join
      // without a seam.
      const isAcross = (Math.floor(x / 16) + Math.floor(y / 16)) % 4 < 2
      // Shades a thread across its width: 0 at its edge and 1 in its middle, 8 pixels further.
      // Threads that run across are shaded along y, the others along x.
      const round = Math.sin((((isAcross ? y : x) % 16) / 16) * Math.PI)
      // Threads that run across reach 220 and the others 152.5. Even with the factor 1.05 for
      // blue, the highest value is 231, so no byte overflows.
      const value = 70 + 150 * round * (isAcross ? 1 : 0.55)
      return [value, value, value * 1.05]
    }),
  // The three strokes on the left are a path and look the same everywhere. The text needs a
  // sans-serif font on the machine that draws it, so its exact shape can differ. It is squeezed to
  // 64% of its width.
  plate: () =>
    pngFromSvg(`<svg xmlns="http://www.w3.org/2000/svg" width="880" height="280"><defs><linearGradient id="g" x2="0" y2="1">
      <stop stop-color="#f4f7f5"/><stop offset="1" stop-color="#8fd0a4"/></linearGradient></defs>
      <rect width="880" height="280" rx="18" fill="url(#g)"/>
      <rect x="14" y="14" width="852" height="252" rx="12" fill="none" stroke="#1b2a22" stroke-width="6"/>
      <g fill="none" stroke="#14201a" stroke-width="19"><path d="M62 66Q66 160 44 206M94 76V190M128 64V208"/></g>
      <g font-family="sans-serif" font-weight="bold" font-size="196" fill="#14201a">
      <text transform="translate(154 207) scale(.64 1)">A</text>
      <text transform="translate(294 207) scale(.64 1)">D08260</text></g>
      <circle cx="271" cy="138" r="11" fill="#14201a"/></svg>`),
  // Two blurred rectangles on a transparent ground, a wide soft one below a narrower, sharper one.
  // The margin of 40 is nearly three times the larger blur of 14, so the shadow has practically
  // faded out before the border of the picture.
  shadow: () =>
    pngFromSvg(`<svg xmlns="http://www.w3.org/2000/svg" width="256" height="512"><defs>
      <filter id="a" x="-50%" y="-50%" width="200%" height="200%"><feGaussianBlur stdDeviation="14"/></filter>
      <filter id="b" x="-50%" y="-50%" width="200%" height="200%"><feGaussianBlur stdDeviation="7"/></filter></defs>
      <rect x="40" y="40" width="176" height="432" rx="40" opacity=".8" filter="url(#a)"/>
      <rect x="52" y="52" width="152" height="408" rx="30" opacity=".85" filter="url(#b)"/></svg>`),
}

/** The texture of a material as pixels. Returns undefined if it has none. */
export async function textureOf({ userData }: MaterialEntry): Promise<PixelImage | undefined> {
  // Only the color map counts here. A material that has just a normal map or an ambient occlusion
  // map gives undefined.
  const name = userData?.map_img_id
  if (!name) return undefined
  // The added alpha channel makes each pixel four bytes, whether or not the picture has
  // transparency. For `carbon` that is 64 * 64 * 4 = 16384 bytes. An id that is not in `PICTURES`
  // rejects the promise.
  const { data, info } = await sharp(await PICTURES[name]!())
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  return { data, width: info.width, height: info.height }
}

async function fileOf(data: Record<string, NodeEntry>): Promise<MaterialJson> {
  // A set, because many meshes name the same picture. It is drawn and embedded once.
  const ids = new Set<string>()
  const visit = ({ material, children = [] }: NodeEntry) => {
    // Every value in `userData` is taken as a picture id, whatever its key. Any other data stored
    // there would make the lookup in `PICTURES` below fail.
    for (const id of Object.values(material?.userData ?? {})) ids.add(String(id))
    children.forEach(visit)
  }
  Object.values(data).forEach(visit)
  const imgs: Record<string, string> = {}
  for (const id of ids) imgs[id] = dataUrl('png', await PICTURES[id]!())
  return { data, imgs }
}

/** Adds the ambient occlusion map to a paint. */
const withAoMap = (material: MaterialEntry): MaterialEntry => ({
  ...material,
  userData: { ...material.userData, aoMap_img_id: 'shade' },
})
/**
 * Looks for another name first, then drops an ending such as `_03`, so `rim_03` finds `rim`. The
 * first lookup uses the full name, so a numbered mesh can't use `SAME_AS`. Names without a
 * material, such as `check` or `carBody_color`, give an empty entry.
 */
export const surfaceOf = (name: string) => SURFACES[SAME_AS[name] ?? name.replace(/_0\d$/, '')] ?? {}
const entry = (name: string): NodeEntry => ({ name, material: surfaceOf(name), children: [] })
const group = (...names: string[]): NodeEntry => ({ children: names.map(entry) })

const WHEEL = ['tyre', 'tread', 'rim', 'inside', 'check']
const BRAKE = ['disc', 'holes', 'caliper']
/**
 * Makes one node for each corner of the car. The mesh names end in the corner's number, which
 * keeps them unique. `surfaceOf` finds their materials only if that number is a 0 and one more
 * digit. `check` is included but hidden.
 */
const cornerEntries = (suffix: string, meshes: string[]): NodeEntry[] =>
  CORNERS.map(({ name, number }) => ({
    name: name + suffix,
    children: meshes.map((mesh) => ({ ...entry(`${mesh}_${number}`), visible: mesh !== 'check' })),
  }))
/**
 * Moves each name from the entry to the key. Of two entries with the same name, the last one would
 * win.
 */
const byName = (entries: NodeEntry[]) => Object.fromEntries(entries.map(({ name, ...rest }) => [name!, rest]))

/** Materials of a car in one color. */
export const carSurfaces = (color: string, finish: Finish = 'metallic') => {
  // One paint object serves both painted meshes. `color` comes last, and `withAoMap` keeps the
  // picture id of the finish, so a metallic paint refers to both `flakes` and `shade`.
  const paint = withAoMap({ ...FINISHES[finish], color })
  const painted = (name: string): NodeEntry => ({ name, material: paint, children: [] })
  return fileOf({
    carBody: painted('carBody'),
    glass: entry('glass'),
    licence: entry('licence'),
    shadow: entry('shadow'),
    trim: {
      children: [
        ...['gloss', 'matt', 'bright'].map((name) => ({
          name,
          material: SURFACES[name]!,
          children: [],
        })),
        entry('gap'),
        entry('liner'),
      ],
    },
    lamps: group('dark', 'light', 'lamp', 'chrome', 'lens', 'darkRed', 'redLens', 'red', 'reflector'),
    cabin: group('lining', 'seat', 'posts', 'cockpit', 'screen'),
    Front_master: group('bars'),
    Back_master: group('edge'),
    frontLip: group('lip'),
    airKnife: group('blades'),
    Mirror_master: { children: [painted('carBody_color'), entry('mirrors'), entry('feet')] },
    wheelHub: { children: cornerEntries('', WHEEL) },
    wheelBrake: { children: cornerEntries('_B', BRAKE) },
  })
}
/**
 * Here the corners are the top level of the file, while `carSurfaces` nests the same entries below
 * `wheelHub`.
 */
export const wheelSurfaces = () => fileOf(byName(cornerEntries('', WHEEL)))
export const brakeSurfaces = () => fileOf(byName(cornerEntries('_B', BRAKE)))
/** Materials of all accessories. Painted meshes take the paint of the body. */
export const kitSurfaces = () =>
  fileOf({
    front_sport: group('carBody_color', 'front_blade', 'front_bars', 'licence'),
    front_upright: group('carBody_color', 'front_bars', 'licence'),
    wing: group('carBody_color', 'wing_feet'),
    ducktail: group('carBody_color'),
    mirror_slim: group('caps', 'mirrors', 'feet'),
    mirror_painted: group('carBody_color', 'mirrors', 'feet'),
    lip_blade: group('lip'),
    lip_wide: group('lip', 'lip_line'),
    knives: group('blades'),
  } satisfies Record<KitName, NodeEntry>)
/** Material of a film, for any part of the body. */
export const filmSurfaces = (finish: Finish) =>
  fileOf({ carBody: { material: { ...FINISHES[finish] }, children: [] } })
