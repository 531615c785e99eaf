/*
 * Defines how several car pages load a strip of cards and which editor a tapped car launches. A
 * loader receives a `CatalogueEnv`, asks the server or reads the settings, and maps the cars to
 * `StripCard` objects with `cardOf`, `withLock` or `showcaseCard`. `useCardStrip` turns the
 * resulting `StripContent` into page state: tabs are displayed, a message without tabs becomes the
 * failure 'refused', and `hasFailed` becomes 'lost'. The loaders keep no state between calls, so a
 * retry simply runs the same loader again.
 */
import { joinTitles } from '@/base/joinTitles'
import type { LaunchKind } from '@/net/launches'
import { type ApiFailure, requireData } from '@/net/apiResult'
import { ask } from '@/app'
import { inTable, settings, type ShowcaseCar } from '@/settings'
import type { CatalogueEnv } from './env'
import type { CatalogueProduct, ExteriorCatalogue } from './types'

export interface StripCard {
  /** Text on the closed card. */
  title: string
  /** Text on the opened card. */
  heading: string
  /** Path on the CDN. */
  picture: string
  /**
   * Undefined and false differ: `openCard` considers the showcase tour only for cards that have
   * this field, which are those made by `withLock`.
   */
  isLocked?: boolean
  isDiy?: boolean
  /**
   * Only `id` is guaranteed, because cars from the settings or from `getCarList` lack many
   * catalogue fields.
   */
  product: Partial<CatalogueProduct> & { id: number }
}
export interface StripTab {
  title: string
  /**
   * Left out for a tab with a `route`; `useCardStrip` treats missing cards as an empty list.
   */
  cards?: StripCard[]
  /** Opens this page instead of showing cards. */
  route?: string
}
/** The tabs of a strip, or a message for staff, or both. `hasFailed`: the server didn't respond. */
export type StripContent = { tabs: StripTab[]; message?: string } | { message: string } | { hasFailed: true }

export interface Strip {
  load(env: CatalogueEnv): Promise<StripContent>
  /**
   * A function of the environment, because `inOutRefit` picks its kind by the firm of the account.
   * It runs when a car is opened, not when the strip loads.
   */
  launchKind: (env: CatalogueEnv) => LaunchKind
  /** Which of `settings.showroomCars` open their interior directly, without the exterior editor. */
  showroom?: 'all' | 'van'
  /** The paths of a car's files have to be requested first. */
  lookup?: boolean
  /** Sends the model-year (`title`) as the name of the car, not the series. */
  carTitle?: 'title'
  label?: string
  /** The opened card stays open when staff choose a tab. */
  keepsOpenedCard?: true
  highlightsTab?: false
}

/**
 * The default for `picture` applies to undefined but not to null: a null argument skips the
 * recommended cover and ends as an empty path.
 */
const cardOf = (product: CatalogueProduct, picture = product.recommend_cover_path): StripCard => ({
  title: product.car_title,
  heading: joinTitles(product.brand_title, product.car_title),
  picture: picture ?? '',
  product,
})
/**
 * Compares with 1 so that `isLocked` is a real boolean, false for an unlocked car rather than
 * undefined.
 */
const withLock = (product: CatalogueProduct): StripCard => ({
  ...cardOf(product),
  isLocked: product.lock === 1,
})

/**
 * A refusal keeps the server's own text; `||` makes an empty `msg` fall back to `otherwise` too.
 * Other reasons become `hasFailed`, without a text.
 */
const failed = ({ reason, msg }: ApiFailure, otherwise = '获取失败，请联系客服'): StripContent =>
  reason === 'refused' ? { message: msg || otherwise } : { hasFailed: true }

