import { reactive, ref } from 'vue'
import type { TaskLine } from '@/editor/taskLine'
import type { HdSize } from '@/engine/panorama/faces'
import type { Desk } from './desk'
import type { Diy } from './diy'
import { DiyMenu, type Frame, SynthMenu, type Taps } from './frame'
import { NO_PICTURE, type Panorama } from './panorama'
import type { PlanTree } from './planTree'

interface Around {
  frame: Frame
  taps: Taps
  panorama: Panorama
  tree: PlanTree
  diy: Diy
  line: TaskLine
}

/** Tools around the picture: compare view, high-definition preview, rotation. */
export function useTools({ engine, host, paths }: Desk, around: Around) {
  const { frame, taps, panorama, tree, diy, line } = around
  const size = ref<HdSize>('6k')
  const isRotate = ref(false)

  return reactive({
    /** Size of the high-definition picture, also when it is shared. */
    size,
    /** Some cars have one size only, the others let staff choose. */
    has8k: Number(host.launch().is8k) !== 0,
    isRotate,

    contrast: () =>
      line.run(async (task) => {
        if (frame.is_contrast) {
          await engine.compare(null)
          frame.is_contrast = false
          return
        }
        if (panorama.shown === 'nothing') return task.stop(NO_PICTURE)
        const bare = paths.bareInterior(tree.current?.views[0])
        if (!bare) return task.stop('该方案暂无对比数据')
        task.busy('加载中')
        frame.is_contrast = await engine.compare(bare)
      }),
    showSynth(wanted: HdSize) {
      taps.cancel()
      frame.menusIndex = SynthMenu
      // The way back stands in the header, which full screen hides.
      frame.isClearScreen = false
      size.value = wanted
      return line.run(async (task) => {
        task.progress('正在切换中 ')
        if (await panorama.showComposite(diy.layered, wanted)) return
        // The layers are still there, and the engine has said what is missing.
        if (task.isCurrent()) frame.menusIndex = DiyMenu
      })
    },
    leaveSynth() {
      frame.menusIndex = DiyMenu
      return line.run(async (task) => {
        task.progress('正在切换DIY数据 ')
        await panorama.showLayers(diy.layered, 'parts')
      })
    },
    setRotate() {
      isRotate.value = !isRotate.value
      engine.rotate(isRotate.value, () => (isRotate.value = false))
    },
  })
}
export type Tools = ReturnType<typeof useTools>
