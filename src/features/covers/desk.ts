import type { PlanDesk } from '@/features/stills/desk'
import type { CoverProduct } from './products'
import type { CoverServer } from './server'

/** What every part of the editor works with. */
export interface CoverDesk extends PlanDesk {
  product: CoverProduct
  server: CoverServer
}
