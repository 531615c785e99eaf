import { reactive, ref } from 'vue'
import type { TaskRunner } from '@/editor/taskRunner'
import type { HdSize } from '@/engine/panorama/faces'
import type { InteriorContext } from './editorContext'
import { type DiyLook, PROGRESS } from './diyLook'
import type { Frame, Taps } from './pageState'
import type { Panorama } from './panorama'

interface ToolsDeps {
  frame: Frame
  taps: Taps
  panorama: Panorama
  dressing: DiyLook
  taskRunner: TaskRunner
}

/** Tools around the picture: compare view, high-definition preview, rotation. */
export function useTools(
  { engine, host }: InteriorContext,
  { frame, taps, panorama, dressing, taskRunner }: ToolsDeps,
) {
  const size = ref<HdSize>('6k')
  const isRotating = ref(false)

  return reactive({
    /** Size of the high-definition picture, also when it is shared. */
    size,
    /** Some cars have one size only, the others let staff choose. */
    has8k: Number(host.launch().is8k) !== 0,
    isRotating,

    async toggleCompare() {
      // What was tapped just before is compared, and would end the comparison if it came later.
      await taps.flush()
      await taskRunner.run((task) => {
        if (panorama.isComparing) return panorama.endCompare()
        task.showLoading('加载中')
        return panorama.compare()
      })
    },
    async preview(wanted: HdSize) {
      // A colour tapped just before belongs to it.
      if (!(await taps.flush())) return
      frame.menu = 'preview'
      // The way back stands in the header, which full screen hides.
      frame.isFullScreen = false
      size.value = wanted
      await taskRunner.run(async (task) => {
        task.progress('正在切换中 ')
        if (await panorama.showComposite(dressing.layers, wanted)) return
        // The layers are still there, and the engine has said what is missing.
        if (task.isCurrent()) frame.menu = 'parts'
      })
    },
    leavePreview() {
      frame.menu = 'parts'
      return taskRunner.run(async (task) => {
        task.progress(`${PROGRESS} `)
        await panorama.showLayers(dressing.layers, 'parts')
      })
    },
    toggleRotation() {
      isRotating.value = !isRotating.value
      void engine.rotate(isRotating.value, () => (isRotating.value = false))
    },
  })
}
export type Tools = ReturnType<typeof useTools>
