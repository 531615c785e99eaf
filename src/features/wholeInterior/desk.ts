import type { Ask } from '@/net/ask'
import type { PlanDesk } from '@/features/stills/desk'

/** What every part of the editor works with. */
export interface PackageDesk extends PlanDesk {
  ask: Ask
}
