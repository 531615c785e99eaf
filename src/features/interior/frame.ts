import { reactive } from 'vue'
import type { Taps as EditorTaps } from '@/editor/taps'

export const PlanMenu = 0
export const HueMenu = 1
export const DiyMenu = 2
export const MyPlanMenu = 3
export const SynthMenu = 4
/** What the menu on the left leads to. */
export type MainMenu = typeof PlanMenu | typeof HueMenu | typeof DiyMenu | typeof MyPlanMenu
export type MenuState = MainMenu | typeof SynthMenu

/** What is open on the page, whatever it shows. */
export function useFrame() {
  return reactive({
    menusIndex: PlanMenu as MenuState,
    /** The panel beside the menu. */
    showMenus: true,
    /** The tools behind the toggle of their bar are open. */
    showMore: false,
    isClearScreen: false,
    isWatchingTutorials: false,
    /** The unchanged interior stands beside the look. */
    is_contrast: false,
  })
}
export type Frame = ReturnType<typeof useFrame>

/** What can be tapped in quick succession: only the last tap counts. */
type Tappable = 'scheme' | 'view' | 'zoneColor' | 'part' | 'material' | 'color'
export type Taps = EditorTaps<Tappable>
