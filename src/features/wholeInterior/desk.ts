import type { PlanDesk } from '@/features/covers/desk'
import type { Plans } from '@/features/covers/usePlans'
import type { Car } from '@/features/covers/useCar'
import type { TaskLine } from '@/editor/taskLine'
import type { Taps } from '@/editor/taps'
import type { Ask } from '@/net/ask'

/** What every part of the editor works with. */
export interface PackageDesk extends PlanDesk {
  taps: Taps<'stock' | 'scheme' | 'colour' | 'material'>
  ask: Ask
}

/** The steps that lead to a plan on screen, which zones and parts start from. */
export interface Dressed {
  car: Car
  plans: Plans
  line: TaskLine
}
