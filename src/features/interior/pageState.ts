import { reactive } from 'vue'
import type { Taps as EditorTaps } from '@/editor/taps'

/** The menus: plans with their schemes, color zones, single parts, saved looks. */
export type Menu = 'plans' | 'zones' | 'parts' | 'saved'

/** Which menu and panels are open. */
export function usePageState() {
  return reactive({
    /** "preview" shows the look of the parts menu in high resolution. */
    menu: 'plans' as Menu | 'preview',
    /** The panel beside the menu. */
    isPanelOpen: true,
    /** Whether the tool bar is expanded. */
    isTrayOpen: false,
    isFullScreen: false,
    isWatchingTutorials: false,
  })
}
export type PageState = ReturnType<typeof usePageState>

/** Lists whose taps are debounced: of several quick taps only the last one counts. */
type Tappable =
  'scheme' | 'viewpoint' | 'zoneColor' | 'part' | 'group' | 'subPart' | 'material' | 'system' | 'color'
export type Taps = EditorTaps<Tappable>
