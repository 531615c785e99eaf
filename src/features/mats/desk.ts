import type { Ask } from '@/net/ask'
import type { PlanDesk } from '@/features/stills/desk'
import type { PutOn, Task } from '@/editor/taskLine'
import type { MatEdition } from './editions'
import type { MatLook, MatPart } from './look'
import type { MatOption } from './types'

/** What every part of the floor editor works with. */
export interface MatDesk extends PlanDesk {
  edition: MatEdition
  ask: Ask
  /** Asks for the shop's own prices of a part's options; what comes back shows them with the list. */
  beforeOptions(look: MatLook, part: MatPart, options: MatOption[], task: Task): Promise<PutOn>
  /** Known once it has come. */
  shopPriceOf(look: MatLook, part: MatPart, option: number): { price: string; id?: number } | undefined
}
