import { interiorEditions as interior, type InteriorEdition } from '@/features/interior/editions'

const main = interior.zoneByZone
/** Staff who cut panoramas look at plans, and change colours to see the layers. */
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
  views: { hideTitlesByAccount: false, titles: 'rename', keep: 'title', colorTitle: 'bar' },
  prices: { plan: 'none', materials: 'none' },
  zones: { ...main.zones, askSystems: false, list: 'firstTwo' },
  diy: {
    ...main.diy,
    flow: 'open',
    colors: 'plain',
    stack: 'listed',
    firstRoot: 'pngImgs',
    busyText: '加载中',
    mergedOnIos: false,
  },
  share: { kinds: [], price: 'plan' },
  tools: { service: false, rotate: false, tutorials: false },
} as const satisfies InteriorEdition

/** Two pages on which the maker's staff cut panoramas. */
export interface CuttingEdition {
  editor: InteriorEdition
  words: { one: string; all: string }
  /** A picture of the view, and the camera's pose as text. */
  hasCamera: boolean
  /**
   * What a scheme without tiles looks like when the page shows it by itself: nothing, or its uncut panorama. Where that
   * came first, chosen schemes are cut in any case.
   */
  showsUncut: boolean
}

export const cuttingEditions = {
  interior: {
    editor: cutting,
    words: { one: '单张切割', all: '选中连切' },
    hasCamera: true,
    showsUncut: false,
  },
  panorama: {
    editor: { ...cutting, views: { ...cutting.views, titles: 'byCount', keep: 'index' } },
    words: { one: '切割', all: '连切' },
    hasCamera: false,
    showsUncut: true,
  },
} as const satisfies Record<string, CuttingEdition>
