import { reactive, ref, shallowRef } from 'vue'
import type { PartColor } from './diyLook'
import type { ColorSystem, DiyPart } from './types'

/** A colour that was put on a sub-part, with the way that led to it. */
export interface AppliedColor extends PartColor {
  system: ColorSystem
}

/**
 * Offers the colour that was put on last for the next sub-part, so that a whole interior can be dressed alike with one
 * tap a piece. Floor mats neither give nor take such a colour.
 */
export function useLastColor(isOffered: boolean) {
  /** Put on, and not offered yet. */
  const fresh = shallowRef<AppliedColor>()
  const offer = shallowRef<AppliedColor>()
  const isShown = ref(false)
  const mayOffer = (part: DiyPart) => isOffered && part.named !== 'jd'

  return reactive({
    offer,
    isShown,
    remember(painted: AppliedColor) {
      if (mayOffer(painted.part)) fresh.value = painted
    },
    /** Another sub-part was opened. */
    offerFor(part: DiyPart) {
      offer.value = fresh.value ?? offer.value
      fresh.value = undefined
      isShown.value = !!offer.value && mayOffer(part)
    },
    hide: () => (isShown.value = false),
    clear() {
      fresh.value = offer.value = undefined
      isShown.value = false
    },
  })
}
export type LastColor = ReturnType<typeof useLastColor>
