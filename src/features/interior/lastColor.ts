import { reactive, ref, shallowRef } from 'vue'
import type { PartColor } from './diyLook'
import type { ColorSystem, DiyPart } from './types'

/** A color that was applied to a sub-part, with its material and color system. */
export interface AppliedColor extends PartColor {
  system: ColorSystem
}

/**
 * Offers the color that was applied last when staff open another sub-part. One tap then applies it there, too. Floor
 * mats are excluded: their colors aren't offered, and they get no offer.
 */
export function useLastColor(isOffered: boolean) {
  /** The color that was applied last, until the next sub-part opens. */
  const notOfferedYet = shallowRef<AppliedColor>()
  const offered = shallowRef<AppliedColor>()
  const isShown = ref(false)
  const mayOffer = (part: DiyPart) => isOffered && part.named !== 'jd'

  return reactive({
    offered,
    isShown,
    remember(color: AppliedColor) {
      if (mayOffer(color.part)) notOfferedYet.value = color
    },
    onSubPartOpened(part: DiyPart) {
      offered.value = notOfferedYet.value ?? offered.value
      notOfferedYet.value = undefined
      isShown.value = !!offered.value && mayOffer(part)
    },
    hide: () => (isShown.value = false),
    clear() {
      notOfferedYet.value = offered.value = undefined
      isShown.value = false
    },
  })
}
export type LastColor = ReturnType<typeof useLastColor>
