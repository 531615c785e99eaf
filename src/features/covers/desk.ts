import type { Taps } from '@/editor/taps'
import type { EditorUi } from '@/editor/ui'
import type { CoverProduct } from './products'
import type { CoverServer } from './server'

/** What every part of the editor works with. */
export interface CoverDesk {
  product: CoverProduct
  /** The second one opens the first category even when it is empty. */
  generation: 1 | 2
  server: CoverServer
  ui: EditorUi
  taps: Taps<'stock' | 'scheme' | 'colour'>
  /** The path of a picture's saved copy; false when it can't be had, which staff have been told. */
  saved(path: string): Promise<string | false>
  /** The picture has changed: what was made of the look before is no longer its own. */
  onLook(): void
}

/** Car and plans are chosen alike for whatever else is dressed. */
export type PlanDesk = Omit<CoverDesk, 'product' | 'server'> & {
  product: Pick<CoverProduct, 'hasRows' | 'shapeTap' | 'hidesEmptyCategories' | 'missingMs'> & {
    /** A scheme without pictures leaves the car as it is. */
    showsBare?: boolean
    texts: Pick<CoverProduct['texts'], 'noShapes' | 'noCategories' | 'noPlans' | 'noSchemes' | 'noLook'>
  }
  server: Omit<CoverServer, 'colours'>
}

/** Saved copies of all pictures, ready to be drawn; undefined when one of them can't be had. */
export const areSaved = (paths: (string | false)[]): paths is string[] => !paths.includes(false)
