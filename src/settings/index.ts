/**
 * Everything that differs between installations. The values come from `/settings.js`, a plain file beside
 * the built app that is edited without a rebuild and is never part of an update package.
 */
export interface Settings {
  /** "dev" and "test" are tablet builds, as is any word without `is_phone`. */
  env: string
  is_phone?: boolean
  /** CDN base, ending with "/". */
  host: string
  /** API base, without "/" at its end. */
  url: string
  /** Signature constant, three decimal digits. */
  key: string
  /** Base64 DER of the RSA key that signs requests. */
  publicKey: string
  /** Base64 DER (SPKI) of the key that update packages are signed with. */
  packageKey: string
  /** Base of the pages that customers open from scan codes. */
  shareHost: string
  /** Base of the web app on which customers see cases. */
  demoHost: string
  map: { page: string; key: string; referer: string }
  /** WeChat Work customer service. */
  service: { url: string; corpid: string }
  /** The person whom a shop calls. */
  contact: { name: string; phone: string; email: string }
  /** The phone number of the agent who invited every shop that names none. */
  defaultInviter: string
  /** The page on which a shop picks its place; it is told where the device stands. */
  placePicker: string
  /** Whom the shops of firms with an edition of their own call, by edition. Phone texts are shown as they are. */
  editionContacts: Record<string, EditionContacts>
  /** Named in the agreement documents. */
  maker: { company: string; phone: string; email: string }
  /** The hot series that the interior catalogue shows as pages of nine. */
  curatedSeriesId: number
  /** The demonstration account's phone number; it sees the showcase cars only. */
  demoPhone: string
  /** Firms that sign in may set the prices of their shops. */
  factorySignIn: boolean
  /** A device that is never forced to update. */
  updateExemptDevice: string
  /** Interiors that showcases open without their outside, with what such a launch tells. */
  showroomCars: ShowroomCar[]
  /** The one of them that van showcases open so, too. */
  showroomVan: number
  /** The interior that business-van pages open for a car that they show from outside, by that car's id. */
  vanInteriors: Record<number, ShowroomCar>
  /** The interior that the demonstration home opens. */
  demoCar?: ShowroomCar
  /** Cars that only showcase accounts see in the exterior catalogues; one of them opens a tour. */
  showcaseProducts: number[]
  showcaseTour: number
  /** The brand that a strip of cards is devoted to, and the letter under which the catalogue holds it. */
  stripBrand: { id: number; letter: string }
  /** Short lists of cars that shops present, by name. */
  showcases: Partial<Record<ShowcaseName, ShowcaseCar[]>>
  /** Flat mats are made for one product, and for those of single firms (by `factory.id`). */
  flatMats: { product: number; firms: Record<number, number[]> }
  /**
   * Pictures that zones of a car's interior keep whatever their colour, for pages that have some. Of several for one zone
   * the one of the plan's tab counts, else the last.
   */
  zoneCovers: { hue_type_id: number; plan_type: number; image_path: string }[]
  tables: Partial<Record<AccountTable, number[]>>
  [more: string]: unknown
}

/** Tables of account ids (`factory.id`). Each one switches a feature or selects an edition; see `inTable`. */
export type AccountTable =
  | 'editionLchn'
  | 'editionShlg'
  | 'editionGeneric'
  | 'editionLsui'
  | 'editionChyu'
  | 'editionSanh'
  | 'exteriorShlg'
  | 'exteriorTest'
  | 'exteriorQuvrin'
  | 'exteriorNoPicker'
  | 'showcase'
  | 'singleVan'
  | 'colorTitlesHidden'
  | 'matBinding'
  | 'matPanorama'
  | 'houseFloorHidden'
  | 'brandMaterials'
  | 'lightModMaterials'
  | 'generalMaterials'

export interface ShowroomCar {
  product_id: number
  brand_named: string
  brand_title: string
  product_named: string
  car_named: string
  car_title: string
  year_named: string
}

/** Cards of the van showcases: for single-van accounts, showcase accounts and all others; then of single pages. */
export type ShowcaseName = 'singleVan' | 'showcase' | 'others' | 'show' | 'brand' | 'vans'

export interface ShowcaseCar {
  /** Path of the picture below the CDN base. */
  cover_path: string
  brand_title: string
  car_title: string
  product_id: number
}

export interface EditionContacts {
  manager: { name: string; phone: string }
  support: { name: string; phone: string }
}

declare global {
  interface Window {
    settings?: Settings
  }
}

/** For a settings file that is older than one of its fields, and for tests without one. */
const fallback: Settings = {
  env: 'test',
  is_phone: false,
  host: 'http://127.0.0.1:8081/',
  url: 'http://127.0.0.1:8081',
  key: '100',
  publicKey: '',
  packageKey: '',
  shareHost: 'http://127.0.0.1:8081',
  demoHost: 'http://127.0.0.1:8081',
  map: { page: '', key: '', referer: '' },
  service: { url: '', corpid: '' },
  contact: { name: '', phone: '', email: '' },
  defaultInviter: '',
  placePicker: '',
  editionContacts: {},
  maker: { company: '', phone: '', email: '' },
  curatedSeriesId: 0,
  demoPhone: '',
  factorySignIn: false,
  updateExemptDevice: '',
  showroomCars: [],
  showroomVan: 0,
  vanInteriors: {},
  showcaseProducts: [],
  showcaseTour: 0,
  stripBrand: { id: 0, letter: '' },
  showcases: {},
  flatMats: { product: 20, firms: {} },
  zoneCovers: [],
  tables: {},
}

export const settings: Settings = {
  ...fallback,
  ...(typeof window === 'undefined' ? undefined : window.settings),
}

export function inTable(table: AccountTable, accountId: number | string | undefined | null): boolean {
  return accountId != null && (settings.tables[table] ?? []).includes(Number(accountId))
}
