import { computed, reactive, ref } from 'vue'
import type { StillLayer } from '@/features/stills/pictures'
import { type AroundStills, useStills } from '@/features/stills/useStills'
import type { MatDesk } from './desk'
import { type MatLook, partLayers } from './look'
import type { MatCategory } from './server'
import type { MatCar, MatPlan, MatScheme, MatSeries, MatStock } from './types'
import { useClips } from './useClips'
import { useMatParts } from './useMatParts'

type Answered = { ok: true; look: MatLook } | { ok: false; text: string; durationMs: number }

/** Dressing a car's floor: car, its own colour, series, plan and scheme, then part by part. */
export function useFloorEditor(around: AroundStills<MatDesk>) {
  const { desk, taps, car, plans, line, trouble, settled } = useStills<MatDesk>({
    ...around,
    isAltered: (): boolean => parts.isChanged,
  })
  const parts = useMatParts(desk, { plans, line, wornLook })
  const isSeatHidden = ref(false)
  /** Flat mats come in one list, without series. */
  const isFlat = computed(() => (plans.categories[0] as MatCategory | undefined)?.isFlat === true)

  /** The scheme on screen. The server's records carry more than the steps up to here have to know. */
  function wornLook(): Answered {
    const why = trouble()
    if (why) return { ok: false, ...why }
    return {
      ok: true,
      look: {
        car: car.shape as MatCar,
        stock: car.stock as MatStock,
        mode: isFlat.value ? 'pm' : '360',
        series: isFlat.value ? undefined : (plans.category as MatSeries),
        plan: plans.plan as MatPlan,
        scheme: plans.scheme as MatScheme,
        hasTop: !!plans.worn?.front.length,
      },
    }
  }

  /** The look on screen at this moment, or why there is none to go on with. */
  function look(): Answered {
    const worn = wornLook()
    const dressed = parts.isChanged && parts.asListed()
    if (!worn.ok || !dressed) return worn
    const hasTop = worn.look.hasTop || dressed.some(({ named, layer }) => named === 'mc' && layer)
    return { ok: true, look: { ...worn.look, hasTop, parts: dressed } }
  }

  /** Bare floors keep the switch of their seats. */
  const hasTop = computed(() => {
    const current = look()
    return !current.ok || current.look.hasTop
  })

  const clips = useClips(
    () => car.shape as MatCar | undefined,
    () => plans.worn,
  )
  const layers = computed((): StillLayer[] => {
    if (!car.photo) return []
    const { worn } = plans
    const isBare = !parts.isTopShown
    const mats: StillLayer[] = parts.isSeen
      ? partLayers(parts.list ?? [], parts.isTopShown)
      : [
          ...(worn?.back ?? []).map((src) => ({ src, hidden: isBare && isFlat.value })),
          ...(worn?.front ?? []).map((src) => ({ src, hidden: isBare })),
        ]
    return [
      ...(car.photo.car ? [{ src: car.photo.car }] : []),
      ...mats,
      ...(worn && clips.value ? [{ src: clips.value, hidden: isBare }] : []),
      ...(car.photo.seats ? [{ src: car.photo.seats, hidden: isSeatHidden.value }] : []),
    ].map((layer) => ({ ...layer, fit: 'height' }))
  })

  return reactive({
    taps,
    car,
    plans,
    parts,
    isFlat,
    hasTop,
    isSeatHidden,
    layers,
    look,
    /** The car that stands there keeps what it wears. */
    setCar: (index: number) =>
      index === car.shapeIndex && car.stock ? car.setStock(0) : car.setShape(index),
    settled,
  })
}
export type FloorEditor = ReturnType<typeof useFloorEditor>
