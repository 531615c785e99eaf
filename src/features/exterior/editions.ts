import type { CarProfileName } from '@/engine/model/profiles'
import type { CameraPose } from '@/engine/core/view'
import type { FirmTable } from '@/settings'
import { type CustomMenu, type ExteriorScene, MenuId } from './types'

export interface ColorMixNames {
  entry: string
  title: string
  /** Shows the title also above the button. */
  hasHeading?: boolean
  /** The server has a separate list of films for parts. */
  hasOwnFilms?: boolean
}

/**
 * Configuration of a page with the exterior editor. The shared code only reads these fields and never checks which page
 * it is.
 */
export interface ExteriorEdition {
  /** Title of the window. The default is the shop's name. */
  title?: string
  /** CDN path of the picture that is shown while the car is loading, instead of the one from the launch. */
  loadingPicture?: string
  engine: CarProfileName
  /** Launch parameter that is set if the car's files are saved on the tablet. */
  localFiles: 'is_local' | 'model_path'
  products: {
    endpoint: 'getProducts' | 'getProductsV2'
    /** True if a color card can have a material file for a product without one. */
    cardsHaveMaterials: boolean
    /** Loads model and materials for each color card, or only if the product or the material file changes. */
    loadFor: 'everyCard' | 'newFiles'
    priced: boolean
  }
  /**
   * When staff can choose a brand: if there are several, also for a single brand of film, or never. Then the first
   * brand is used.
   */
  brands: { choice: 'several' | 'severalOrWrap' | 'never'; opensFirst: 'ifSeveral' | 'always' | 'never' }
  livery: {
    inSeries: boolean
    opensSeriesFirst?: boolean
    /**
     * What opening a series does if a livery is on the car: keep it, or apply the first one of the series. With
     * "firstOfTapped" only a tap on another series applies its first livery. Opening the menu or a brand keeps the old one.
     */
    chosen: 'applied' | 'first' | 'firstOfTapped'
    /** The first tap on the applied livery after opening a menu doesn't remove it. */
    ignoresFirstTap: boolean
  }
  /** Shows laser films with a rainbow effect. */
  hasLaser: boolean
  decals: {
    handles: 'buttons' | 'ring'
    /** Opening one of these menus removes all decals. */
    removedByMenus?: readonly number[]
  }
  scenes: {
    /** Fixed list of scenes. Without it the server's list is used. */
    fixed?: readonly ExteriorScene[]
    /** Hides the list, so the car stays in the first scene. */
    isHidden?: boolean
    limits: 'all' | 'distance'
    isShared: boolean
  }
  menus: {
    suspension: 'byFirm' | 'always' | 'never'
    /** Hides liveries for the firms in the settings table `exteriorQuvrin`. */
    hidesLiveryByFirm?: boolean
    isHidden?: (menu: CustomMenu) => boolean
    /** Shows the heading "定制项目" also in the first menu. */
    hasFirstHeading?: boolean
    /** Position of the entry "内饰", which opens the interior: last, or after the entry for colors. */
    interior?: 'last' | 'afterColors'
    /** Title of the menu for colors, instead of the server's. */
    colorsTitle?: string
  }
  colors: {
    column: 'titled' | 'wide' | 'narrow' | 'swatches' | 'none'
    /** A column that staff have expanded also stays expanded in other menus, until they open the color-mix. */
    staysExpanded?: boolean
    picker: 'byFirm' | 'always' | 'never'
    search: boolean
  }
  /** Names of the color-mix: on the button that opens it, and above its panel. */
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
    service: 'byFirm' | 'always' | 'never'
  }
  /** First camera pose, offset of the car, and camera pose for each product type. */
  camera?: { start: CameraPose; offset: number; types: Readonly<Record<number, CameraPose>> } | undefined
  /**
   * Firms in this table have no liveries, films, rear wings and calipers. They can't change suspension or scene, and the
   * button for customer service is hidden.
   */
  reducedFor?: FirmTable
  /** Options for the content of shares. */
  shareContent: {
    columnAuth?: '3dVR'
    /** Which product gives the look its name. A look without a livery is always named after its film. */
    namedAfter: 'film' | 'livery'
    indexes: 'all' | 'wheels'
    priceList: boolean
    logo: boolean
    /** Camera pose for the picture, instead of the current one. */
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
/** Used if the server's list is empty. */
export const defaultScenes = [scene('outside', '影棚', 680), scene('inside', '室内', 480)]
const oldScenes = [scene('inside', '室内', 480), scene('outside', '户外', 720)]

const main: ExteriorEdition = {
  engine: 'exterior',
  localFiles: 'is_local',
  products: { endpoint: 'getProductsV2', cardsHaveMaterials: true, loadFor: 'everyCard', priced: true },
  brands: { choice: 'severalOrWrap', opensFirst: 'ifSeveral' },
  livery: { inSeries: true, opensSeriesFirst: true, chosen: 'applied', ignoresFirstTap: true },
  hasLaser: true,
  decals: { handles: 'buttons' },
  scenes: { limits: 'all', isShared: true },
  menus: { suspension: 'byFirm', hidesLiveryByFirm: true },
  colors: { column: 'titled', picker: 'byFirm', search: true },
  colorMix: { entry: 'DIY改色', title: 'DIY改色' },
  prices: 'entries',
  tools: { rotate: true, share: true, photos: true, service: 'byFirm' },
  shareContent: { namedAfter: 'livery', indexes: 'all', priceList: true, logo: true },
}

const paint: ExteriorEdition = {
  ...main,
  brands: { choice: 'severalOrWrap', opensFirst: 'never' },
  livery: { inSeries: true, chosen: 'applied', ignoresFirstTap: true },
  scenes: { limits: 'all', isShared: false },
  menus: {
    suspension: 'never',
    isHidden: ({ id, short_title, title }) =>
      id === MenuId.ColorChangeMenu || (title ?? short_title) === '改色',
    hasFirstHeading: true,
  },
  colors: { column: 'wide', picker: 'always', search: true },
  colorMix: false,
  prices: 'none',
  tools: { share: true, photos: true, formula: true, service: 'byFirm' },
}

const van: ExteriorEdition = {
  engine: 'swc',
  localFiles: 'model_path',
  products: { endpoint: 'getProducts', cardsHaveMaterials: false, loadFor: 'newFiles', priced: false },
  brands: { choice: 'never', opensFirst: 'never' },
  livery: { inSeries: false, chosen: 'applied', ignoresFirstTap: false },
  hasLaser: false,
  decals: { handles: 'ring' },
  scenes: { fixed: defaultScenes, limits: 'distance', isShared: false },
  menus: { suspension: 'always', interior: 'last' },
  colors: { column: 'swatches', picker: 'always', search: false },
  colorMix: { entry: '整车改色', title: 'DIY定制', hasHeading: true },
  prices: 'none',
  tools: { share: false, service: 'always' },
  shareContent: { namedAfter: 'film', indexes: 'wheels', priceList: false, logo: false },
}

const newColor: ExteriorEdition = {
  ...main,
  brands: { choice: 'severalOrWrap', opensFirst: 'always' },
  livery: { inSeries: true, chosen: 'applied', ignoresFirstTap: true },
  decals: { ...main.decals, removedByMenus: [MenuId.ColorChangeMenu, MenuId.LiveryMenu] },
  scenes: { limits: 'all', isShared: false },
  menus: { suspension: 'always', hidesLiveryByFirm: true },
  colors: { ...main.colors, picker: 'always' },
  colorMix: { entry: 'DIY改色', title: 'DIY定制' },
}

const old: ExteriorEdition = {
  ...newColor,
  localFiles: 'model_path',
  products: { ...main.products, loadFor: 'newFiles' },
  brands: { choice: 'severalOrWrap', opensFirst: 'never' },
  livery: { inSeries: true, chosen: 'first', ignoresFirstTap: false },
  hasLaser: false,
  decals: { handles: 'ring' },
  colors: { column: 'wide', picker: 'always', search: true },
  prices: 'ids',
  tools: { quality: true, share: true, photos: true, formula: true, service: 'byFirm' },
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
  shareContent: { ...second.shareContent, logo: true },
}

const test: ExteriorEdition = {
  ...old,
  products: { endpoint: 'getProducts', cardsHaveMaterials: false, loadFor: 'newFiles', priced: false },
  brands: { choice: 'several', opensFirst: 'never' },
  scenes: {
    fixed: [scene('inside', '室内', 480, 'bg3'), scene('outside', '户外', 720, 'bg3')],
    limits: 'distance',
    isShared: false,
  },
  menus: { suspension: 'always' },
  colors: { column: 'narrow', picker: 'always', search: true },
  prices: 'none',
  tools: { quality: true, share: true, photos: true, service: 'byFirm' },
  shareContent: { namedAfter: 'livery', indexes: 'wheels', priceList: false, logo: true },
}

/** One edition for each page. */
export const exteriorEditions = {
  main,
  paint,
  van,
  // The app has no links to the pages below; they are opened by their address.
  newColor,
  old,
  second,
  third,
  test,
} as const satisfies Record<string, ExteriorEdition>
