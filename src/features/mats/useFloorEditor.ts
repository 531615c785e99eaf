import { computed, reactive, ref } from 'vue'
import type { ImageLayer } from '@/features/editor2d/pictures'
import { type Editor2dOptions, useEditor2dBase } from '@/features/editor2d/useEditor2dBase'
import type { MatContext } from './editorContext'
import { type MatLook, matPartLayers } from './look'
import type { MatCategory } from './matApi'
import type { MatCar, MatPlan, MatScheme, MatSeries, MatOriginalColor } from './types'
import { useClips } from './useClips'
import { useMatParts } from './useMatParts'

type Answered = { ok: true; look: MatLook } | { ok: false; text: string; durationMs: number }

/** Dressing a car's floor: car, its own colour, series, plan and scheme, then part by part. */
export function useFloorEditor(deps: Editor2dOptions<MatContext>) {
  const { editorContext, taps, car, plans, taskRunner, missingLookMessage, settled } =
    useEditor2dBase<MatContext>({
      ...deps,
      isAltered: (): boolean => parts.isChanged,
    })
  const parts = useMatParts(editorContext, { plans, taskRunner, appliedLook })
  const isSeatHidden = ref(false)
  /** Flat mats come in one list, without series. */
  const isFlat = computed(() => (plans.categories[0] as MatCategory | undefined)?.isFlat === true)

  /** The scheme on screen. The server's records carry more than the steps up to here have to know. */
  function appliedLook(): Answered {
    const message = missingLookMessage()
    if (message) return { ok: false, ...message }
    return {
      ok: true,
      look: {
        car: car.shape as MatCar,
        originalColor: car.originalColor as MatOriginalColor,
        mode: isFlat.value ? 'pm' : '360',
        series: isFlat.value ? undefined : (plans.category as MatSeries),
        plan: plans.plan as MatPlan,
        scheme: plans.scheme as MatScheme,
        hasTop: !!plans.applied?.front.length,
      },
    }
  }

  /** The look on screen at this moment, or why there is none to go on with. */
  function look(): Answered {
    const applied = appliedLook()
    const dressed = parts.isChanged && parts.partsWithPrices()
    if (!applied.ok || !dressed) return applied
    const hasTop = applied.look.hasTop || dressed.some(({ named, layer }) => named === 'mc' && layer)
    return { ok: true, look: { ...applied.look, hasTop, parts: dressed } }
  }

  /** Bare floors keep the switch of their seats. */
  const hasTop = computed(() => {
    const current = look()
    return !current.ok || current.look.hasTop
  })

  const clips = useClips(
    () => car.shape as MatCar | undefined,
    () => plans.applied,
  )
  const layers = computed((): ImageLayer[] => {
    if (!car.photo) return []
    const { applied } = plans
    const isBare = !parts.isTopShown
    const mats: ImageLayer[] = parts.arePartsShown
      ? matPartLayers(parts.list ?? [], parts.isTopShown)
      : [
          ...(applied?.back ?? []).map((src) => ({ src, hidden: isBare && isFlat.value })),
          ...(applied?.front ?? []).map((src) => ({ src, hidden: isBare })),
        ]
    return [
      ...(car.photo.car ? [{ src: car.photo.car }] : []),
      ...mats,
      ...(applied && clips.value ? [{ src: clips.value, hidden: isBare }] : []),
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
      index === car.shapeIndex && car.originalColor ? car.setOriginalColor(0) : car.setShape(index),
    settled,
  })
}
export type FloorEditor = ReturnType<typeof useFloorEditor>
