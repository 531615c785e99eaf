import { useTaps } from '@/editor/taps'
import { createTaskRunner } from '@/editor/taskRunner'
import type { PlanContext } from './editorContext'
import { type CarOptions, useCar } from './useCar'
import { type PlansOptions, usePlans } from './usePlans'

export type Editor2dOptions<Context extends PlanContext> = Omit<Context, 'taps'> &
  CarOptions &
  PlansOptions & {
    /** Replaces `downloadImage` for the pictures of the car itself, if they aren't saved on the device. */
    downloadCarImage?: PlanContext['downloadImage']
    /** Called when another car is shown. The applied plan has been removed then. */
    onShape?(): void
  }

/** Base of every 2D editor: a car in its original colors, and the plans that can be applied to it. */
export function useEditor2dBase<Context extends PlanContext>(deps: Editor2dOptions<Context>) {
  const taps: PlanContext['taps'] = useTaps()
  const editorContext = { ...deps, taps } as unknown as Context
  const car = useCar(
    { ...editorContext, downloadImage: deps.downloadCarImage ?? editorContext.downloadImage },
    {
      ...deps,
      onShape() {
        plans.clear()
        deps.onShape?.()
      },
      category: () => plans.category,
    },
  )
  /** Plans have their own task runner, so that loading a plan and loading a car picture don't abort each other. */
  const taskRunner = createTaskRunner(editorContext.ui, { isCancelledByBackKey: true })
  const plans = usePlans(editorContext, { ...deps, car, taskRunner })
  return {
    editorContext,
    taps,
    car,
    taskRunner,
    plans,
    /** The message that says why there is no look to share. Undefined if there is one. */
    missingLookMessage: () =>
      plans.missingLookMessage() ??
      (car.originalColor ? undefined : { text: '请选择原车颜色', durationMs: 2000 }),
    /** Waits until the last tap is carried out. Returns false if staff cancelled it, or if it failed with an error message. */
    settled: async () => (await taps.flush()) && (await car.settled()) && (await taskRunner.settled()),
  }
}
/** The state that zones and parts are based on: car, applied scheme, and the task runner that changes them. */
export type Editor2dState = Pick<ReturnType<typeof useEditor2dBase>, 'car' | 'plans' | 'taskRunner'>
