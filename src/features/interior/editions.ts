/** Pages of the interior editor differ in one row here and in nothing else: the editor never asks where it runs. */
export interface InteriorEdition {
  menus: {
    zones: 'never' | 'is_hue'
    diy: 'never' | 'is_diy'
    /** `is_hue`: from the first plan with colour zones on, and then for as long as the page lives. */
    myPlans: 'never' | 'is_hue' | 'always'
  }
  leave: { ask: boolean }
  start: {
    /** Staff are told that tools have moved to the bottom bar. */
    tips: boolean
    /** On low screens the panel beside the parts widens once, so that staff see there is more. */
    phoneLayout: boolean
    /** Whose word staff read when a car's plans can't be had. */
    treeFailure: 'server' | 'fixed'
  }
  views: { hideTitlesByAccount: boolean }
  zones: { api: 'getPlanHue2' | 'getPlanHue' }
  diy: {
    /** Offers each account its own materials only. */
    filter: boolean
    /** Title of the house's own leather. */
    houseTitle: string
    lastColor: boolean
    repaintRoot: 'pngImgs' | 'pngImgs_2k'
    /** Level that records the material of a floor mat's bottom. */
    bottomLevel: 4 | 7
    busyText: string
  }
  share: { list: boolean }
  saved: { lateText: string }
  tools: { service: boolean; rotate: boolean; tutorials: boolean }
}

export const editions = {
  main: {
    menus: { zones: 'never', diy: 'is_diy', myPlans: 'is_hue' },
    leave: { ask: true },
    start: { tips: true, phoneLayout: true, treeFailure: 'server' },
    views: { hideTitlesByAccount: true },
    zones: { api: 'getPlanHue2' },
    diy: {
      filter: true,
      houseTitle: 'NAPPA色卡',
      lastColor: true,
      repaintRoot: 'pngImgs_2k',
      bottomLevel: 7,
      busyText: '切换部位中',
    },
    share: { list: true },
    saved: { lateText: '方案解压中，请点击右侧颜色重试' },
    tools: { service: true, rotate: true, tutorials: true },
  },
} as const satisfies Record<string, InteriorEdition>
