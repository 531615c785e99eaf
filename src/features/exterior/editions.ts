import type { CarProfileName } from '@/engine/model/profiles'
import type { CameraPose } from '@/engine/core/view'
import type { AccountTable } from '@/settings'
import { type CustomMenu, type ExteriorScene, MenuId } from './types'

export interface ColorMixNames {
  entry: string
  title: string
  /** Parts wear films that the server lists for them. */
  hasOwnFilms?: boolean
}

/** Wherein the pages of the exterior editor differ. The shared code never asks which page it is. */
export interface ExteriorEdition {
  /** Of the window; the shop's own where a firm has none. */
  title?: string
  engine: CarProfileName
  /** The launch key that says that the car's files are on the tablet already. */
  localFiles: 'is_local' | 'model_path'
  products: {
    of: 'getProducts' | 'getProductsV2'
    /** Whether a colour card may bring the surface that its product lacks. */
    cardsHaveSurfaces: boolean
    /** Surfaces and models are loaded for each card, or only for another product or material file. */
    loadFor: 'everyCard' | 'newFiles'
    priced: boolean
  }
  /** Several brands, or a film of one, can be chosen from; else the first one's products are all there is. */
  brands: { choice: 'several' | 'severalOrWrap' | 'never'; opensFirst: 'ifSeveral' | 'always' | 'never' }
  livery: {
    inSeries: boolean
    opensSeriesFirst?: boolean
    /** The livery that a series puts on: the car's own, or always its first. */
    chosen: 'worn' | 'first'
    /** The first tap on the livery after a menu was opened leaves it on the car. */
    isGuarded: boolean
  }
  /** Whether laser films are drawn with their rainbow. */
  hasLaser: boolean
  decals: {
    handles: 'buttons' | 'ring'
    /** Opening one of these menus takes all decals off. */
    leftBy?: readonly number[]
  }
  scenes: {
    /** None: the server's. */
    fixed?: readonly ExteriorScene[]
    /** The car stays in the first one. */
    isHidden?: boolean
    limits: 'all' | 'distance'
    recorded: boolean
  }
  menus: {
    suspension: 'byAccount' | 'always' | 'never'
    /** Some accounts have no liveries. */
    liveryByAccount?: boolean
    isHidden?: (menu: CustomMenu) => boolean
    /** "内饰" leads into the same car: from the end of the menu, or from behind its colours. */
    interior?: 'last' | 'afterColors'
    /** What the menu of colours is called, if not as the server says. */
    colorsTitle?: string
  }
  colors: {
    column: 'titled' | 'wide' | 'narrow' | 'swatches' | 'none'
    picker: 'byAccount' | 'always' | 'never'
    search: boolean
  }
  /** What the colour-mix is called where it is opened, and above its panel. */
  colorMix: ColorMixNames | false
  prices: 'entries' | 'ids' | 'none'
  tools: {
    rotate?: boolean
    quality?: boolean
    share: boolean
    /** "清单" shares the look as a list. */
    list?: boolean
    photos?: boolean
    formula?: boolean
    service: 'byAccount' | 'always' | 'never'
  }
  /** Where the car is seen from at first, how far aside it stands, and where each type of part shows best. */
  camera?: { start: CameraPose; aside: number; types: Readonly<Record<number, CameraPose>> } | undefined
  /** Accounts of this table dress the car with less: without liveries, films, rear wings and calipers. */
  reducedFor?: AccountTable
  /** What the share record of a page holds. */
  record: {
    columnAuth?: '3dVR'
    indexes: 'all' | 'wheels'
    priceList: boolean
    logo: boolean
    /** Where its picture is taken from, if not from where staff look. */
    pose?: CameraPose
  }
}

const scene = (folder: string, title: string, max_distance: number, file = 'bg'): ExteriorScene => {
  const path = `modelMtls/scenes/${folder}/`
  return {
    title,
    max_distance,
    cover_path: `${path}cover.jpg`,
    model_path: `${path}${file}.glb`,
    hdr_path: `${path}${file}.hdr`,
    bg_path: `${path}${file}.jpg`,
  }
}
/** In place of an empty list. */
export const ownScenes = [scene('outside', '影棚', 680), scene('inside', '室内', 480)]
const oldScenes = [scene('inside', '室内', 480), scene('outside', '户外', 720)]

