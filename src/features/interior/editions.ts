import { ATTR, type MaterialLevel } from '@/net/attributeTypes'

/**
 * Configuration of the interior editor for one page. All pages share one implementation, which reads these fields and
 * never checks which page it runs on.
 */
export interface InteriorEdition {
  menus: {
    /** Titles of the menus for plans, zones and parts. */
    titles: readonly [string, string, string]
    /** When the menu is offered. `is_hue`, `is_diy`: if this field of the plan is 1. `hue`: if its schemes have zones. */
    zones: 'never' | 'is_hue' | 'hue'
    diy: 'never' | 'is_diy' | 'hue'
    /** `is_hue`: as soon as a plan with color zones was opened. */
    myPlans: 'never' | 'is_hue' | 'always'
    /** Menu entry that leads back to the car's exterior. The showroom cars of the settings don't have it. */
    toExterior: boolean
  }
  /**
   * Ask for confirmation before staff leave the page. `zones`: before they leave the zones menu. Leaving the parts menu
   * always needs confirmation.
   */
  leave: { ask: boolean | 'zones' }
  start: {
    /** The tool bars with a hint that tools have moved there. */
    tips: 'none' | 'bar' | 'barAndDiy'
    /** On low screens, widen the part panel for a moment so that staff notice further entries. */
    phoneLayout: boolean
    treeFailure: 'server' | 'fixed'
    accountNeeded: boolean
  }
  views: {
    hideTitlesByFirm: boolean
    titles: 'rename' | 'byCount'
    /** Index of the viewpoint that a look opens with. Default: 0. */
    first?: number
    /** How the next scheme's viewpoint is found: by the title or by the index of the current one. */
    keep: 'title' | 'index'
    /** Keep the viewpoint also after a scheme without pictures. Otherwise the next look opens with the first one. */
    keepsWithoutPicture?: boolean
    /** Where the name of the color on screen appears. */
    colorTitle: 'bar' | 'toast'
    /** The header shows the title of the product's record instead of the car's name from the launch address. */
    hasProductTitle?: boolean
  }
  prices: {
    /** The catalogue's price, or the shop's own prices for three or seven parts. */
    plan: 'none' | 'price' | 'threeParts' | 'sevenParts'
    /** Prices of single materials. `edit`: factory accounts can change them. */
    materials: 'none' | 'show' | 'edit'
  }
  zones: {
    api: 'getPlanHue2' | 'getPlanHue'
    /** Request the colors grouped in systems, even if the page shows them in one list. */
    askSystems: boolean
    /** What to do if a scheme contains a zone or color that the plan doesn't have. */
    missing: 'stop' | 'skip' | 'skipZone'
    /** Which zone is the lowest layer: the one with the highest level, or the one with the lowest type id. */
    stack: 'level' | 'type'
    /**
     * The zones in the menu. "withoutFollowers" omits the seat rows that follow the second row, "byType" moves the
     * types 1 and 2 to the front, "firstTwo" has only these two.
     */
    list: 'withoutFollowers' | 'all' | 'byType' | 'firstTwo'
    /** Show the fixed pictures from the settings (`zoneCovers`) instead of the chosen color, where a zone has one. */
    hasFixedPictures?: boolean
    /** Group the colors in systems. Only then do the other seat rows follow the second row. */
    systems: boolean
  }
  diy: {
    /**
     * "guided": staff choose sub-part and material themselves at first. "direct": a part opens with its first sub-part,
     * and a tapped material is applied in its first color. "open": the same, but staff choose the color.
     */
    flow: 'guided' | 'direct' | 'open'
    /** "plain": no color systems, and each request contains the ids of all levels above. */
    colors: 'systems' | 'plain'
    /** Order of the layers: the product's, or the look's with the floor mat's bottom first. */
    stack: 'product' | 'listed'
    filter: 'none' | 'base' | 'general'
    /** Title of the maker's own leather. */
    houseTitle: string
    lastColor: boolean
    firstRoot: 'pngImgs' | 'pngImgs_2k'
    repaintRoot: 'pngImgs' | 'pngImgs_2k'
    /** The attribute level that contains the material of a floor mat's bottom. */
    bottomLevel: MaterialLevel
    loadingText: string
    mergedOnIos: boolean
  }
  share: {
    /** "planLists": the shop's own lists of a plan. "preview": a list that opens on the page before it is shared. */
    kinds: ('poster' | 'list' | 'planLists' | 'preview')[]
    /**
     * The catalogue's price of the plan, or the total of the shop's own prices. "detailed" adds the total to looks of
     * the parts menu, too, and a price to each part of a list.
     */
    price: 'plan' | 'total' | 'detailed'
    /** When lists are offered. "undivided": not while comparing. "notOfParts": not in the parts menu. Default always. */
    lists?: 'undivided' | 'notOfParts'
  }
  saved: { timeoutText: string }
  tools: { service: boolean; rotate: boolean; tutorials: boolean; compare?: false }
  bars: {
    /** Position of the menus: a column at the left, or a bar at the bottom that also shows the colors. */
    menus: 'left' | 'bottom'
    /** Position of the tools outside the parts menu: an expandable bar at the bottom, or the header. */
    tools: 'tray' | 'header'
    /** The tools in the parts menu: only the list, all tools in an expandable bar, or all tools at once. */
    diy: 'list' | 'tray' | 'open'
    /** Whether full screen hides the bars together with the panels. */
    hideInFullScreen: boolean
  }
}

