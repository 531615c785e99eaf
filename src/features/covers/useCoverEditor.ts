import { computed, reactive, ref } from 'vue'
import { useTaps } from '@/editor/taps'
import { taskLine } from '@/editor/taskLine'
import type { StillLayer } from '@/features/stills/types'
import type { CoverDesk } from './desk'
import { NO_LAYER } from './parts'
import type { CoverLook } from './record'
import { useCar } from './useCar'
import { useParts } from './useParts'
import { usePlans } from './usePlans'

type Around = Omit<CoverDesk, 'taps'> &
  Parameters<typeof useCar>[1] &
  Pick<Parameters<typeof usePlans>[1], 'beforePlans'>

/** Dressing the seats or the steering wheel of a car: shape, stock colour, plan, scheme, then part by part. */
export function useCoverEditor(around: Around) {
  const taps: CoverDesk['taps'] = useTaps()
  const desk: CoverDesk = { ...around, taps }
  const car = useCar(desk, around)
  /** What the car wears loads beside the car itself: neither overtakes the other. */
  const line = taskLine(desk.ui)
  const plans = usePlans(desk, { car, line, beforePlans: around.beforePlans })
  const parts = useParts(desk, { car, plans, line })
  /** Seats are seen from the front or, nearer, from the back row. */
  const isBackView = ref(false)

  const layers = computed((): StillLayer[] => {
    if (!car.photo) return []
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
    const trouble = plans.trouble()
    if (trouble) return { ok: false, ...trouble }
    const { shape, stock } = car
    if (!shape || !stock) return { ok: false, text: '请选择原车颜色', durationMs: 2000 }
    const { categories, category, plan, scheme } = plans
    return {
      ok: true,
      look: {
        shape,
        stock,
        categories,
        category: category!,
        plan: plan!,
        scheme: scheme!,
        parts: parts.list,
      },
    }
  }

  return reactive({
    taps,
    car,
    plans,
    parts,
    isBackView,
    layers,
    look,
    setShape(index: number) {
      taps.cancel()
      plans.undress()
      return car.setShape(index)
    },
    /** The page goes: whatever still loads is dropped. */
    end() {
      taps.cancel()
      car.end()
      line.end()
    },
  })
}
