import { buildLaunchAddress } from './launchAddress'

const car = [
  'product_id',
  'brand_named',
  'brand_title',
  'product_named',
  'car_named',
  'car_title',
  'year_named',
] as const
const device = ['isIos', 'safe_left', 'safe_bottom'] as const
const model = ['model_path', 'json_path'] as const
const outside = ['product_id', 'product_named', 'brand_car_title', ...device] as const
const interior = [...car, 'image_type', ...device, 'is_mpvPlan', 'is8k', 'is_factory'] as const
const combined = [
  'product_id',
  'brand_car_title',
  'brand_named',
  'brand_title',
  'car_named',
  'car_title',
  'year_named',
  ...model,
  ...device,
  'bar_img',
  'bar_type',
] as const
const showcase = { image_type: 2, is_mpvPlan: 0, is8k: 0, is_factory: 0 }
const plainBar = { bar_type: 1 }
const pictureBar = { bar_type: 2 }

interface Launch {
  /** The web page under /static/. */
  page: string
  /** Its launch keys, in the order in which they are written. */
  keys: readonly string[]
  /** Values that are the same for every launch of this kind. */
  fixed?: Record<string, string | number>
}

/** Every way in which an app page opens an editor, by what was tapped. */
export const LAUNCH = {
  interior: { page: 'VelnorVR_h5_v2', keys: interior, fixed: { is_mpvPlan: 0 } },
  vanPlan: {
    page: 'VelnorVR_h5_v2',
    keys: [...car, ...device, 'is_mpvPlan', 'mpvPlan_id', 'is8k', 'is_factory'],
    fixed: { is_mpvPlan: 1 },
  },
  interiorCarousel: {
    page: 'VelnorVR_h5_v2',
    keys: interior,
    fixed: { image_type: 2, is_mpvPlan: 0, is_factory: 0 },
  },
  interiorOlder: { page: 'VelnorVR_h5_v2', keys: [...car, 'image_type', ...device, 'is8k', 'is_factory'] },
  showroom: { page: 'VelnorVR_h5_v2_5', keys: interior, fixed: showcase },
  showroomDemo: {
    page: 'VelnorVR_h5_v2_5',
    keys: interior,
    fixed: { ...showcase, isIos: 0, is_factory: 'false' },
  },
  showroomOfVan: {
    page: 'VelnorVR_h5_v2_5',
    keys: [...car, ...device, 'is_mpvPlan', 'is8k', 'is_factory', 'image_type'],
    fixed: showcase,
  },
  lchn: { page: 'lchn', keys: [...car, ...device, 'is8k', 'is_factory'] },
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
      ...device,
    ],
  },
  exterior: {
    page: 'appearance',
    keys: [...outside, 'bar_type', ...model, 'is_local'],
    fixed: { ...plainBar, is_local: 1 },
  },
  exteriorPlain: { page: 'appearance', keys: [...outside, 'bar_type', ...model], fixed: plainBar },
  exteriorCarousel: {
    page: 'appearance',
    keys: [...outside, 'bar_img', 'bar_type', ...model, 'is_local'],
    fixed: { ...pictureBar, is_local: 1 },
  },
  exteriorCarouselPlain: {
    page: 'appearance',
    keys: [...outside, 'bar_img', 'bar_type', ...model],
    fixed: pictureBar,
  },
  paint: {
    page: 'appearance_paint',
    keys: [...outside, 'bar_type', ...model, 'is_local'],
    fixed: { ...plainBar, is_local: 1 },
  },
  paintCarousel: {
    page: 'appearance_paint',
    keys: [...outside, 'bar_img', 'bar_type', ...model, 'is_local'],
    fixed: { ...pictureBar, is_local: 1 },
  },
  combined: { page: 'appearance_InToOut', keys: combined, fixed: pictureBar },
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
      ...device,
      'bar_img',
      'bar_type',
      ...model,
    ],
    fixed: pictureBar,
  },
  combinedLsui: { page: 'appearance_lsui', keys: combined, fixed: pictureBar },
  combinedSanh: { page: 'appearance_sanh', keys: combined, fixed: pictureBar },
  combinedChyu: { page: 'appearance_chyu', keys: combined, fixed: pictureBar },
  combinedShlg: { page: 'appearance_shlg', keys: combined, fixed: pictureBar },
  vanShowcase: {
    page: 'appearance_swc',
    keys: combined,
    fixed: pictureBar,
  },
  vanExterior: {
    page: 'appearance_swc',
    keys: ['product_id', 'brand_car_title', ...model, ...device, 'bar_img', 'bar_type'],
    fixed: pictureBar,
  },
} as const satisfies Record<string, Launch>

export type LaunchKind = keyof typeof LAUNCH

/** Whether the editor that a launch opens is part of this app. */
export const isBuilt = (kind: LaunchKind) =>
  (import.meta.env.VITE_WEB_PAGES as string).split(' ').includes(LAUNCH[kind].page)

type FixedKey<K extends LaunchKind> = (typeof LAUNCH)[K] extends { fixed: infer F } ? keyof F : never
/** What a launcher must supply: every key that the kind doesn't fix. */
export type LaunchValues<K extends LaunchKind> = Record<
  Exclude<(typeof LAUNCH)[K]['keys'][number], FixedKey<K>>,
  string | number
>

/** A car as the server's lists have it; none tells everything. */
interface LaunchedCar {
  id: number
  named?: string
  brand_named?: string
  brand_title?: string
  car_named?: string
  car_title?: string
  year_named?: string
  image_type?: number
  is8k?: number
}

/** What launches tell of a car. */
export const carValues = (car: LaunchedCar) => ({
  product_id: car.id,
  product_named: car.named ?? '',
  brand_named: car.brand_named ?? '',
  brand_title: car.brand_title ?? '',
  car_named: car.car_named ?? '',
  car_title: car.car_title ?? '',
  year_named: car.year_named ?? '',
  brand_car_title: [car.brand_title, car.car_title].join(' '),
  image_type: car.image_type ?? '',
  is8k: car.is8k ?? 0,
})

export function launchAddress<K extends LaunchKind>(kind: K, values: LaunchValues<K>): string {
  const { page, keys, fixed }: Launch = LAUNCH[kind]
  const all: Record<string, string | number> = { ...values, ...fixed }
  return buildLaunchAddress(
    page,
    keys.map((key) => [key, all[key] ?? '']),
  )
}
