import type { PlanProduct } from '@/features/editor2d/editorContext'

/** In what floor mats differ from the other products that are dressed on still pictures. */
export const floorMats: PlanProduct = {
  hasRows: true,
  shapeTap: 'show',
  hidesEmptyCategories: false,
  showsWhatCame: true,
  missingMs: 3000,
  texts: { noCategories: '暂无授权方案', noPlans: '该材质暂无方案' },
}

/** Everything in which the pages of the floor-mat editor differ. */
export interface MatEdition {
  /** How looks are shared; the second generation shows the shop's own prices. */
  generation: 1 | 2
  order: 'chooser' | 'offlineApp' | 'none'
  /** Staff may open it with a plan's scan code. */
  readsPlanCodes: boolean
  /** The car stays what it is once its plans are there. */
  fixesCar: boolean
  /** Flat mats are cut for the products that the settings name for an account; elsewhere only for the first one. */
  flatCarsByAccount: boolean
  /** What the bottom is chosen by, before its colour. */
  bottom: 'material and texture' | 'texture'
  /** Name of the pattern in requests, and the one of parts that the scheme doesn't have. */
  pattern: { key: 'pattern' | 'style'; otherwise?: string }
  /** Inlays are offered by the bottom's material. */
  inlayFromBottom: boolean
  /** Another top material asks anew for the inlays that go with it. */
  renewsInlays: boolean
  /** Without the scheme's own value in a list: its first option is put on, or staff choose. */
  firstOption: 'put on' | 'left to staff'
  firstColor: 'put on' | 'left to staff'
  /** The binding is dressed by the accounts that a table lists. */
  bindingByAccount: boolean
  /** Names the colour of car, part or trunk mat in passing, in place of a caption. */
  tellsColors: boolean
  /** Invites to another colour of the trunk mat in words, too. */
  invitesToTrunkColors: boolean
  /** Shares of trunk mats hold a list, though it is empty. */
  listsTrunk: boolean
  service: 'account' | 'always' | 'never'
  /** A rail entry with the price of the look. */
  hasPriceEntry: boolean
  /** A look around by the "360视角" entry: for every car that has one, or for accounts of a table. */
  vr: 'car' | 'account'
  hasOwnChoice: boolean
  cuts: boolean
  texts: { plans: string; noCars: string; noOptions: string; noColors: string }
}

/** Shaped mats with raised sides, flat ones, trunk mats. */
export type MatKind = '360jd' | 'pmjd' | 'wxd'

const foot: MatEdition = {
  generation: 1,
  order: 'chooser',
  readsPlanCodes: true,
  fixesCar: true,
  flatCarsByAccount: true,
  bottom: 'material and texture',
  pattern: { key: 'pattern', otherwise: '210' },
  inlayFromBottom: false,
  renewsInlays: true,
  firstOption: 'put on',
  firstColor: 'put on',
  bindingByAccount: true,
  tellsColors: false,
  invitesToTrunkColors: false,
  listsTrunk: true,
  service: 'account',
  hasPriceEntry: true,
  vr: 'car',
  hasOwnChoice: false,
  cuts: false,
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
  fixesCar: false,
  flatCarsByAccount: false,
  bottom: 'texture',
  pattern: { key: 'pattern' },
  firstColor: 'left to staff',
  bindingByAccount: false,
  invitesToTrunkColors: true,
  hasPriceEntry: false,
  texts: { ...foot.texts, noCars: '平面脚垫暂无数据' },
}
const foot_xu: MatEdition = {
  ...foot_2,
  inlayFromBottom: true,
  renewsInlays: false,
  listsTrunk: false,
  service: 'always',
  hasOwnChoice: true,
}
/** For the maker's staff, who cut panoramas here. */
const foot_cut: MatEdition = {
  ...foot_2,
  order: 'none',
  pattern: { key: 'style' },
  inlayFromBottom: true,
  renewsInlays: false,
  firstOption: 'left to staff',
  firstColor: 'put on',
  tellsColors: true,
  invitesToTrunkColors: false,
  service: 'never',
  vr: 'account',
  cuts: true,
  texts: { ...foot_2.texts, plans: '方案推荐', noOptions: '该部位暂无方案', noColors: '该方案暂无颜色' },
}
/** A reservation that the maker's staff always read. */
export const REAL_COLOURS = '*请以实际产品颜色、款式为准'

export const matEditions = { foot, foot_2, foot_xu, foot_cut } satisfies Record<string, MatEdition>
export type EditionName = keyof typeof matEditions
