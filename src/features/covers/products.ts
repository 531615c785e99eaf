import { KitType } from '@/features/share/content'
import type { PlanProduct } from '@/features/editor2d/editorContext'
import type { Plan, Shape, OriginalColor } from '@/features/editor2d/types'

/** All differences between seat covers and steering-wheel covers. */
export interface CoverProduct extends PlanProduct {
  /** Slug of the product line in file names and shares. */
  line: 'zd' | 'bt'
  kitType: KitType
  /** Folder of the device's file cache that holds the pictures. */
  cacheType: 2 | 4
  download: { type: number; type_id: number }
  course: number
  /** Type id of the shop's own prices. */
  priceType: number
  /** Slugs of the parts in the order of their layers. With `others`, each unknown part is added once, before `last`. */
  partOrder: { first: string[]; others: boolean; last?: string[] }
  /** Shows a button at the edge of the panel that hides it. */
  hasHandle: boolean
  /** Hides color names for the firms in the settings table `colorTitlesHidden`. */
  hidesTitlesByFirm: boolean
  /** When categories are shown, and added to the plan's title in shares: always, or only if there are several. */
  categories: 'always' | 'several'
  /** Shows the "DIY定制" menu even if the scheme has no parts. Opening it shows an error message then. */
  alwaysOffersParts: boolean
  /** Returns the path of a part's sketch, if there is one. */
  sketchOf: (part: string, plan: Plan) => string | undefined
  share: {
    /** Shares contain the title of the scheme. */
    schemeTitle: boolean
    /** Value of the price field if the shop has no price. */
    noPrice: 0 | false
    productOf: (shape: Shape, originalColor: OriginalColor) => number
    /** Error message when a scheme without a list is shared, by generation. Without a message it can be shared. */
    noList: Partial<Record<1 | 2, string>>
  }
  texts: PlanProduct['texts'] & { shapes: string; plans?: string; noParts: string }
}

const seatSketches: Record<string, string> = {
  zt: 'zd_zt',
  zk: 'zd_zk',
  wb: 'zd_wb',
  nb: 'zd_nb',
  yx: 'zd_yx',
  mtmzhong: 'zd_mt',
  zyigubian: 'zd_gb',
  ztiao: 'zd_ztiao',
  zybaob: 'zd_zybaob',
}

export const products = {
  seat: {
    line: 'zd',
    kitType: KitType.seat,
    cacheType: 2,
    download: { type: 2, type_id: 1 },
    course: 0,
    priceType: 1,
    hasRows: true,
    partOrder: { first: ['zt', 'zk', 'ztiao', 'wb', 'nb'], others: true, last: ['yx'] },
    shapeTap: 'name',
    hasHandle: false,
    hidesTitlesByFirm: false,
    hidesEmptyCategories: false,
    categories: 'always',
    alwaysOffersParts: false,
    sketchOf: (part) => seatSketches[part] && `appimg/${seatSketches[part]}.png`,
    missingMessageMs: 3000,
    share: {
      schemeTitle: true,
      noPrice: 0,
      productOf: (shape, originalColor) => originalColor.product_id ?? shape.id,
      noList: { 1: '该方案暂无搭配数据', 2: '该方案暂无搭配数据' },
    },
    texts: {
      shapes: '选择座椅',
      noShapes: '未授权座垫版型数据',
      noPlans: '该分类暂无数据',
      noParts: '该方案暂不支持diy',
    },
  },
  wheel: {
    line: 'bt',
    kitType: KitType.wheel,
    cacheType: 4,
    download: { type: 4, type_id: 3 },
    course: 2,
    priceType: 3,
    hasRows: false,
    partOrder: { first: ['am', 'bm'], others: false },
    shapeTap: 'fetch',
    hasHandle: true,
    hidesTitlesByFirm: true,
    hidesEmptyCategories: true,
    categories: 'several',
    alwaysOffersParts: true,
    sketchOf(part, { SketchMap }) {
      const sketches = [SketchMap?.icons_path ?? []].flat()
      return sketches[['am', 'bm'].indexOf(part)]
    },
    missingMessageMs: 4000,
    share: {
      schemeTitle: false,
      noPrice: false,
      productOf: (shape) => shape.id,
      noList: { 2: '该方案暂无搭配清单数据' },
    },
    texts: { shapes: '选择版型', plans: '方案推荐', noPlans: '该分类暂无方案', noParts: '该方案暂无diy部位' },
  },
} satisfies Record<string, CoverProduct>

export type ProductName = keyof typeof products
