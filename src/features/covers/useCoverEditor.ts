import { computed, reactive, ref } from 'vue'
import { NO_LAYER } from '@/features/stills/record'
import type { StillLayer } from '@/features/stills/pictures'
import { type AroundStills, useStills } from '@/features/stills/useStills'
import type { CoverDesk } from './desk'
import type { CoverLook } from './record'
import { useParts } from './useParts'

/** Dressing the seats or the steering wheel of a car: shape, stock colour, plan, scheme, then part by part. */
export function useCoverEditor(around: AroundStills<CoverDesk>) {
  const { desk, taps, car, plans, line, trouble, settled } = useStills<CoverDesk>({
    ...around,
    isAltered: (): boolean => parts.isChanged,
  })
  const parts = useParts(desk, { car, plans, line })
  /** Seats are seen from the front or, nearer, from the back row. */
  const isBackView = ref(false)

  const layers = computed((): StillLayer[] => {
    if (!car.photo?.car) return []
    /** In the back row's view the front row would stand before the lens. */
    const hidden = isBackView.value
    const cover = (src: string): StillLayer[] => (src === NO_LAYER ? [] : [{ src, fit: 'height' }])
    const back = parts.list?.flatMap((part) => part.back?.layer ?? []) ?? plans.worn?.back ?? []
    const front = parts.list?.map(({ layer }) => layer) ?? plans.worn?.front ?? []
    return [
      { src: car.photo.car },
      ...back.flatMap(cover),
      ...(car.photo.seats ? [{ src: car.photo.seats, hidden }] : []),
      ...front.flatMap(cover).map((layer) => ({ ...layer, hidden })),
    ]
  })

  /** The look on screen, or why there is none to go on with. */
  function look(): { ok: true; look: CoverLook } | { ok: false; text: string; durationMs: number } {
    const why = trouble()
    if (why) return { ok: false, ...why }
    const { shape, stock } = car
    const { categories, category, plan, scheme } = plans
    return {
      ok: true,
      look: {
        shape: shape!,
        stock: stock!,
        categories,
        category: category!,
        plan: plan!,
        scheme: scheme!,
        parts: parts.list,
      },
    }
  }

  return reactive({ taps, car, plans, parts, isBackView, layers, look, settled })
}