const main = {
  menus: {
    titles: ['选择方案', '色区搭配', 'DIY定制'],
    zones: 'never',
    diy: 'is_diy',
    myPlans: 'is_hue',
    toExterior: false,
  },
  leave: { ask: true },
  start: { tips: 'bar', phoneLayout: true, treeFailure: 'server', accountNeeded: true },
  views: { hideTitlesByFirm: true, titles: 'rename', keep: 'title', colorTitle: 'bar' },
  prices: { plan: 'price', materials: 'none' },
  zones: {
    api: 'getPlanHue2',
    askSystems: false,
    missing: 'stop',
    stack: 'level',
    list: 'withoutFollowers',
    systems: true,
  },
  diy: {
    flow: 'guided',
    colors: 'systems',
    stack: 'product',
    filter: 'base',
    houseTitle: 'NAPPA色卡',
    lastColor: true,
    firstRoot: 'pngImgs_2k',
    repaintRoot: 'pngImgs_2k',
    bottomLevel: ATTR.texture,
    loadingText: '切换部位中',
    mergedOnIos: false,
  },
  share: { kinds: ['poster', 'list', 'planLists'], price: 'plan' },
  saved: { timeoutText: '方案解压中，请点击右侧颜色重试' },
  tools: { service: true, rotate: true, tutorials: true },
  bars: { menus: 'left', tools: 'tray', diy: 'list', hideInFullScreen: false },
} as const satisfies InteriorEdition

/** For shops that set their own prices. */
const ownPrices = {
  ...main,
  menus: { ...main.menus, zones: 'is_hue' },
  start: { ...main.start, tips: 'barAndDiy' },
  prices: { plan: 'threeParts', materials: 'edit' },
  diy: { ...main.diy, filter: 'general', houseTitle: '沐岚色卡' },
  share: { kinds: ['poster'], price: 'total' },
  bars: { menus: 'left', tools: 'tray', diy: 'tray', hideInFullScreen: false },
} as const satisfies InteriorEdition

export const interiorEditions = {
  main,
  /** For looking at plans with a customer. The parts menu, saving and sharing are missing. */
  showroom: {
    ...main,
    menus: { ...main.menus, zones: 'is_hue', diy: 'never', myPlans: 'never', toExterior: true },
    leave: { ask: false },
    start: { tips: 'none', phoneLayout: false, treeFailure: 'fixed', accountNeeded: true },
    prices: { plan: 'threeParts', materials: 'none' },
    diy: { ...main.diy, filter: 'general', houseTitle: '沐岚色卡' },
    share: { kinds: [], price: 'total' },
    tools: { service: false, rotate: false, tutorials: false },
    bars: { menus: 'left', tools: 'header', diy: 'open', hideInFullScreen: false },
  },
  /** Menus and colors in a bar below the picture, and prices for seven parts of a plan. */
  bottomBar: {
    ...main,
    menus: { ...main.menus, zones: 'is_hue', myPlans: 'always' },
    leave: { ask: false },
    start: { tips: 'none', phoneLayout: false, treeFailure: 'fixed', accountNeeded: true },
    views: {
      hideTitlesByFirm: false,
      titles: 'rename',
      keep: 'title',
      colorTitle: 'toast',
      hasProductTitle: true,
    },
    prices: { plan: 'sevenParts', materials: 'edit' },
    zones: {
      api: 'getPlanHue',
      askSystems: false,
      missing: 'skipZone',
      stack: 'level',
      list: 'all',
      systems: false,
    },
    diy: { ...main.diy, flow: 'direct', filter: 'none', houseTitle: '沐岚色卡' },
    share: { kinds: ['poster', 'preview'], price: 'detailed' },
    saved: { timeoutText: '方案解压中，请点击底部颜色重试' },
    tools: { service: false, rotate: false, tutorials: false },
    bars: { menus: 'bottom', tools: 'header', diy: 'open', hideInFullScreen: true },
  },

  // The app opens none of the pages below: they are reached by their address only.
  ownPrices,
  /** Like `ownPrices`, but without the hints, the service button and the rotation. */
  ownPricesPlain: {
    ...ownPrices,
    leave: { ask: false },
    start: { ...ownPrices.start, tips: 'none' },
    tools: { service: false, rotate: false, tutorials: true },
    bars: { ...ownPrices.bars, hideInFullScreen: true },
  },
  /** Zones without color systems. A part opens with its first sub-part and color. */
  zoneByZone: {
    ...ownPrices,
    leave: { ask: false },
    start: { tips: 'none', phoneLayout: false, treeFailure: 'server', accountNeeded: false },
    views: { hideTitlesByFirm: true, titles: 'byCount', keep: 'index', colorTitle: 'bar' },
    zones: {
      api: 'getPlanHue',
      askSystems: true,
      missing: 'skip',
      stack: 'type',
      list: 'byType',
      systems: false,
    },
    diy: {
      ...ownPrices.diy,
      flow: 'direct',
      filter: 'none',
      lastColor: false,
      repaintRoot: 'pngImgs',
      bottomLevel: ATTR.material,
      loadingText: '获取中',
      mergedOnIos: true,
    },
    saved: { timeoutText: '未解压完成，请点击右侧色卡重试' },
    tools: { service: false, rotate: true, tutorials: true },
    bars: { menus: 'left', tools: 'header', diy: 'open', hideInFullScreen: false },
  },
} as const satisfies Record<string, InteriorEdition>
