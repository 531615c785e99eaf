import { useTaps } from '@/editor/taps'
import { createTaskRunner } from '@/editor/taskRunner'
import type { PlanContext } from './editorContext'
import { type CarOptions, useCar } from './useCar'
import { type PlansOptions, usePlans } from './usePlans'

export type Editor2dOptions<Context extends PlanContext> = Omit<Context, 'taps'> &
  CarOptions &
  PlansOptions & {
    /** The same for the car itself, where its pictures aren't kept. */
    savedCar?: PlanContext['saved']
    /** Another car stands there, in place of the one before and what it wore. */
    onShape?(): void
  }

/** What every editor on still pictures stands on: a car in its own colours, and the plans that it wears. */
export function useEditor2dBase<Context extends PlanContext>(deps: Editor2dOptions<Context>) {
  const taps: PlanContext['taps'] = useTaps()
  const editorContext = { ...deps, taps } as unknown as Context
  const car = useCar(
    { ...editorContext, saved: deps.savedCar ?? editorContext.saved },
    {
      ...deps,
      onShape() {
        plans.clear()
        deps.onShape?.()
      },
    },
  )
  /** What the car wears loads beside the car itself: neither overtakes the other. */
  const taskRunner = createTaskRunner(editorContext.ui)
  const plans = usePlans(editorContext, { ...deps, car, taskRunner })
  return {
    editorContext,
    taps,
    car,
    taskRunner,
    plans,
    /** Why there is no look to go on with. */
    missingLookMessage: () =>
      plans.missingLookMessage() ??
      (car.originalColor ? undefined : { text: '请选择原车颜色', durationMs: 2000 }),
    /** Waits for what was tapped. False when it came to nothing, which staff have been told. */
    settled: async () => (await taps.flush()) && (await car.settled()) && (await taskRunner.settled()),
  }
}
/** The steps that lead to a scheme on screen, which zones and parts start from. */
export type Dressed = Pick<ReturnType<typeof useEditor2dBase>, 'car' | 'plans' | 'taskRunner'>
