import { useTaps } from '@/editor/taps'
import { taskLine } from '@/editor/taskLine'
import type { PlanDesk } from './desk'
import { type AroundCar, useCar } from './useCar'
import { type AroundPlans, usePlans } from './usePlans'

export type AroundStills<Desk extends PlanDesk> = Omit<Desk, 'taps'> &
  AroundCar &
  AroundPlans & {
    /** The same for the car itself, where its pictures aren't kept. */
    savedCar?: PlanDesk['saved']
    /** Another car stands there, in place of the one before and what it wore. */
    onShape?(): void
  }

/** What every editor on still pictures stands on: a car in its own colours, and the plans that it wears. */
export function useStills<Desk extends PlanDesk>(around: AroundStills<Desk>) {
  const taps: PlanDesk['taps'] = useTaps()
  const desk = { ...around, taps } as unknown as Desk
  const car = useCar(
    { ...desk, saved: around.savedCar ?? desk.saved },
    {
      ...around,
      onShape() {
        plans.undress()
        around.onShape?.()
      },
    },
  )
  /** What the car wears loads beside the car itself: neither overtakes the other. */
  const line = taskLine(desk.ui)
  const plans = usePlans(desk, { ...around, car, line })
  return {
    desk,
    taps,
    car,
    line,
    plans,
    /** Why there is no look to go on with. */
    trouble: () => plans.trouble() ?? (car.stock ? undefined : { text: '请选择原车颜色', durationMs: 2000 }),
    /** Waits for what was tapped. False when it came to nothing, which staff have been told. */
    settled: async () => (await taps.finish()) && (await car.settled()) && (await line.settled()),
  }
}
/** The steps that lead to a scheme on screen, which zones and parts start from. */
export type Dressed = Pick<ReturnType<typeof useStills>, 'car' | 'plans' | 'line'>
