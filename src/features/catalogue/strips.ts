import type { LaunchKind } from '@/net/launches'
import { type ApiFailure, requireData } from '@/net/apiResult'
import { ask } from '@/app'
import { inTable, settings, type ShowcaseCar } from '@/settings'
import type { CatalogueEnv } from './env'
import type { CatalogueProduct, ExteriorCatalogue } from './types'

export interface StripCard {
  /** The closed card reads it. */
  title: string
  heading: string
  /** Below the CDN base. */
  picture: string
  isLocked?: boolean
  isDiy?: boolean
  product: Partial<CatalogueProduct> & { id: number }
}
export interface StripTab {
  title: string
  cards?: StripCard[]
  /** Leads to another page in place of cards. */
  route?: string
}
/** What the server has for a strip, which may be nothing, or why it doesn't tell. */
export type StripContent = { tabs: StripTab[]; word?: string } | { word: string } | { hasFailed: true }

export interface Strip {
  load(env: CatalogueEnv): Promise<StripContent>
  opens: (env: CatalogueEnv) => LaunchKind
  /** Interiors that open at once, without the car's outside. */
  showroom?: 'all' | 'van'
  /** A car's files are named by its own record. */
  lookup?: boolean
  /** Some editors are told the model-year, others the series. */
  carTitle?: 'title'
  label?: string
  /** A tap on the tab only marks it: the opened card stays. */
  keepsCard?: true
  marksTab?: false
}

const cardOf = (product: CatalogueProduct, picture = product.recommend_cover_path): StripCard => ({
  title: product.car_title,
  heading: `${product.brand_title} ${product.car_title}`,
  picture: picture ?? '',
  product,
})
const withLock = (product: CatalogueProduct): StripCard => ({
  ...cardOf(product),
  isLocked: product.lock === 1,
})

const failed = ({ reason, msg }: ApiFailure, otherwise = '获取失败，请联系客服'): StripContent =>
  reason === 'refused' ? { word: msg || otherwise } : { hasFailed: true }

/** One tab for each hot series, then the brands. */
const series =
  (brands: string, { mode, isDiy }: { mode?: number; isDiy?: true } = {}) =>
  async (): Promise<StripContent> => {
    const answer = requireData(await ask('getAppearanceBrand'))
    if (!answer.ok) return failed(answer)
    const all = answer.data.push_hot_series ?? []
    if (!all.length) return { tabs: [], word: '未授权车型' }
    const fits = (product: CatalogueProduct) => !mode || product.mode === mode
    const card = (product: CatalogueProduct) => ({
      ...withLock(product),
      isDiy: !!isDiy && !!product.is_diy,
    })
    const tabs: StripTab[] = all
      .filter(({ list }) => !mode || list.some(fits))
      .map(({ title, list }) => ({ title, cards: list.filter(fits).map(card) }))
    return { tabs: [...tabs, { title: '品牌', route: brands }] }
  }

const showcaseCard = ({ product_id, cover_path, ...car }: ShowcaseCar): StripCard => ({
  title: car.car_title,
  heading: `${car.brand_title} ${car.car_title}`,
  picture: cover_path,
  product: { id: product_id, ...car },
})

/** Cars that the settings name, for each kind of account. */
const showcase =
  (pick: (firm: number | undefined) => ShowcaseCar[] | undefined, library?: (firm?: number) => boolean) =>
  async ({ account }: CatalogueEnv): Promise<StripContent> => {
    const firm = account.factory?.id
    const tabs: StripTab[] = [{ title: '车型', cards: (pick(firm) ?? []).map(showcaseCard) }]
    if (library?.(firm)) tabs.push({ title: '方案库', route: '/pages/v2/vrInteriorSwc' })
    return { tabs }
  }
const isSingleVan = (firm?: number) => inTable('singleVan', firm)

const COMBINED = {
  editionLsui: 'combinedLsui',
  editionChyu: 'combinedChyu',
  editionSanh: 'combinedSanh',
} as const

