/**
 * The interior editor has one implementation and many pages. What differs between them is one row here; the editor
 * never asks which page it runs on. Values that no row uses yet are named so that later pages are rows too: the
 * code behind them comes with the page that needs it.
 */
export interface InteriorEdition {
  menus: {
    zones: 'never' | 'is_hue'
    diy: 'never' | 'is_diy'
    /** `is_hue`: from the first plan with colour zones on, and then for as long as the page lives. */
    myPlans: 'never' | 'is_hue' | 'always'
    toExterior: boolean
  }
  leave: { ask: boolean }
  start: {
    /** Where staff are told that tools have moved. */
    tips: 'none' | 'bar' | 'barAndDiy'
    /** On low screens the panel beside the parts widens once, so that staff see there is more. */
    phoneLayout: boolean
    treeFailure: 'server' | 'fixed'
    accountNeeded: boolean
  }
  views: {
    hideTitlesByAccount: boolean
    titles: 'rename' | 'byCount'
    /** What stays when another scheme is chosen. */
    keep: 'title' | 'index'
  }
  prices: { plan: 'price' | 'threeParts' | 'sevenParts' | 'none'; materials: boolean }
  zones: {
    api: 'getPlanHue2' | 'getPlanHue'
    missing: 'stop' | 'skip'
    stack: 'level' | 'type'
    list: 'withoutFollowers' | 'all'
    /** Colour systems in a column, the second row leading the others, a button that hides its seats. */
    systems: boolean
  }
  diy: {
    flow: 'guided' | 'direct'
    filter: 'none' | 'base' | 'general'
    /** Title of the house's own leather. */
    houseTitle: string
    lastColor: boolean
    repaintRoot: 'pngImgs' | 'pngImgs_2k'
    /** Level that records the material of a floor mat's bottom. */
    bottomLevel: 4 | 7
    busyText: string
    mergedOnIos: boolean
  }
  share: {
    kinds: ('poster' | 'list' | 'inventory')[]
    price: 'plan' | 'total'
  }
  saved: { lateText: string }
  tools: { service: boolean; rotate: boolean; tutorials: boolean }
}

export const editions = {
  main: {
    menus: { zones: 'never', diy: 'is_diy', myPlans: 'is_hue', toExterior: false },
    leave: { ask: true },
    start: { tips: 'bar', phoneLayout: true, treeFailure: 'server', accountNeeded: true },
    views: { hideTitlesByAccount: true, titles: 'rename', keep: 'title' },
    prices: { plan: 'price', materials: false },
    zones: {
      api: 'getPlanHue2',
      missing: 'stop',
      stack: 'level',
      list: 'withoutFollowers',
      systems: true,
    },
    diy: {
      flow: 'guided',
      filter: 'base',
      houseTitle: 'NAPPA色卡',
      lastColor: true,
      repaintRoot: 'pngImgs_2k',
      bottomLevel: 7,
      busyText: '切换部位中',
      mergedOnIos: false,
    },
    share: { kinds: ['poster', 'list', 'inventory'], price: 'plan' },
    saved: { lateText: '方案解压中，请点击右侧颜色重试' },
    tools: { service: true, rotate: true, tutorials: true },
  },
} as const satisfies Record<string, InteriorEdition>
