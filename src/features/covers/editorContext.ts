import type { PlanContext } from '@/features/editor2d/editorContext'
import type { CoverProduct } from './products'
import type { CoverApi } from './coverApi'

/** Dependencies that all parts of the editor share. */
export interface CoverContext extends PlanContext {
  product: CoverProduct
  api: CoverApi
}
