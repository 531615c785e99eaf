import type { CameraPose } from '@/engine/core/view'
import { PartTypeId } from '@/engine/model/partTypes'
import { type ExteriorEdition, exteriorEditions as exteriors } from '@/features/exterior/editions'
import { type InteriorEdition, interiorEditions as interiors } from '@/features/interior/editions'

/** Configuration of a page with the combined editor: an edition for each half, and the options of shared lists. */
export interface CombinedEdition {
  exterior: ExteriorEdition
  interior: InteriorEdition
  lists: {
    route: 'combinedList' | 'shlgList'
    /**
     * Shares don't list the parts of the interior, and lists are only made of unchanged schemes. The list page gets the
     * content directly; no share is stored.
     */
    isSchemeOnly?: boolean
    /** Viewpoint and camera pose for the picture of the interior. */
    view: number
    pose: CameraPose
    /** Adds a flag to the share that tells the customer's page that there is an interior. */
    hasInteriorFlag?: boolean
    /** "内饰清单" lists what the interior's plan contains. */
    hasPlanList?: boolean
  }
}

/** Camera pose for the exterior picture: from a low corner, so that the whole car fills a wide picture. */
const pose = {
  fov: 24.67817455665239,
  position: { x: 185.9305405445859, y: 71.88916210985461, z: 393.8449761194198 },
}

const interior: InteriorEdition = {
  ...interiors.main,
  menus: { ...interiors.main.menus, zones: 'is_hue', myPlans: 'never' },
  start: { ...interiors.main.start, tips: 'none' },
  views: { ...interiors.main.views, hideTitlesByFirm: false, keepsWithoutPicture: true },
  prices: { plan: 'threeParts', materials: 'edit' },
  diy: { ...interiors.main.diy, filter: 'general', houseTitle: '沐岚色卡' },
  // Undivided, because the list contains one picture of the whole interior.
  share: { kinds: ['poster', 'list'], price: 'total', lists: 'undivided' },
  tools: { service: true, rotate: false, tutorials: false },
  bars: { menus: 'left', tools: 'tray', diy: 'tray', hideInFullScreen: true },
}

const main: CombinedEdition = {
  exterior: {
    ...exteriors.main,
    engine: 'combined',
    brands: { choice: 'severalOrWrap', opensFirst: 'never' },
    livery: { inSeries: true, chosen: 'applied', ignoresFirstTap: true },
    scenes: { limits: 'all', isShared: false },
    menus: { suspension: 'always', hidesLiveryByFirm: true, interior: 'last' },
    colors: { column: 'wide', picker: 'always', search: true },
    colorMix: { entry: 'DIY改色', title: 'DIY定制' },
    prices: 'none',
    tools: { rotate: true, share: true, list: true, photos: true, service: 'byFirm' },
    shareContent: { ...exteriors.main.shareContent, pose },
  },
  interior,
  lists: {
    route: 'combinedList',
    // From the driver's shoulder over the whole cockpit.
    view: 0,
    pose: {
      fov: 90,
      position: { x: 0.8348648039252894, y: -0.19507345674240573, z: 0.5699330021824908 },
    },
  },
}

/** Common configuration of the exterior editors for single firms. */
const firmExterior: ExteriorEdition = {
  ...main.exterior,
  localFiles: 'model_path',
  products: { ...main.exterior.products, loadFor: 'newFiles', priced: false },
  brands: { choice: 'several', opensFirst: 'never' },
  livery: { inSeries: false, chosen: 'applied', ignoresFirstTap: false },
  hasLaser: false,
  decals: { handles: 'ring' },
  scenes: { limits: 'distance', isShared: false, isHidden: true },
  shareContent: { ...main.exterior.shareContent, namedAfter: 'film', indexes: 'wheels', priceList: false },
}

/** For firms with fewer product types, who only show prices of materials. */
const sanh: CombinedEdition = {
  ...main,
  exterior: {
    ...firmExterior,
    title: '叁禾汽车',
    menus: { suspension: 'always', interior: 'last' },
    colors: { column: 'swatches', picker: 'never', search: false },
    tools: { share: true, list: true, service: 'never' },
    shareContent: { ...firmExterior.shareContent, columnAuth: '3dVR' },
  },
  interior: {
    ...interior,
    prices: { plan: 'none', materials: 'show' },
    tools: { ...interior.tools, service: false },
  },
}

const chyu: CombinedEdition = {
  ...sanh,
  exterior: {
    ...sanh.exterior,
    title: '澄屿车改',
    menus: { suspension: 'never', interior: 'last' },
    colors: { ...sanh.exterior.colors, picker: 'always' },
  },
  lists: { ...sanh.lists, hasPlanList: true },
}

