import type { Ask } from '@/net/ask'
import type { PlanContext } from '@/features/editor2d/editorContext'
import type { Commit, Task } from '@/editor/taskRunner'
import type { MatEdition } from './editions'
import type { MatLook, MatPart } from './look'
import type { MatOption } from './types'

/** What every part of the floor editor works with. */
export interface MatContext extends PlanContext {
  edition: MatEdition
  ask: Ask
  /** Asks for the shop's own prices of a part's options; what comes back shows them with the list. */
  prepareOptionList(look: MatLook, part: MatPart, options: MatOption[], task: Task): Promise<Commit>
  /** Known once it has come. */
  shopPriceOf(look: MatLook, part: MatPart, option: number): { price: string; id?: number } | undefined
}
