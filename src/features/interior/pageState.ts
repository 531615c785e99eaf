import { reactive } from 'vue'
import type { Taps as EditorTaps } from '@/editor/taps'

/** What the menu leads to: plans with their schemes, colour zones, single parts, saved looks. */
export type Menu = 'plans' | 'zones' | 'parts' | 'saved'

/** What is open on the page, whatever it shows. */
export function usePageState() {
  return reactive({
    /** "preview" shows what was dressed part by part in high definition. */
    menu: 'plans' as Menu | 'preview',
    /** The panel beside the menu. */
    isPanelOpen: true,
    /** The tools behind the toggle of their bar. */
    isTrayOpen: false,
    isFullScreen: false,
    isWatchingTutorials: false,
  })
}
export type Frame = ReturnType<typeof usePageState>

/** What can be tapped in quick succession: only the last tap counts. */
type Tappable =
  'scheme' | 'viewpoint' | 'zoneColor' | 'part' | 'group' | 'subPart' | 'material' | 'system' | 'color'
export type Taps = EditorTaps<Tappable>
