import type { Fields } from '@/net/apiTypes'
import type { CacheType } from '@/app/files'

/** Whose plans an editor offers, and what their pictures are filed under on the device. */
export interface DownloadLine {
  type: CacheType
  type_id: number
}

/** A plan as it is offered for download. */
export interface TypePlanEntry {
  id: number
  plan_id: number
  plan_title: string
  cover_path: string
}

/** Every picture of a plan, by its colour schemes. */
export interface PlanImageSet {
  /** The plan's own id, not that of its entry. */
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