const firstPose = { fov: 24.7, position: { x: 173.6, y: 25.9, z: 344.2 } }
const side = { fov: 24.7, position: { x: 318.4, y: 0.065, z: -73.4 } }
const lsui: CombinedEdition = {
  ...main,
  exterior: {
    ...firmExterior,
    title: '黎穗整车个性化定制系统',
    engine: 'lsui',
    livery: { ...firmExterior.livery, inSeries: true, chosen: 'firstOfTapped' },
    menus: { suspension: 'never', interior: 'afterColors', colorsTitle: '外观' },
    colors: { column: 'narrow', staysExpanded: true, picker: 'always', search: true },
    colorMix: { entry: 'DIY风格包', title: 'DIY定制' },
    tools: { quality: true, share: true, list: true, service: 'never' },
    camera: {
      start: firstPose,
      offset: 55,
      types: {
        [PartTypeId.WheelHub]: side,
        [PartTypeId.BrakeCaliper]: side,
        [PartTypeId.BodyKit]: { fov: 24.7, position: { x: 94.6, y: -0.1, z: 374.4 } },
      },
    },
  },
}

/** For business vehicles, whose interior is shown from the second row first. */
const shlg: CombinedEdition = {
  exterior: {
    ...sanh.exterior,
    title: '沐岚车改',
    loadingPicture: 'appimg/shuolingLoadimg.jpg',
    engine: 'shlg',
    brands: { choice: 'never', opensFirst: 'never' },
    scenes: { limits: 'distance', isShared: false },
    colors: { ...sanh.exterior.colors, picker: 'always' },
    colorMix: { entry: '整车改色', title: 'DIY定制', hasHeading: true },
    tools: { share: true, list: true, service: 'always' },
    reducedFor: 'exteriorShlg',
  },
  interior: {
    ...interior,
    views: { ...interior.views, first: 1 },
    share: { ...interior.share, lists: 'notOfParts' },
    tools: { ...interior.tools, compare: false },
  },
  lists: {
    route: 'shlgList',
    hasInteriorFlag: true,
    isSchemeOnly: true,
    view: 1,
    pose: {
      fov: 90,
      position: { x: 1.0045297059623657, y: -0.5819065699206598, z: -0.9083927374700804 },
    },
  },
}

const old: CombinedEdition = {
  ...main,
  exterior: {
    ...lsui.exterior,
    title: '沐岚车改',
    engine: 'combined',
    scenes: { limits: 'distance', isShared: false },
    menus: { suspension: 'always', interior: 'last' },
    colors: { column: 'narrow', picker: 'always', search: true },
    colorMix: { entry: 'DIY改色', title: 'DIY定制' },
    tools: { quality: true, share: true, list: true, service: 'byFirm' },
    camera: undefined,
  },
}

const fixedScenes: CombinedEdition = {
  ...main,
  exterior: {
    ...exteriors.third,
    engine: 'combined',
    menus: { suspension: 'always', interior: 'last' },
    tools: { share: true, list: true, service: 'always' },
    shareContent: { ...exteriors.third.shareContent, columnAuth: '3dVR', pose },
  },
}

const chyuOld: CombinedEdition = {
  exterior: {
    ...fixedScenes.exterior,
    scenes: { ...fixedScenes.exterior.scenes, isHidden: true },
    tools: { share: true, service: 'always' },
  },
  interior: { ...interior, share: { ...interior.share, kinds: ['poster'] } },
  lists: { ...main.lists, isSchemeOnly: true },
}

const sideOld = { fov: 24.7, position: { x: 269, y: -0.1, z: -62 } }
const lsuiOld: CombinedEdition = {
  ...chyu,
  interior: { ...chyu.interior, zones: { ...chyu.interior.zones, hasFixedPictures: true } },
  exterior: {
    ...fixedScenes.exterior,
    title: lsui.exterior.title,
    scenes: { ...fixedScenes.exterior.scenes, isHidden: true },
    menus: lsui.exterior.menus,
    colors: sanh.exterior.colors,
    colorMix: { entry: 'DIY风格包', title: 'DIY风格包', hasOwnFilms: true },
    tools: sanh.exterior.tools,
    camera: {
      start: firstPose,
      offset: 55,
      types: { [PartTypeId.WheelHub]: sideOld, [PartTypeId.BrakeCaliper]: sideOld },
    },
  },
}

/** One edition for each page. */
export const combinedEditions = {
  main,
  sanh,
  chyu,
  lsui,
  shlg,
  // Older versions of these pages. The app has no links to them; they are opened by their address.
  old,
  template: old,
  fixedScenes,
  chyuOld,
  lsuiOld,
} as const satisfies Record<string, CombinedEdition>
