import { computed, reactive, ref, watch } from 'vue'
import type { ImageLayer } from '@/features/editor2d/pictures'
import { type Editor2dOptions, useEditor2dBase } from '@/features/editor2d/useEditor2dBase'
import type { MatContext } from './editorContext'
import { type MatLook, matPartLayers } from './look'
import type { MatCategory } from './matApi'
import type { MatCar, MatPlan, MatScheme, MatSeries, MatOriginalColor } from './types'
import { useClips } from './useClips'
import { useMatParts } from './useMatParts'

type LookResult = { ok: true; look: MatLook } | { ok: false; text: string; durationMs: number }

/** The editor of floor mats: car, original color, series, plan and scheme, then single parts. */
export function useFloorEditor(deps: Editor2dOptions<MatContext>) {
  const { editorContext, taps, car, plans, taskRunner, missingLookMessage, settled } =
    useEditor2dBase<MatContext>({
      ...deps,
      isAltered: (): boolean => parts.isChanged,
    })
  const parts = useMatParts(editorContext, { plans, taskRunner, appliedLook })
  const isSeatHidden = ref(false)
  /** Flat mats have a single list of plans, without series. */
  const isFlat = computed(() => (plans.categories[0] as MatCategory | undefined)?.isFlat === true)

  /** Returns the look of the applied scheme. The casts are safe because the mat endpoints return these record types. */
  function appliedLook(): LookResult {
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

  /**
   * Returns the current look, or the message that says why there is none. By default it only contains the parts if staff
   * changed one.
   */
  function look(hasParts = parts.isChanged): LookResult {
    const applied = appliedLook()
    const lookParts = hasParts && parts.partsWithPrices()
    if (!applied.ok || !lookParts) return applied
    const hasTop = applied.look.hasTop || lookParts.some(({ named, layer }) => named === 'mc' && layer)
    return { ok: true, look: { ...applied.look, hasTop, parts: lookParts } }
  }

  /**
   * Shows the buttons that hide the top layer and the seats. Also true without a look, so that the seats can be hidden.
   */
  const hasHideButtons = computed(() => {
    const current = look()
    return !current.ok || current.look.hasTop
  })
  // Without its button, staff couldn't show a hidden layer again. The button of the top layer needs a plan.
  watch([hasHideButtons, () => !!plans.applied], ([areButtonsShown, hasPlan]) => {
    if (!areButtonsShown) isSeatHidden.value = false
    if (!areButtonsShown || !hasPlan) parts.isTopShown = true
  })

  const clips = useClips(
    () => car.shape as MatCar | undefined,
    () => plans.applied,
  )
  const layers = computed((): ImageLayer[] => {
    if (!car.photo) return []
    const { applied } = plans
    const isTopHidden = !parts.isTopShown
    const mats: ImageLayer[] = parts.arePartsShown
      ? matPartLayers(parts.list ?? [], parts.isTopShown)
      : [
          ...(applied?.back ?? []).map((src) => ({ src, hidden: isTopHidden && isFlat.value })),
          ...(applied?.front ?? []).map((src) => ({ src, hidden: isTopHidden })),
        ]
    return [
      ...(car.photo.car ? [{ src: car.photo.car }] : []),
      ...mats,
      ...(applied && clips.value ? [{ src: clips.value, hidden: isTopHidden }] : []),
      ...(car.photo.seats ? [{ src: car.photo.seats, hidden: isSeatHidden.value }] : []),
    ].map((layer) => ({ ...layer, fit: 'height' }))
  })

  return reactive({
    taps,
    car,
    plans,
    parts,
    isFlat,
    hasHideButtons,
    isSeatHidden,
    layers,
    look,
    /** A tap on the current car only shows its first original color. The applied plan stays. */
    setCar: (index: number) =>
      index === car.shapeIndex && car.originalColor ? car.setOriginalColor(0) : car.setShape(index),
    settled,
  })
}
export type FloorEditor = ReturnType<typeof useFloorEditor>
