import { interiorEditions as interior, type InteriorEdition } from '@/features/interior/editions'

const main = interior.zoneByZone
/** The interior editor of the cutting pages. Staff select plans in it, and change colors to check the layers. */
const cutting = {
  ...main,
  menus: {
    titles: ['方案推荐', '方案搭配', 'DIY定制'],
    zones: 'hue',
    diy: 'hue',
    myPlans: 'never',
    toExterior: false,
  },
  leave: { ask: 'zones' },
  start: { ...main.start, treeFailure: 'fixed' },
  views: {
    hideTitlesByFirm: false,
    titles: 'rename',
    keep: 'title',
    keepsWithoutPicture: true,
    colorTitle: 'bar',
  },
  prices: { plan: 'none', materials: 'none' },
  zones: { ...main.zones, askSystems: false, list: 'firstTwo' },
  diy: {
    ...main.diy,
    flow: 'open',
    colors: 'plain',
    stack: 'listed',
    firstRoot: 'pngImgs',
    loadingText: '加载中',
    mergedOnIos: false,
  },
  share: { kinds: [], price: 'plan' },
  tools: { service: false, rotate: false, tutorials: false },
} as const satisfies InteriorEdition

/** Configuration of a page on which the maker's staff cut panoramas. */
export interface CuttingEdition {
  editor: InteriorEdition
  buttonTitles: { one: string; all: string }
  /** Offer a screenshot of the view and the camera's pose as text. */
  hasCamera: boolean
  /**
   * Show the uncut panorama if the page opens a scheme without tiles by itself. Schemes that staff choose after that
   * are always cut, even if they have tiles.
   */
  showsUncut: boolean
}

export const cuttingEditions = {
  interior: {
    editor: cutting,
    buttonTitles: { one: '单张切割', all: '选中连切' },
    hasCamera: true,
    showsUncut: false,
  },
  panorama: {
    editor: { ...cutting, views: { ...cutting.views, titles: 'byCount', keep: 'index' } },
    buttonTitles: { one: '切割', all: '连切' },
    hasCamera: false,
    showsUncut: true,
  },
} as const satisfies Record<string, CuttingEdition>
