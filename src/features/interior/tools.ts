import { reactive, ref } from 'vue'
import type { TaskLine } from '@/editor/taskLine'
import type { HdSize } from '@/engine/panorama/faces'
import type { Desk } from './desk'
import { type Dressing, PROGRESS } from './dressing'
import type { Frame, Taps } from './frame'
import type { Panorama } from './panorama'

interface Around {
  frame: Frame
  taps: Taps
  panorama: Panorama
  dressing: Dressing
  line: TaskLine
}

/** Tools around the picture: compare view, high-definition preview, rotation. */
export function useTools({ engine, host }: Desk, { frame, taps, panorama, dressing, line }: Around) {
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
      await taps.finish()
      await line.run((task) => {
        if (panorama.isComparing) return panorama.endCompare()
        task.busy('加载中')
        return panorama.compare()
      })
    },
    async preview(wanted: HdSize) {
      // A colour tapped just before belongs to it.
      if (!(await taps.finish())) return
      frame.menu = 'preview'
      // The way back stands in the header, which full screen hides.
      frame.isFullScreen = false
      size.value = wanted
      await line.run(async (task) => {
        task.progress('正在切换中 ')
        if (await panorama.showComposite(dressing.layers, wanted)) return
        // The layers are still there, and the engine has said what is missing.
        if (task.isCurrent()) frame.menu = 'parts'
      })
    },
    leavePreview() {
      frame.menu = 'parts'
      return line.run(async (task) => {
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
