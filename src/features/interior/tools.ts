import { reactive, ref } from 'vue'
import type { TaskRunner } from '@/editor/taskRunner'
import type { HdSize } from '@/engine/panorama/faces'
import type { InteriorContext } from './editorContext'
import { type DiyLook, PROGRESS } from './diyLook'
import type { PageState, Taps } from './pageState'
import type { Panorama } from './panorama'

interface ToolsDeps {
  pageState: PageState
  taps: Taps
  panorama: Panorama
  diyLook: DiyLook
  taskRunner: TaskRunner
}

/** Tools around the picture: compare view, high-definition preview, rotation. */
export function useTools(
  { engine, host }: InteriorContext,
  { pageState, taps, panorama, diyLook, taskRunner }: ToolsDeps,
) {
  const size = ref<HdSize>('6k')
  const isRotating = ref(false)

  return reactive({
    /** Size of the high-resolution picture, on screen and in shares. */
    size,
    /** Whether staff can choose between the two sizes. */
    has8k: Number(host.launch().is8k) !== 0,
    isRotating,

    async toggleCompare() {
      // Apply pending taps first. Applied later, they would close the compare view.
      await taps.flush()
      await taskRunner.run((task) => {
        if (panorama.isComparing) return panorama.endCompare()
        task.showLoading('加载中')
        return panorama.compare()
      })
    },
    async preview(wanted: HdSize) {
      // A color that was tapped just before must be part of the picture.
      if (!(await taps.flush())) return
      pageState.menu = 'preview'
      // The back button is in the header, which full screen hides.
      pageState.isFullScreen = false
      size.value = wanted
      await taskRunner.run(async (task) => {
        task.progress('正在切换中 ', () => {
          taskRunner.cancel()
          pageState.menu = 'parts'
        })
        if (await panorama.showComposite(diyLook.layers, wanted, task)) return
        // The layers are still on screen, and the engine has shown an error message.
        if (task.isCurrent()) pageState.menu = 'parts'
      })
    },
    leavePreview() {
      pageState.menu = 'parts'
      return taskRunner.run(async (task) => {
        task.progress(`${PROGRESS} `)
        await panorama.showLayers(diyLook.layers, 'parts')
      })
    },
    toggleRotation() {
      isRotating.value = !isRotating.value
      void engine.rotate(isRotating.value, () => (isRotating.value = false))
    },
  })
}
export type Tools = ReturnType<typeof useTools>
