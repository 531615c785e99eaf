import { reactive, ref } from 'vue'
import { tapTimer } from '@/base/tapTimer'

export const PlanMenu = 0
export const HueMenu = 1
export const DiyMenu = 2
export const MyPlanMenu = 3
export const SynthMenu = 4
export type MenuState =
  typeof PlanMenu | typeof HueMenu | typeof DiyMenu | typeof MyPlanMenu | typeof SynthMenu

/** What is open on the page, whatever it shows. */
export function useFrame() {
  return reactive({
    menusIndex: PlanMenu as MenuState,
    /** The panel beside the menu. */
    showMenus: true,
    /** The tools of the bottom bar are open. */
    showMore: false,
    isClearScreen: false,
    /** The unchanged interior stands beside the look. */
    is_contrast: false,
  })
}
export type Frame = ReturnType<typeof useFrame>

/** What can be tapped in quick succession: only the last tap counts. */
type Tappable = 'scheme' | 'view' | 'zoneColor' | 'part' | 'material' | 'color'

/** The page's one tap timer. A tapped entry is marked at once, before its action runs. */
export function useTaps() {
  const timer = tapTimer()
  const mark = ref<{ kind: Tappable; index: number }>()
  let pending: (() => void) | undefined
  const cancel = () => {
    timer.cancel()
    mark.value = pending = undefined
  }
  const finish = () => {
    const action = pending
    cancel()
    action?.()
  }
  return reactive({
    tap(kind: Tappable, index: number, action: () => void, waitMs?: number) {
      mark.value = { kind, index }
      pending = action
      timer.tap(finish, waitMs)
    },
    cancel,
    /** Does now what a tap still waits to do. */
    finish,
    /** The entry to mark: the one just tapped, else the chosen one. */
    marked: (kind: Tappable, chosen: number) => (mark.value?.kind === kind ? mark.value.index : chosen),
  })
}
export type Taps = ReturnType<typeof useTaps>