const main: ExteriorEdition = {
  engine: 'exterior',
  localFiles: 'is_local',
  products: { of: 'getProductsV2', cardsHaveSurfaces: true, loadFor: 'everyCard', priced: true },
  brands: { choice: 'severalOrWrap', opensFirst: 'ifSeveral' },
  livery: { inSeries: true, opensSeriesFirst: true, chosen: 'worn', isGuarded: true },
  hasLaser: true,
  decals: { handles: 'buttons' },
  scenes: { limits: 'all', recorded: true },
  menus: { suspension: 'byAccount', liveryByAccount: true },
  colors: { column: 'titled', picker: 'byAccount', search: true },
  colorMix: { entry: 'DIY改色', title: 'DIY改色' },
  prices: 'entries',
  tools: { rotate: true, share: true, photos: true, service: 'byAccount' },
  record: { indexes: 'all', priceList: true, logo: true },
}

const paint: ExteriorEdition = {
  ...main,
  brands: { choice: 'severalOrWrap', opensFirst: 'never' },
  livery: { inSeries: true, chosen: 'worn', isGuarded: true },
  scenes: { limits: 'all', recorded: false },
  menus: {
    suspension: 'never',
    isHidden: ({ id, short_title, title }) =>
      id === MenuId.ColorChangeMenu || (title ?? short_title) === '改色',
  },
  colors: { column: 'wide', picker: 'always', search: true },
  colorMix: false,
  prices: 'none',
  tools: { share: true, photos: true, formula: true, service: 'byAccount' },
}

const van: ExteriorEdition = {
  engine: 'swc',
  localFiles: 'model_path',
  products: { of: 'getProducts', cardsHaveSurfaces: false, loadFor: 'newFiles', priced: false },
  brands: { choice: 'never', opensFirst: 'never' },
  livery: { inSeries: false, chosen: 'worn', isGuarded: false },
  hasLaser: false,
  decals: { handles: 'ring' },
  scenes: { fixed: ownScenes, limits: 'distance', recorded: false },
  menus: { suspension: 'always', interior: 'last' },
  colors: { column: 'swatches', picker: 'always', search: false },
  colorMix: { entry: '整车改色', title: 'DIY定制' },
  prices: 'none',
  tools: { share: false, service: 'always' },
  record: { indexes: 'wheels', priceList: false, logo: false },
}

const newColor: ExteriorEdition = {
  ...main,
  brands: { choice: 'severalOrWrap', opensFirst: 'always' },
  livery: { inSeries: true, chosen: 'worn', isGuarded: true },
  decals: { ...main.decals, leftBy: [MenuId.ColorChangeMenu, MenuId.LiveryMenu] },
  scenes: { limits: 'all', recorded: false },
  menus: { suspension: 'always', liveryByAccount: true },
  colors: { ...main.colors, picker: 'always' },
  colorMix: { entry: 'DIY改色', title: 'DIY定制' },
}

const old: ExteriorEdition = {
  ...newColor,
  localFiles: 'model_path',
  products: { ...main.products, loadFor: 'newFiles' },
  brands: { choice: 'severalOrWrap', opensFirst: 'never' },
  livery: { inSeries: true, chosen: 'first', isGuarded: false },
  hasLaser: false,
  decals: { handles: 'ring' },
  colors: { column: 'wide', picker: 'always', search: true },
  prices: 'ids',
  tools: { quality: true, share: true, photos: true, formula: true, service: 'byAccount' },
}

const second: ExteriorEdition = {
  ...van,
  engine: 'exterior',
  scenes: { ...van.scenes, fixed: oldScenes },
  menus: { suspension: 'always' },
  colors: { column: 'none', picker: 'never', search: false },
  tools: { share: true, service: 'always' },
}

const third: ExteriorEdition = {
  ...second,
  brands: { choice: 'several', opensFirst: 'never' },
  colors: { column: 'swatches', picker: 'always', search: false },
  record: { ...second.record, logo: true },
}

const test: ExteriorEdition = {
  ...old,
  products: { of: 'getProducts', cardsHaveSurfaces: false, loadFor: 'newFiles', priced: false },
  brands: { choice: 'several', opensFirst: 'never' },
  scenes: {
    fixed: [scene('inside', '室内', 480, 'bg3'), scene('outside', '户外', 720, 'bg3')],
    limits: 'distance',
    recorded: false,
  },
  menus: { suspension: 'always' },
  colors: { column: 'narrow', picker: 'always', search: true },
  prices: 'none',
  tools: { quality: true, share: true, photos: true, service: 'byAccount' },
  record: { indexes: 'wheels', priceList: false, logo: true },
}

/** One row for each page. */
export const exteriorEditions = {
  main,
  paint,
  van,
  // The app opens none of the pages below: they are reached by their address only.
  newColor,
  old,
  second,
  third,
  test,
} as const satisfies Record<string, ExteriorEdition>