/** Returns a loader for one tab per hot series, followed by a tab that opens the page with all brands. */
const seriesLoader =
  (brandsRoute: string, { mode, isDiy }: { mode?: number; isDiy?: true } = {}) =>
  async (): Promise<StripContent> => {
    const answer = requireData(await ask('getAppearanceBrand'))
    if (!answer.ok) return failed(answer)
    const all = answer.data.push_hot_series ?? []
    // Returns empty tabs along with the message, so `useCardStrip` counts this as loaded but
    // empty. A bare message would count as a failure and be retried on the next visit.
    if (!all.length) return { tabs: [], message: '未授权车型' }
    // Without a `mode` every product passes, so the filters below change nothing for such a strip.
    const hasMode = (product: CatalogueProduct) => !mode || product.mode === mode
    const card = (product: CatalogueProduct) => ({
      ...withLock(product),
      isDiy: !!isDiy && !!product.is_diy,
    })
    // With `mode` 4, a series whose cars have modes 2 and 4 keeps just the second car, and a
    // series with modes 2 and 2 loses its tab. Without a mode, a series with a null list stays as
    // a tab without cards.
    const tabs: StripTab[] = all
      .filter(({ list }) => !mode || list?.some(hasMode))
      .map(({ title, list }) => ({ title, cards: (list ?? []).filter(hasMode).map(card) }))
    // The route tab goes last because `useCardStrip` selects index 0 after loading, and selecting
    // a tab with a route navigates away.
    return { tabs: [...tabs, { title: '品牌', route: brandsRoute }] }
  }

/**
 * Takes `cover_path` out of the product and uses it as the picture. `id` is written after the
 * spread so that `product_id` replaces the record's own `id`; the lock, tour and showroom checks
 * compare product ids.
 */
const showcaseCard = ({ product_id, cover_path, ...car }: ShowcaseCar): StripCard => ({
  title: car.car_title,
  heading: joinTitles(car.brand_title, car.car_title),
  picture: cover_path,
  // Records of the server have an `id` of their own, which isn't the car's.
  product: { ...car, id: product_id },
})

/** Returns a loader that takes the cars from the settings, depending on the firm of the account. */
const showcaseLoader =
  (
    selectCars: (firmId: number | undefined) => ShowcaseCar[] | undefined,
    hasPlanLibrary?: (firmId?: number) => boolean,
  ) =>
  async ({ account }: CatalogueEnv): Promise<StripContent> => {
    // Undefined for an account without a factory, so both callbacks have to accept that.
    const firmId = account.factory?.id
    // Settings without a list for this firm give a tab without cards instead of an error.
    const tabs: StripTab[] = [{ title: '车型', cards: (selectCars(firmId) ?? []).map(showcaseCard) }]
    // Strips that pass no `hasPlanLibrary` skip this tab, since the optional call yields
    // undefined.
    if (hasPlanLibrary?.(firmId)) tabs.push({ title: '方案库', route: '/pages/v2/vrInteriorSwc' })
    return { tabs }
  }
/**
 * Tested before the 'showcase' table in `swcBrand`, so a firm in both tables gets the 'singleVan'
 * cars. The same test hides the plan library from it.
 */
const isSingleVan = (firmId?: number) => inTable('singleVan', firmId)

/**
 * Maps a settings table of firms to the launch kind for its members. The order matters:
 * `inOutRefit` takes the first table that contains the firm.
 */
const COMBINED = {
  editionLsui: 'combinedLsui',
  editionChyu: 'combinedChyu',
  editionSanh: 'combinedSanh',
} as const

