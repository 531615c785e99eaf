import type { PlanDesk } from '@/features/covers/desk'
import type { Task } from '@/editor/taskLine'
import type { Ask } from '@/net/ask'
import type { MatEdition } from './editions'
import type { MatLook, MatPart } from './look'

/** What every part of the floor editor works with. */
export interface MatDesk extends PlanDesk {
  edition: MatEdition
  ask: Ask
  /** The shop's own prices of a part's options, before one of them is put on. */
  beforeOptions(look: MatLook, part: MatPart, task: Task): Promise<void>
  shopPriceOf(option: number): { price: string; id?: number } | undefined
}
