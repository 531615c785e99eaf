import type { Ask } from '@/net/ask'
import type { PlanContext } from '@/features/editor2d/editorContext'
import type { Commit, Task } from '@/editor/taskRunner'
import type { MatEdition } from './editions'
import type { MatLook, MatPart } from './look'
import type { MatOption } from './types'

/** Dependencies that all parts of the floor editor share. */
export interface MatContext extends PlanContext {
  edition: MatEdition
  ask: Ask
  /** Loads the shop's own prices of a part's options. Returns the function that shows them. */
  prepareOptionList(look: MatLook, part: MatPart, options: MatOption[], task: Task): Promise<Commit>
  /** Returns the shop's price of an option, or undefined if it isn't loaded. */
  shopPriceOf(look: MatLook, part: MatPart, option: number): { price: string; id?: number } | undefined
}