/** Every page that offers cars as a strip of picture cards. */
export const strips = {
  accordion: {
    load: series('/pages/v2/appearance', { isDiy: true }),
    opens: () => 'exteriorCarousel',
    carTitle: 'title',
  },
  paint_car: { load: series('/pages/v2/paint_allcar'), opens: () => 'paintCarousel', carTitle: 'title' },
  inOutRefit2: {
    load: series('/pages/v2/appearance_inToOut', { mode: 4 }),
    opens: () => 'exteriorCarouselPlain',
    carTitle: 'title',
  },
  accordion_tank: {
    async load() {
      const answer = requireData(await ask('getAppearanceBrand'))
      if (!answer.ok) return failed(answer)
      const brands = answer.data.letters[settings.stripBrand.letter]
      if (!brands?.length) return { tabs: [], word: '未授权车型' }
      const brand = brands.find(({ id }) => id === settings.stripBrand.id)
      if (!brand) return { tabs: [], word: '未授权坦克车型' }
      return { tabs: [{ title: brand.title, cards: brand.cars.map(withLock) }] }
    },
    opens: () => 'combinedCarousel',
    carTitle: 'title',
  },
  inOutRefit: {
    async load() {
      const answer = requireData(await ask('getCars'))
      if (!answer.ok) return failed(answer, '获取车型失败')
      const cards = answer.data.list.filter(({ mode }) => mode === 4).map((car) => cardOf(car))
      return { tabs: [{ title: '车型', cards }], word: cards.length ? undefined : '暂未授权车型' }
    },
    opens({ account }) {
      const tables = Object.keys(COMBINED) as (keyof typeof COMBINED)[]
      const own = tables.find((table) => inTable(table, account.factory?.id))
      return own ? COMBINED[own] : 'combined'
    },
    lookup: true,
    keepsCard: true,
  },
  accordionVR: {
    async load() {
      const answer = requireData(await ask('getVrBrand'))
      if (!answer.ok) return failed(answer)
      const all = answer.data.push_hot_series ?? []
      if (!all.length) return { tabs: [], word: '未授权车型热门分类' }
      const curated = all.filter(({ id }) => id === settings.curatedSeriesId)
      const tabs = (curated.length ? curated : all).map(({ list }) => ({
        title: '车型',
        cards: list.map((car) => cardOf(car, car.recommend_cover2_path)),
      }))
      return { tabs }
    },
    opens: () => 'interiorCarousel',
    label: '进入定制',
    marksTab: false,
  },
  swcBrand: {
    load: showcase(
      (firm) =>
        settings.showcases[
          isSingleVan(firm) ? 'singleVan' : inTable('showcase', firm) ? 'showcase' : 'others'
        ],
      (firm) => !isSingleVan(firm),
    ),
    opens: () => 'vanExterior',
    lookup: true,
    keepsCard: true,
  },
  swcBrandShow: {
    load: showcase((firm) => settings.showcases[isSingleVan(firm) ? 'singleVan' : 'show']),
    opens: () => 'vanExterior',
    showroom: 'all',
    lookup: true,
    keepsCard: true,
  },
  swcBrandBenz: {
    load: showcase(() => settings.showcases.brand),
    opens: () => 'vanExterior',
    showroom: 'van',
    lookup: true,
    keepsCard: true,
  },
  swcShuoling: {
    load: showcase(() => settings.showcases.vans),
    opens: () => 'vanShowcase',
    showroom: 'van',
    lookup: true,
    keepsCard: true,
  },
  deep: {
    async load() {
      const answer = requireData(await ask('getCarList'))
      if (!answer.ok) return failed(answer)
      const cards = (answer.data.data ?? []).map(({ cover_url, ...car }) => ({
        ...showcaseCard({ ...car, cover_path: cover_url }),
        heading: car.car_title,
      }))
      return { tabs: [{ title: '', cards }] }
    },
    opens: () => 'vanExterior',
    showroom: 'van',
    lookup: true,
    keepsCard: true,
  },
} as const satisfies Record<string, Strip>

export type StripName = keyof typeof strips

interface BusyCar {
  cover_url: string
  car_title: string
  brand_title: string
  product_id: number
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getAppearanceBrand: ExteriorCatalogue
    getCars: { list: CatalogueProduct[] }
    getCarList: { data: BusyCar[] }
  }
}
