/*
 * Maps each kind of launch to a web page, an ordered list of query keys and the values that never
 * vary, and turns a kind plus the caller's values into a relative address. The types derive from
 * the same table: a caller owes the kind's keys minus its fixed ones, so editing an entry changes
 * what the compiler demands of callers. A car record can be flattened into matching values, with
 * defaults for absent fields; the kind's key list then picks and orders what reaches the query.
 */
import { joinTitles } from '@/base/joinTitles'
import { buildLaunchAddress } from './launchAddress'

/**
 * The literal types from "as const" matter here: LaunchValues computes the required keys from
 * them. As a plain string array, a forgotten or misspelled key would no longer be a type error.
 */
const carKeys = [
  'product_id',
  'brand_named',
  'brand_title',
  'product_named',
  'car_named',
  'car_title',
  'year_named',
] as const
const deviceKeys = ['isIos', 'safe_left', 'safe_bottom'] as const
const modelKeys = ['model_path', 'json_path'] as const
const exteriorKeys = ['product_id', 'product_named', 'brand_car_title', ...deviceKeys] as const
/**
 * Kinds that share this list differ in what they fix. With "interior" the caller still passes
 * image_type, is8k and is_factory; with "showroom" all four settings are fixed, leaving the car
 * and device keys.
 */
const interiorKeys = [...carKeys, 'image_type', ...deviceKeys, 'is_mpvPlan', 'is8k', 'is_factory'] as const
const combinedKeys = [
  'product_id',
  'brand_car_title',
  'brand_named',
  'brand_title',
  'car_named',
  'car_title',
  'year_named',
  ...modelKeys,
  ...deviceKeys,
  'bar_img',
  'bar_type',
] as const
const showroomValues = { image_type: 2, is_mpvPlan: 0, is8k: 0, is_factory: 0 }
/**
 * Goes with the kinds whose query has no bar_img. Those with bar_type 2 list bar_img without
 * fixing it, so their callers must supply it.
 */
const plainBarValues = { bar_type: 1 }
const pictureBarValues = { bar_type: 2 }

interface Launch {
  /** The web page under /static/. */
  page: string
  /** The keys of its query, in this order. */
  keys: readonly string[]
  /** Values that are the same for every launch of this kind. */
  fixed?: Record<string, string | number>
}

/** All kinds of launches: which editor opens, and with which query. */
export const LAUNCH = {
  interior: { page: 'VelnorVR_h5_v2', keys: interiorKeys, fixed: { is_mpvPlan: 0 } },
  vanPlan: {
    page: 'VelnorVR_h5_v2',
    keys: [...carKeys, ...deviceKeys, 'is_mpvPlan', 'mpvPlan_id', 'is8k', 'is_factory'],
    fixed: { is_mpvPlan: 1 },
  },
  interiorCarousel: {
    page: 'VelnorVR_h5_v2',
    keys: interiorKeys,
    fixed: { image_type: 2, is_mpvPlan: 0, is_factory: 0 },
  },
  interiorOlder: {
    page: 'VelnorVR_h5_v2',
    keys: [...carKeys, 'image_type', ...deviceKeys, 'is8k', 'is_factory'],
  },
  showroom: { page: 'VelnorVR_h5_v2_5', keys: interiorKeys, fixed: showroomValues },
  showroomDemo: {
    page: 'VelnorVR_h5_v2_5',
    keys: interiorKeys,
    fixed: { ...showroomValues, isIos: 0, is_factory: 'false' },
  },
  showroomOfVan: {
    page: 'VelnorVR_h5_v2_5',
    keys: [...carKeys, ...deviceKeys, 'is_mpvPlan', 'is8k', 'is_factory', 'image_type'],
    fixed: showroomValues,
  },
  lchn: { page: 'lchn', keys: [...carKeys, ...deviceKeys, 'is8k', 'is_factory'] },
  aviationSeat: {
    page: 'seatVR_h5',
    keys: [
      'product_id',
      'product_named',
      'brand_named',
      'car_named',
      'year_named',
      'seat_id',
      'brand_car_title',
      ...deviceKeys,
    ],
  },
  exterior: {
    page: 'appearance',
    keys: [...exteriorKeys, 'bar_type', ...modelKeys, 'is_local'],
    fixed: { ...plainBarValues, is_local: 1 },
  },
  exteriorPlain: {
    page: 'appearance',
    keys: [...exteriorKeys, 'bar_type', ...modelKeys],
    fixed: plainBarValues,
  },
  exteriorCarousel: {
    page: 'appearance',
    keys: [...exteriorKeys, 'bar_img', 'bar_type', ...modelKeys, 'is_local'],
    fixed: { ...pictureBarValues, is_local: 1 },
  },
  exteriorCarouselPlain: {
    page: 'appearance',
    keys: [...exteriorKeys, 'bar_img', 'bar_type', ...modelKeys],
    fixed: pictureBarValues,
  },
  paint: {
    page: 'appearance_paint',
    keys: [...exteriorKeys, 'bar_type', ...modelKeys, 'is_local'],
    fixed: { ...plainBarValues, is_local: 1 },
  },
  paintCarousel: {
    page: 'appearance_paint',
    keys: [...exteriorKeys, 'bar_img', 'bar_type', ...modelKeys, 'is_local'],
    fixed: { ...pictureBarValues, is_local: 1 },
  },
  combined: { page: 'appearance_InToOut', keys: combinedKeys, fixed: pictureBarValues },
  combinedCarousel: {
    page: 'appearance_InToOut',
    keys: [
      'product_id',
      'product_named',
      'brand_named',
      'brand_title',
      'car_named',
      'car_title',
      'year_named',
      'brand_car_title',
      ...deviceKeys,
      'bar_img',
      'bar_type',
      ...modelKeys,
    ],
    fixed: pictureBarValues,
  },
  combinedLsui: { page: 'appearance_lsui', keys: combinedKeys, fixed: pictureBarValues },
  combinedSanh: { page: 'appearance_sanh', keys: combinedKeys, fixed: pictureBarValues },
  combinedChyu: { page: 'appearance_chyu', keys: combinedKeys, fixed: pictureBarValues },
  combinedShlg: { page: 'appearance_shlg', keys: combinedKeys, fixed: pictureBarValues },
  vanShowcase: {
    page: 'appearance_swc',
    keys: combinedKeys,
    fixed: pictureBarValues,
  },
  vanExterior: {
    page: 'appearance_swc',
    keys: ['product_id', 'brand_car_title', ...modelKeys, ...deviceKeys, 'bar_img', 'bar_type'],
    fixed: pictureBarValues,
  },
} as const satisfies Record<string, Launch>

