import type { EditorUi } from '@/editor/ui'
import type { LoadResult } from '@/engine/core/loadTasks'
import type { InteriorEngine } from '@/engine/panorama/interiorEngine'
import type { Layer } from '@/engine/panorama/types'
import type { SendLook } from '@/features/interior/editorContext'
import type { Ask } from '@/net/ask'
import type { UserInfo } from '@/net/types'

/** Dependencies that all parts of this editor share. */
export interface MicroContext {
  productId: string
  title: string
  ask: Ask
  ui: EditorUi
  account(): UserInfo | false
  /** Returns false if loading failed; an error message has been shown then. */
  loadAccount(): Promise<boolean>
  sendLook: SendLook
  openAppPage(route: string, query: [string, string][]): void
  engine: Pick<
    InteriorEngine,
    'start' | 'swap' | 'release' | 'showLayers' | 'swapLayers' | 'pose' | 'snapshot' | 'packLook' | 'compare'
  >
  /** Layers that are drawn over the layer of a part's product. They stay as they are if `signal` is aborted. */
  accessories: {
    add(part: string, layers: Layer[], signal: AbortSignal): Promise<LoadResult>
    swap(part: string, layer: Layer, signal: AbortSignal): Promise<LoadResult>
    remove(part: string): void
  }
}
