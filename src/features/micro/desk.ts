import type { EditorUi } from '@/editor/ui'
import type { LoadEnd } from '@/engine/core/tasks'
import type { InteriorEngine } from '@/engine/panorama/interiorEngine'
import type { Layer } from '@/engine/panorama/types'
import type { SendLook } from '@/features/interior/desk'
import type { Ask } from '@/net/ask'
import type { UserInfo } from '@/net/types'

/** What the editor of single products works with. */
export interface MicroDesk {
  productId: string
  title: string
  ask: Ask
  ui: EditorUi
  account(): UserInfo | false
  /** False, with a word to staff, when it didn't come. */
  loadAccount(): Promise<boolean>
  sendLook: SendLook
  handOver(route: string, pairs: [string, string][]): void
  engine: Pick<
    InteriorEngine,
    'start' | 'swap' | 'release' | 'showLayers' | 'swapLayers' | 'pose' | 'snapshot' | 'packLook' | 'compare'
  >
  /** Layers over a part's own faces. */
  accessories: {
    add(part: string, layers: Layer[]): Promise<LoadEnd>
    swap(part: string, layer: Layer): Promise<LoadEnd>
    remove(part: string): void
  }
}
