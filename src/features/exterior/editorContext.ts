import type { EditorUi } from '@/editor/ui'
import type { CarEngine } from '@/engine/model/types'
import type { Ask } from '@/net/ask'
import type { UserInfo } from '@/net/types'
import type { ExteriorEdition } from './editions'

/** What the surrounding page supplies: which car, which account, and where a finished look goes. */
export interface ExteriorHost {
  productId(): string
  account(): UserInfo | false
  launch(): {
    title: string
    isIos: boolean
    /** Files of the car that are on the tablet already. */
    local: { model: string; materials: string } | false
  }
  openAppPage(route: string, query: [string, string][]): void
  leave(): void
  /** Where a look is shared together with the car's inside: 0 a poster, 1 a list. */
  share?(type: 0 | 1): void
}

/** What every part of the editor works with. */
export interface ExteriorContext {
  engine: CarEngine
  host: ExteriorHost
  ask: Ask
  ui: EditorUi
  edition: ExteriorEdition
}
