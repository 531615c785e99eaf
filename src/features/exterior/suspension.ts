import { reactive } from 'vue'
import type { ExteriorContext } from './editorContext'
import type { ExteriorCarProduct } from './types'

/** The middle of the height's slider, where the car stands as it came. */
const LEVEL = 5
const END = 10

const sliders = [
  { title: '车身高度', captions: ['低', '回正', '高'], start: LEVEL, slack: 0.5 },
  { title: '轮胎轮距', captions: ['回正', '', '外移'], start: 0, slack: 1 },
  { title: '轮胎角度', captions: ['回正', '', '倾角'], start: 0, slack: 1 },
] as const
const HEIGHT = 0

/** The step that a knob stands for. It changes once the knob is further away than the slack, so that the car doesn't tremble. */
export function stepAt(knob: number, step: number, slack: number) {
  if (knob <= 0 || knob >= END) return Math.min(Math.max(knob, 0), END)
  while (knob < step - slack) step--
  while (knob > step + slack) step++
  return step
}

/** Ride height, track and camber. */
export function useSuspension(
  { engine }: Pick<ExteriorContext, 'engine'>,
  car: () => ExteriorCarProduct | undefined,
) {
  const list = reactive(
    sliders.map((slider) => ({ ...slider, knob: slider.start as number, step: slider.start as number })),
  )

  function apply(index: number) {
    const { step } = list[index]!
    if (index !== HEIGHT) return index === 1 ? engine.setTrack(step) : engine.setCamber(step)
    const { suspension_upper, suspension_lower, mesh_names } = car() ?? {}
    const range = Math.abs(Number(suspension_upper) || 0) + Math.abs(Number(suspension_lower) || 0)
    // A car that doesn't say what stays on the ground keeps its height.
    if (mesh_names) engine.setHeight(((step - LEVEL) * range) / END, mesh_names)
  }

  return reactive({
    list,
    slide(index: number, knob: number) {
      const slider = list[index]!
      slider.knob = knob
      const step = stepAt(knob, slider.step, slider.slack)
      if (step === slider.step) return
      slider.step = step
      apply(index)
    },
    /** Wheels or calipers that were exchanged stand straight again. */
    straightenWheels() {
      for (const index of [1, 2]) {
        Object.assign(list[index]!, { knob: 0, step: 0 })
        apply(index)
      }
    },
  })
}
export type Suspension = ReturnType<typeof useSuspension>
