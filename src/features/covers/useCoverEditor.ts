import { computed, reactive, ref } from 'vue'
import { NO_LAYER } from '@/features/editor2d/schemeLayers'
import type { ImageLayer } from '@/features/editor2d/pictures'
import { type Editor2dOptions, useEditor2dBase } from '@/features/editor2d/useEditor2dBase'
import type { CoverContext } from './editorContext'
import type { CoverLook } from './shareContent'
import { useCoverParts } from './useCoverParts'

/** The editor of seat covers and steering-wheel covers: shape, original color, plan, scheme, then single parts. */
export function useCoverEditor(deps: Editor2dOptions<CoverContext>) {
  const { editorContext, taps, car, plans, taskRunner, missingLookMessage, settled } =
    useEditor2dBase<CoverContext>({
      ...deps,
      isAltered: (): boolean => parts.isChanged,
    })
  const parts = useCoverParts(editorContext, { car, plans, taskRunner })
  /** Shows only the back row of the seats, enlarged. */
  const isBackView = ref(false)

  const layers = computed((): ImageLayer[] => {
    if (!car.photo) return []
    // The front row would hide the back row.
    const hidden = isBackView.value
    const cover = (src: string): ImageLayer[] => (src === NO_LAYER ? [] : [{ src, fit: 'height' }])
    const back = parts.list?.flatMap((part) => part.back?.layer ?? []) ?? plans.applied?.back ?? []
    const front = parts.list?.map(({ layer }) => layer) ?? plans.applied?.front ?? []
    return [
      ...(car.photo.car ? [{ src: car.photo.car }] : []),
      ...back.flatMap(cover),
      ...(car.photo.seats ? [{ src: car.photo.seats, hidden }] : []),
      ...front.flatMap(cover).map((layer) => ({ ...layer, hidden })),
    ]
  })

  /** Returns the current look, or the message that says why there is none. */
  function look(): { ok: true; look: CoverLook } | { ok: false; text: string; durationMs: number } {
    const message = missingLookMessage()
    if (message) return { ok: false, ...message }
    const { shape, originalColor } = car
    const { categories, category, plan, scheme } = plans
    return {
      ok: true,
      look: {
        shape: shape!,
        originalColor: originalColor!,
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
