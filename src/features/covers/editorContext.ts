import type { PlanContext } from '@/features/editor2d/editorContext'
import type { CoverProduct } from './products'
import type { CoverApi } from './coverApi'

/** What every part of the editor works with. */
export interface CoverContext extends PlanContext {
  product: CoverProduct
  server: CoverApi
}
