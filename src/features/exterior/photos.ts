import { reactive } from 'vue'
import { createTaskRunner } from '@/editor/taskRunner'
import type { CameraPose } from '@/engine/core/view'
import { errorMessage } from '@/net/apiResult'
import type { ExteriorContext } from './editorContext'
import type { ColorCard } from './types'

/** The car stands beside the panel, whatever that shows. */
const BESIDE: CameraPose = {
  position: { x: 185.9305405445859, y: 71.88916210985461, z: 393.8449761194198 },
  fov: 24.67817455665239,
}
const ASIDE = 50
const NONE = '暂无实拍图'

/** Photos of real cars in the chosen colour. */
export function usePhotos(
  { engine, host, ask, ui }: ExteriorContext,
  colorCard: () => ColorCard | undefined,
) {
  const taskRunner = createTaskRunner(ui)
  const photos = reactive({
    isOpen: false,
    list: [] as string[],
    isListed: false,
    /** Why there are none. */
    word: '',
    /** The photo that is shown large. */
    large: undefined as number | undefined,
    /** Held back so that the car behind can be compared. */
    isFaded: false,
    open() {
      const card = colorCard()
      Object.assign(photos, { isOpen: true, isListed: false, large: undefined, list: [], word: NONE })
      if (!card) return showList()
      const question = { product_car_id: host.productId(), product_color_id: card.id }
      return taskRunner.run(async (task) => {
        task.showLoading('加载中')
        const answer = await ask('realPhotos', question, task)
        if (!task.isCurrent()) return
        const found = answer.ok ? answer.data?.photos : undefined
        photos.list = (Array.isArray(found) ? found : [found ?? '']).filter(Boolean)
        if (photos.list.length === 1) {
          photos.large = 0
          return
        }
        if (!answer.ok) photos.word = errorMessage({ ...answer, isReported: false })
        showList()
      })
    },
    enlarge(index: number) {
      photos.large = index
    },
    fade(isFaded: boolean) {
      photos.isFaded = isFaded
    },
    closeLarge() {
      photos.large = undefined
      // The button that was held is gone, and hears of no release.
      photos.isFaded = false
      if (!photos.isListed) photos.close()
    },
    close() {
      taskRunner.end()
      engine.offset(0, 0, 0)
      photos.isOpen = false
    },
  })
  function showList() {
    photos.isListed = true
    engine.pose(BESIDE)
    engine.offset(ASIDE, 0, 0)
  }
  return photos
}
export type Photos = ReturnType<typeof usePhotos>
