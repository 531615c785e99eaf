import type { PlanProduct } from '@/features/editor2d/editorContext'

/** Differences between floor mats and the other products of the 2D editors. */
export const floorMats: PlanProduct = {
  hasRows: true,
  shapeTap: 'show',
  hidesEmptyCategories: false,
  allowsMissingImages: 'always',
  missingMessageMs: 3000,
  texts: { noCategories: '暂无授权方案', noPlans: '该材质暂无方案' },
}

/** All differences between the pages of the mat editor. */
export interface MatEdition {
  /** Version of the share flow. Generation 2 shows the shop's own prices. */
  generation: 1 | 2
  order: 'chooser' | 'offlineApp' | 'none'
  /** The scan code of a plan can open the page. */
  readsPlanCodes: boolean
  /** Hides the "cars" menu when the plans are loaded, unless a scan code opened the page. */
  hidesCarMenu: boolean
  /**
   * Flat mats are available for the products that the settings list for the firm. Otherwise only for the first car.
   */
  flatCarsByFirm: boolean
  /** Options of the bottom, before its color. */
  bottom: 'material and texture' | 'texture'
  /** Request field for the pattern, and its value for parts that the scheme doesn't have. */
  pattern: { key: 'pattern' | 'style'; otherwise?: string }
  /** The options of the inlay depend on the bottom's material. */
  inlayFromBottom: boolean
  /** Loads the options of the inlay again when the top gets another material. */
  reloadsInlays: boolean
  /** If a list doesn't contain the scheme's option: apply the first one, or let staff choose. */
  firstOption: 'applied' | 'chosen by staff'
  firstColor: 'applied' | 'chosen by staff'
  /** Only firms in the settings table `matBinding` can change the binding. */
  bindingByFirm: boolean
  /** Shows the name of a chosen color in a toast, not in a caption. */
  showsColorToasts: boolean
  /** Trunk mats: a hint tells staff that they can choose colors on the right. */
  hasTrunkColorHint: boolean
  /** Shares of trunk mats contain an empty list. */
  listsTrunk: boolean
  service: 'firm' | 'always' | 'never'
  /** Shows a menu entry with the price of the look. */
  hasPriceEntry: boolean
  /** When the "360视角" entry is shown: for cars with a panorama, or for firms in the settings table `matPanorama`. */
  panorama: 'car' | 'firm'
  hasOptionalMats: boolean
  canCut: boolean
  texts: { plans: string; noCars: string; noOptions: string; noColors: string }
}

/** `360jd`: shaped floor mats with raised sides. `pmjd`: flat floor mats. `wxd`: trunk mats. */
export type MatKind = '360jd' | 'pmjd' | 'wxd'

const foot: MatEdition = {
  generation: 1,
  order: 'chooser',
  readsPlanCodes: true,
  hidesCarMenu: true,
  flatCarsByFirm: true,
  bottom: 'material and texture',
  pattern: { key: 'pattern', otherwise: '210' },
  inlayFromBottom: false,
  reloadsInlays: true,
  firstOption: 'applied',
  firstColor: 'applied',
  bindingByFirm: true,
  showsColorToasts: false,
  hasTrunkColorHint: false,
  listsTrunk: true,
  service: 'firm',
  hasPriceEntry: true,
  panorama: 'car',
  hasOptionalMats: false,
  canCut: false,
  texts: {
    plans: '选择方案',
    noCars: '暂无授权车型数据',
    noOptions: '该部位暂无材质',
    noColors: '暂无对应配色',
  },
}
const foot_2: MatEdition = {
  ...foot,
  generation: 2,
  order: 'offlineApp',
  readsPlanCodes: false,
  hidesCarMenu: false,
  flatCarsByFirm: false,
  bottom: 'texture',
  pattern: { key: 'pattern' },
  firstColor: 'chosen by staff',
  bindingByFirm: false,
  hasTrunkColorHint: true,
  hasPriceEntry: false,
  texts: { ...foot.texts, noCars: '平面脚垫暂无数据' },
}
const foot_xu: MatEdition = {
  ...foot_2,
  inlayFromBottom: true,
  reloadsInlays: false,
  listsTrunk: false,
  service: 'always',
  hasOptionalMats: true,
}
/** For the manufacturer's staff, who cut panoramas with it. */
const foot_cut: MatEdition = {
  ...foot_2,
  order: 'none',
  pattern: { key: 'style' },
  inlayFromBottom: true,
  reloadsInlays: false,
  firstOption: 'chosen by staff',
  firstColor: 'applied',
  showsColorToasts: true,
  hasTrunkColorHint: false,
  service: 'never',
  panorama: 'firm',
  canCut: true,
  texts: { ...foot_2.texts, plans: '方案推荐', noOptions: '该部位暂无方案', noColors: '该方案暂无颜色' },
}
/** Disclaimer that the cutting edition always shows. */
export const REAL_COLORS_NOTE = '*请以实际产品颜色、款式为准'

export const matEditions = { foot, foot_2, foot_xu, foot_cut } satisfies Record<string, MatEdition>
export type EditionName = keyof typeof matEditions
