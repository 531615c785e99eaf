import { reactive, ref, shallowRef } from 'vue'
import type { ColorSystem, DiyColor, DiyMaterial, DiyPart, DiyPartChild } from './types'

/** A colour that was applied to a sub-part, with the way that led to it. */
interface PaintedColor {
  part_title: string
  attr_title: string
  third_id: number
  third_named: string
  system_id: number
  color_id: number
  color_named: string
  color_title: string
}

/**
 * Offers the colour that was applied last for the next sub-part, so that a whole interior can be dressed alike
 * with one tap a piece. Floor mats neither give nor take such a colour.
 */
export function useLastColor(isOffered: boolean) {
  /** Applied, and not offered yet. */
  const fresh = shallowRef<PaintedColor>()
  const lastArray = shallowRef<PaintedColor>()
  const isLastColor = ref(false)
  /** While it is being applied, its material, system and colour are chosen in place of the sub-part's own. */
  const isLastAction = ref(false)
  const hasOffer = (part: DiyPart) => isOffered && part.named !== 'jd'

  return reactive({
    lastArray,
    isLastAction,
    isLastColor,
    remember(
      part: DiyPart,
      subPart: DiyPartChild,
      material: DiyMaterial,
      system: ColorSystem,
      color: DiyColor,
    ) {
      if (!hasOffer(part)) return
      fresh.value = {
        part_title: part.title,
        attr_title: subPart.title,
        third_id: material.id,
        third_named: material.named,
        system_id: system.id,
        color_id: color.id,
        color_named: color.named,
        color_title: color.title,
      }
    },
    /** Another sub-part was opened. */
    offerFor(part: DiyPart) {
      lastArray.value = fresh.value ?? lastArray.value
      fresh.value = undefined
      isLastColor.value = !!lastArray.value && hasOffer(part)
    },
    hide: () => (isLastColor.value = false),
    clear() {
      fresh.value = lastArray.value = undefined
      isLastColor.value = isLastAction.value = false
    },
  })
}
export type LastColor = ReturnType<typeof useLastColor>
