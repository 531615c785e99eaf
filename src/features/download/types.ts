import type { Fields } from '@/net/apiTypes'
import type { CacheType } from '@/app/files'

/** A product line whose plans can be downloaded, and the cache in which their pictures are saved. */
export interface DownloadLine {
  type: CacheType
  type_id: number
}

/** A plan that can be downloaded. */
export interface TypePlanEntry {
  id: number
  plan_id: number
  plan_title: string
  cover_path: string
}

/** All pictures of a plan, grouped by color scheme. */
export interface PlanImageSet {
  /** The `plan_id` of an entry, not its `id`. */
  id: number
  productColor: {
    productColorImage: Partial<Record<'image_path' | 'image_seat_path' | 'image_surface_path', string>>[]
  }[]
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getTypePlans: TypePlanEntry[]
    downloadPlans: PlanImageSet[]
  }
  interface ApiParams {
    getTypePlans: Fields<'category' | 'type_id'>
    /** Ids, joined by ",". */
    downloadPlans: Fields<'plan_ids'>
  }
}

export const imagesOf = ({ productColor }: PlanImageSet): string[] =>
  (productColor ?? [])
    .flatMap(({ productColorImage }) => productColorImage ?? [])
    .flatMap((image) => [image.image_path, image.image_seat_path, image.image_surface_path])
    .filter((path): path is string => !!path)