/** All pages that show cars as a strip of cards. */
export const strips = {
  accordion: {
    load: seriesLoader('/pages/v2/appearance', { isDiy: true }),
    launchKind: () => 'exteriorCarousel',
    carTitle: 'title',
  },
  paint_car: {
    load: seriesLoader('/pages/v2/paint_allcar'),
    launchKind: () => 'paintCarousel',
    carTitle: 'title',
  },
  inOutRefit2: {
    load: seriesLoader('/pages/v2/appearance_inToOut', { mode: 4 }),
    launchKind: () => 'exteriorCarouselPlain',
    carTitle: 'title',
  },
  accordion_tank: {
    // Shows a single brand, found in two steps: the letter group from the settings, then the
    // brand's id within it. A missing or empty group and a missing brand give different messages.
    async load() {
      const answer = requireData(await ask('getAppearanceBrand'))
      if (!answer.ok) return failed(answer)
      const brands = answer.data.letters[settings.stripBrand.letter]
      if (!brands?.length) return { tabs: [], message: '未授权车型' }
      const brand = brands.find(({ id }) => id === settings.stripBrand.id)
      if (!brand) return { tabs: [], message: '未授权坦克车型' }
      return { tabs: [{ title: brand.title, cards: brand.cars.map(withLock) }] }
    },
    launchKind: () => 'combinedCarousel',
    carTitle: 'title',
  },
  inOutRefit: {
    async load() {
      const answer = requireData(await ask('getCars'))
      if (!answer.ok) return failed(answer, '获取车型失败')
      // `cardOf` is wrapped because `map` also passes the index, which would arrive as its
      // `picture` argument.
      const cards = (answer.data.list ?? []).filter(({ mode }) => mode === 4).map((car) => cardOf(car))
      // The tab is returned even without cards. An undefined message is skipped by `useCardStrip`,
      // so the toast appears just for an empty list.
      return { tabs: [{ title: '车型', cards }], message: cards.length ? undefined : '暂未授权车型' }
    },
    launchKind({ account }) {
      const tables = Object.keys(COMBINED) as (keyof typeof COMBINED)[]
      const editionTable = tables.find((table) => inTable(table, account.factory?.id))
      // A firm in none of the tables, or an account without a factory that matches none, gets the
      // general kind.
      return editionTable ? COMBINED[editionTable] : 'combined'
    },
    lookup: true,
    keepsOpenedCard: true,
  },
  accordionVR: {
    async load() {
      const answer = requireData(await ask('getVrBrand'))
      if (!answer.ok) return failed(answer)
      const all = answer.data.push_hot_series ?? []
      if (!all.length) return { tabs: [], message: '未授权车型热门分类' }
      const curated = all.filter(({ id }) => id === settings.curatedSeriesId)
      // The curated series replaces the others when the server sends it; otherwise all hot series
      // become tabs.
      const tabs = (curated.length ? curated : all).map(({ list }) => ({
        title: '车型',
        cards: (list ?? []).map((car) => cardOf(car, car.recommend_cover2_path)),
      }))
      return { tabs }
    },
    launchKind: () => 'interiorCarousel',
    label: '进入定制',
    highlightsTab: false,
  },
  swcBrand: {
    load: showcaseLoader(
      (firmId) =>
        settings.showcases[
          isSingleVan(firmId) ? 'singleVan' : inTable('showcase', firmId) ? 'showcase' : 'others'
        ],
      (firmId) => !isSingleVan(firmId),
    ),
    launchKind: () => 'vanExterior',
    lookup: true,
    keepsOpenedCard: true,
  },
  swcBrandShow: {
    load: showcaseLoader((firmId) => settings.showcases[isSingleVan(firmId) ? 'singleVan' : 'show']),
    launchKind: () => 'vanExterior',
    showroom: 'all',
    lookup: true,
    keepsOpenedCard: true,
  },
  swcBrandBenz: {
    load: showcaseLoader(() => settings.showcases.brand),
    launchKind: () => 'vanExterior',
    showroom: 'van',
    lookup: true,
    keepsOpenedCard: true,
  },
  swcShuoling: {
    load: showcaseLoader(() => settings.showcases.vans),
    launchKind: () => 'vanShowcase',
    showroom: 'van',
    lookup: true,
    keepsOpenedCard: true,
  },
  deep: {
    async load() {
      const answer = requireData(await ask('getCarList'))
      if (!answer.ok) return failed(answer)
      // Renames `cover_url` to the `cover_path` that `showcaseCard` expects, then overrides the
      // heading to leave out the brand.
      const cards = (answer.data.data ?? []).map(({ cover_url, ...car }) => ({
        ...showcaseCard({ ...car, cover_path: cover_url }),
        heading: car.car_title,
      }))
      return { tabs: [{ title: '', cards }] }
    },
    launchKind: () => 'vanExterior',
    showroom: 'van',
    lookup: true,
    keepsOpenedCard: true,
  },
} as const satisfies Record<string, Strip>

export type StripName = keyof typeof strips

interface BusyCar {
  cover_url: string
  car_title: string
  brand_title: string
  product_id: number
}

/**
 * Declaration merging adds the response types of the requests made here; `getVrBrand` is declared
 * in `types.ts`.
 */
declare module '@/net/apiTypes' {
  interface ApiData {
    getAppearanceBrand: ExteriorCatalogue
    getCars: { list: CatalogueProduct[] | null }
    getCarList: { data: BusyCar[] | null }
  }
}