export type LaunchKind = keyof typeof LAUNCH

/** True if this build contains the editor that a launch opens. */
export const isEditorIncluded = (kind: LaunchKind) =>
  (import.meta.env.VITE_WEB_PAGES as string).split(' ').includes(LAUNCH[kind].page)

/**
 * Gives never for a kind without fixed values, such as "lchn", so Exclude removes nothing and the
 * caller passes every key. For "exteriorPlain" it gives bar_type, which leaves the three car keys,
 * the three device keys and the two model paths.
 */
type FixedKey<K extends LaunchKind> = (typeof LAUNCH)[K] extends { fixed: infer F } ? keyof F : never
/** The values that the caller has to pass: all keys without a fixed value. */
export type LaunchValues<K extends LaunchKind> = Record<
  Exclude<(typeof LAUNCH)[K]['keys'][number], FixedKey<K>>,
  string | number
>

/** A car in the server's lists. Each list contains only some of these fields. */
interface CarRecord {
  id: number
  named?: string
  brand_named?: string
  brand_title?: string
  car_named?: string
  car_title?: string
  year_named?: string
  /**
   * When absent it is sent as empty text, whereas a missing is8k becomes 0.
   */
  image_type?: number
  is8k?: number
}

/** The launch values that describe a car. */
export const carLaunchValues = (car: CarRecord) => ({
  product_id: car.id,
  product_named: car.named ?? '',
  brand_named: car.brand_named ?? '',
  brand_title: car.brand_title ?? '',
  car_named: car.car_named ?? '',
  car_title: car.car_title ?? '',
  year_named: car.year_named ?? '',
  brand_car_title: joinTitles(car.brand_title, car.car_title),
  image_type: car.image_type ?? '',
  is8k: car.is8k ?? 0,
})

/** Builds the address that opens an editor. */
export function launchAddress<K extends LaunchKind>(kind: K, values: LaunchValues<K>): string {
  // Widening to Launch lets fixed be read for every kind; it is undefined where the entry has
  // none, and spreading that adds nothing.
  const { page, keys, fixed }: Launch = LAUNCH[kind]
  // Fixed values come last so that they win. A car's own image_type of 1, passed along to
  // "showroom", is still sent as 2.
  const allValues: Record<string, string | number> = { ...values, ...fixed }
  // Walks the kind's keys, not the values, so surplus values are dropped and the order stays that
  // of the table. A key without a value is still written, as "key=", while 0 is kept.
  return buildLaunchAddress(
    page,
    keys.map((key) => [key, allValues[key] ?? '']),
  )
}
