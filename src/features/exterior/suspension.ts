import { reactive } from 'vue'
import type { ExteriorContext } from './editorContext'
import type { ExteriorCarProduct } from './types'

/** Middle of the slider for the ride height: the original height. */
const CENTER = 5
const MAX = 10

const sliders = [
  { title: '车身高度', captions: ['低', '回正', '高'], start: CENTER, tolerance: 0.5 },
  { title: '轮胎轮距', captions: ['回正', '', '外移'], start: 0, tolerance: 1 },
  { title: '轮胎角度', captions: ['回正', '', '倾角'], start: 0, tolerance: 1 },
] as const
const HEIGHT = 0

/**
 * Returns the step for a slider position. It only changes if the position is further away than `tolerance`; otherwise
 * the car would tremble.
 */
export function stepAt(value: number, step: number, tolerance: number) {
  if (value <= 0 || value >= MAX) return Math.min(Math.max(value, 0), MAX)
  while (value < step - tolerance) step--
  while (value > step + tolerance) step++
  return step
}

/** Ride height, track and camber. */
export function useSuspension(
  { engine }: Pick<ExteriorContext, 'engine'>,
  car: () => ExteriorCarProduct | undefined,
) {
  const list = reactive(
    sliders.map((slider) => ({ ...slider, value: slider.start as number, step: slider.start as number })),
  )

  function apply(index: number) {
    const { step } = list[index]!
    if (index !== HEIGHT) return index === 1 ? engine.setTrack(step) : engine.setCamber(step)
    const { suspension_upper, suspension_lower, mesh_names } = car() ?? {}
    const range = Math.abs(Number(suspension_upper) || 0) + Math.abs(Number(suspension_lower) || 0)
    // Without `mesh_names` the wheels would move as well, so keep the height.
    if (mesh_names) engine.setHeight(((step - CENTER) * range) / MAX, mesh_names)
  }

  return reactive({
    list,
    slide(index: number, value: number) {
      const slider = list[index]!
      slider.value = value
      const step = stepAt(value, slider.step, slider.tolerance)
      if (step === slider.step) return
      slider.step = step
      apply(index)
    },
    /** Resets track and camber after wheels or calipers were replaced. */
    resetWheels() {
      for (const index of [1, 2]) {
        Object.assign(list[index]!, { value: 0, step: 0 })
        apply(index)
      }
    },
  })
}
export type Suspension = ReturnType<typeof useSuspension>
