/**
 * All values that differ between installations. They come from `/settings.js`, a file beside the built app. It can be
 * edited without a rebuild, and update packages never contain it.
 */
export interface Settings {
  /** "dev", "test" or another name. It is a tablet build unless `is_phone` is set. */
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
  /** Base64 DER (SPKI) of the public key that checks the signature of update packages. */
  packageKey: string
  /** Base of the pages that customers open from scan codes. */
  shareHost: string
  /** Base of the web app that shows cases to customers. */
  demoHost: string
  map: { page: string; key: string; referer: string }
  /** WeChat Work customer service. */
  service: { url: string; corpid: string }
  /** Contact person for shops. */
  contact: { name: string; phone: string; email: string }
  /** Phone number of the inviting agent for shops that register without one. */
  defaultInviter: string
  /** Address of the page on which a shop picks its location on a map. It receives the position of the device. */
  placePicker: string
  /** Contact persons for shops of firms that have their own edition, by edition. Phone numbers are shown as written. */
  editionContacts: Record<string, EditionContacts>
  /** The company that the agreement documents name. */
  maker: { company: string; phone: string; email: string }
  /** The hot series that the interior catalogue shows as pages of nine. */
  curatedSeriesId: number
  /** The demonstration account's phone number; it sees the showcase cars only. */
  demoPhone: string
  /** Firms can sign in and set the prices of their shops. */
  factorySignIn: boolean
  /** The device that is never forced to update. It has no effect in browsers, which have no device id. */
  updateExemptDevice: string
  /** Cars of which showcases open only the interior, with the launch values. */
  showroomCars: ShowroomCar[]
  /** The product id of the one that van showcases also open in this way. */
  showroomVan: number
  /** The interior of each car that business-van pages show from outside, by the id of that car. */
  vanInteriors: Record<number, ShowroomCar>
  /** The interior that the demonstration home opens. */
  demoCar?: ShowroomCar
  /** Cars that only showcase firms see in the exterior catalogues. `showcaseTour` is the one that opens a tour. */
  showcaseProducts: number[]
  showcaseTour: number
  /** The brand that has its own row of cards, and its letter in the catalogue. */
  stripBrand: { id: number; letter: string }
  /** Short lists of cars for presentations, by name. */
  showcases: Partial<Record<ShowcaseName, ShowcaseCar[]>>
  /** Products with flat mats: the default one, and those that replace it for single firms, by `factory.id`. */
  flatMats: { product: number; firms: Record<number, number[]> }
  /**
   * Pictures of interior zones that stay the same in every color. If a zone has several, the one with the `plan_type`
   * of the open tab is used, or else the last one.
   */
  zoneCovers: { hue_type_id: number; plan_type: number; image_path: string }[]
  /** Replaces some of the default ids in the rules for the materials that firms offer. */
  materialRules: Partial<MaterialRules>
  tables: Partial<Record<FirmTable, number[]>>
}

/** Tables of firm ids (`factory.id`). Each table switches a feature on or off, or selects an edition, see `inTable`. */
export type FirmTable =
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

/** Material ids for the rules in `offeredMaterials`. Tables in the settings assign firms to the rules. */
export interface MaterialRules {
  /** The maker's own floor-mat material. */
  houseFloor: number
  /**
   * Offered if a rule excludes all materials, except on floor mats. The first one is shown with the edition's
   * `houseTitle`.
   */
  houseFallback: number[]
  brand: number[]
  lightMod: number[]
  /** With the filter "general", some firms offer only these. */
  general: number[]
  /** A tab of plans that counts as light modification beside the one titled "微改". */
  lightModTop: number
}

export interface ShowroomCar {
  product_id: number
  brand_named: string
  brand_title: string
  product_named: string
  car_named: string
  car_title: string
  year_named: string
}

/**
 * Card lists. The first three are for van showcases: single-van firms, showcase firms and all others. Each other
 * one is for one page.
 */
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

/** Default values for fields that an older settings file doesn't have, and for tests without a settings file. */
const defaults: Settings = {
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
  materialRules: {},
  tables: {},
}

export const settings: Settings = {
  ...defaults,
  ...(typeof window === 'undefined' ? undefined : window.settings),
}

/** True if the table contains the firm. Takes the `factory.id` of an account, not the account's own id. */
export function inTable(table: FirmTable, firmId: number | string | undefined | null): boolean {
  return firmId != null && (settings.tables[table] ?? []).includes(Number(firmId))
}
