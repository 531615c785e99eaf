import { ATTR, type MaterialLevel } from '@/net/attributeTypes'

/**
 * The interior editor has one implementation and many pages. What differs between them is one row here; the editor
 * never asks which page it runs on.
 */
export interface InteriorEdition {
  menus: {
    /** Of plans, zones and parts. */
    titles: readonly [string, string, string]
    /** `hue`: while the plan's first scheme is made of colour zones. */
    zones: 'never' | 'is_hue' | 'hue'
    diy: 'never' | 'is_diy' | 'hue'
    /** `is_hue`: from the first plan with colour zones on, and then for as long as the page lives. */
    myPlans: 'never' | 'is_hue' | 'always'
    /** A way back to the car's outside, for cars that were not opened from a showcase. */
    toExterior: boolean
  }
  /** Before the page is left; `zones` asks before the zones are, as everywhere before the parts. */
  leave: { ask: boolean | 'zones' }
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
    /** The viewpoint that a look opens with, if not the first. */
    first?: number
    /** What stays when another scheme is chosen. */
    keep: 'title' | 'index'
    /** Where the name of the colour on screen is read. */
    colorTitle: 'bar' | 'toast'
  }
  prices: {
    /** The catalogue's price, or the shop's own for each of the parts named. */
    plan: 'none' | 'price' | 'threeParts' | 'sevenParts'
    /** Of single materials; factory accounts change them where they may be edited. */
    materials: 'none' | 'show' | 'edit'
  }
  zones: {
    api: 'getPlanHue2' | 'getPlanHue'
    /** Asked for with their colours in systems, even where they are shown side by side. */
    askSystems: boolean
    /** When a scheme names a zone or colour that the plan lacks. */
    missing: 'stop' | 'skip' | 'skipZone'
    /** What lies lowest: the zone of the highest level, or of the first type. */
    stack: 'level' | 'type'
    /**
     * Whether zones that follow another one are listed too, and whether the first types lead; "firstTwo" knows these
     * and no others.
     */
    list: 'withoutFollowers' | 'all' | 'byType' | 'firstTwo'
    /** Some zones keep a picture of their own; see the settings. */
    ownCovers?: boolean
    /** Colour systems in a column, the second row leading the others, a button that hides its seats. */
    systems: boolean
  }
  diy: {
    /** "direct": parts open with their first sub-part, a material and a colour; "open" puts no colour on. */
    flow: 'guided' | 'direct' | 'open'
    /** "plain": without systems; each request then names all levels passed so far. */
    colors: 'systems' | 'plain'
    /** Stacked as the product tells, or as the look lists them over the floor mat's bottom. */
    stack: 'product' | 'listed'
    filter: 'none' | 'base' | 'general'
    /** Title of the house's own leather. */
    houseTitle: string
    lastColor: boolean
    firstRoot: 'pngImgs' | 'pngImgs_2k'
    repaintRoot: 'pngImgs' | 'pngImgs_2k'
    /** Level that records the material of a floor mat's bottom. */
    bottomLevel: MaterialLevel
    busyText: string
    mergedOnIos: boolean
  }
  share: {
    /** A "preview" is a list that opens on the page first. */
    kinds: ('poster' | 'list' | 'inventory' | 'preview')[]
    /**
     * The catalogue's price of the plan, or the total of the shop's own. "detailed" tells that total for looks that
     * are dressed part by part too, and what each part of a list costs.
     */
    price: 'plan' | 'total' | 'detailed'
    /** Where lists are offered, if not everywhere: beside an undivided picture, or before the look is taken apart. */
    lists?: 'undivided' | 'notOfParts'
  }
  saved: { lateText: string }
  tools: { service: boolean; rotate: boolean; tutorials: boolean; compare?: false }
  bars: {
    /** Plans, zones and saved looks open from a column at the left, or from a bar that shows their colours too. */
    menus: 'left' | 'bottom'
    /** Where comparing, sharing and the like stand beside the plans. */
    tools: 'tray' | 'header'
    /** The same beside the parts: a list to share, or all tools, behind a toggle or not. */
    diy: 'list' | 'tray' | 'open'
    /** Whether they leave the screen with the panels. */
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
  views: { hideTitlesByAccount: true, titles: 'rename', keep: 'title', colorTitle: 'bar' },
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
    busyText: '切换部位中',
    mergedOnIos: false,
  },
  share: { kinds: ['poster', 'list', 'inventory'], price: 'plan' },
  saved: { lateText: '方案解压中，请点击右侧颜色重试' },
  tools: { service: true, rotate: true, tutorials: true },
  bars: { menus: 'left', tools: 'tray', diy: 'list', hideInFullScreen: false },
} as const satisfies InteriorEdition

/** For shops that set prices of their own. */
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
  /** To look at plans with a customer: nothing is dressed, saved or shared. */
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
  /** Everything to choose from in a bar below the picture, and prices for seven parts of a plan. */
  bottomBar: {
    ...main,
    menus: { ...main.menus, zones: 'is_hue', myPlans: 'always' },
    leave: { ask: false },
    start: { tips: 'none', phoneLayout: false, treeFailure: 'fixed', accountNeeded: true },
    views: { hideTitlesByAccount: false, titles: 'rename', keep: 'title', colorTitle: 'toast' },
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
    saved: { lateText: '方案解压中，请点击底部颜色重试' },
    tools: { service: false, rotate: false, tutorials: false },
    bars: { menus: 'bottom', tools: 'header', diy: 'open', hideInFullScreen: true },
  },

  // The app opens none of the pages below: they are reached by their address only.
  ownPrices,
  /** The same without what staff have to be led to. */
  ownPricesPlain: {
    ...ownPrices,
    leave: { ask: false },
    start: { ...ownPrices.start, tips: 'none' },
    tools: { service: false, rotate: false, tutorials: true },
    bars: { ...ownPrices.bars, hideInFullScreen: true },
  },
  /** Colours zone by zone, and parts that open by themselves. */
  zoneByZone: {
    ...ownPrices,
    leave: { ask: false },
    start: { tips: 'none', phoneLayout: false, treeFailure: 'server', accountNeeded: false },
    views: { hideTitlesByAccount: true, titles: 'byCount', keep: 'index', colorTitle: 'bar' },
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
      busyText: '获取中',
      mergedOnIos: true,
    },
    saved: { lateText: '未解压完成，请点击右侧色卡重试' },
    tools: { service: false, rotate: true, tutorials: true },
    bars: { menus: 'left', tools: 'header', diy: 'open', hideInFullScreen: false },
  },
} as const satisfies Record<string, InteriorEdition>
