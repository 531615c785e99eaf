import type { EditorUi } from '@/editor/ui'
import type { CarEngine } from '@/engine/model/types'
import type { Ask } from '@/net/ask'
import type { UserInfo } from '@/net/types'
import type { ExteriorEdition } from './editions'

/** Functions of the surrounding page: which car, which account, and what happens with a finished look. */
export interface ExteriorHost {
  productId(): string
  account(): UserInfo | false
  launch(): {
    title: string
    isIos: boolean
    /** Addresses of the car's files if they are saved on the tablet. */
    local: { model: string; materials: string } | false
  }
  openAppPage(route: string, query: [string, string][]): void
  leave(): void
  /** Shares the look together with the interior: 0 as a poster, 1 as a list. Only in the combined editor. */
  share?(type: 0 | 1): void
  /** Returns true if the interior shows a look, which is lost when the page closes. Only in the combined editor. */
  hasInteriorLook?(): boolean
}

/** Dependencies that all parts of the editor share. */
export interface ExteriorContext {
  engine: CarEngine
  host: ExteriorHost
  ask: Ask
  ui: EditorUi
  edition: ExteriorEdition
}
