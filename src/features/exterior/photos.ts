import { reactive } from 'vue'
import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { CameraPose } from '@/engine/core/view'
import { errorMessage } from '@/net/apiResult'
import type { ExteriorContext } from './editorContext'
import type { ColorCard } from './types'

/** Camera pose while the photo panel is open. */
const CAMERA_POSE: CameraPose = {
  position: { x: 185.9305405445859, y: 71.88916210985461, z: 393.8449761194198 },
  fov: 24.67817455665239,
}
const CAR_OFFSET = 50
const NO_PHOTOS = '暂无实拍图'

/** Photos of real cars in the chosen color. */
export function usePhotos(
  { engine, host, ask, ui }: ExteriorContext,
  colorCard: () => ColorCard | undefined,
) {
  const taskRunner = createTaskRunner(ui)
  const photos = reactive({
    isOpen: false,
    list: [] as string[],
    isListed: false,
    /** Message that is shown if there are no photos. */
    message: '',
    /** Index of the enlarged photo. */
    large: undefined as number | undefined,
    /** True while the photo is transparent, to compare it with the car behind. */
    isFaded: false,
    open() {
      const card = colorCard()
      Object.assign(photos, { isOpen: true, isListed: false, large: undefined, list: [], message: NO_PHOTOS })
      if (!card) return showList()
      const params = { product_car_id: host.productId(), product_color_id: card.id }
      const load = async (task: Task) => {
        task.showLoading('加载中')
        const answer = await ask('realPhotos', params, task)
        if (!task.isCurrent()) return
        const found = answer.ok ? answer.data?.photos : undefined
        photos.list = (Array.isArray(found) ? found : [found ?? '']).filter(Boolean)
        if (photos.list.length === 1) {
          photos.large = 0
          return
        }
        if (!answer.ok) photos.message = errorMessage({ ...answer, isReported: false }, NO_PHOTOS)
        showList()
      }
      return taskRunner.runCancellable(load, () => photos.close())
    },
    enlarge(index: number) {
      photos.large = index
    },
    fade(isFaded: boolean) {
      photos.isFaded = isFaded
    },
    closeLarge() {
      photos.large = undefined
      // The "长按对比" button disappears and gets no `pointerup` event, so reset this here.
      photos.isFaded = false
      if (!photos.isListed) photos.close()
    },
    close() {
      taskRunner.cancel()
      engine.offset(0, 0, 0)
      photos.isOpen = false
    },
  })
  function showList() {
    photos.isListed = true
    engine.pose(CAMERA_POSE)
    engine.offset(CAR_OFFSET, 0, 0)
  }
  return photos
}
export type Photos = ReturnType<typeof usePhotos>
