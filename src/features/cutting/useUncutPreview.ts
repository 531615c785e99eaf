import { onUnmounted, ref } from 'vue'
import type { UnrolledPicture, UnrolledView } from '@/engine/panorama/unrolled'
import type { InteriorEditor } from '@/features/interior/editor'
import { NO_PICTURE } from '@/features/interior/panorama'
import type { ProductColor } from '@/features/interior/types'
import { cdnAddress } from '@/net/address'
import { folders } from '@/net/folders'
import { editorUi as ui } from '@/web/editorUi'
import { engineUi } from '@/web/engineUi'
import type { CuttingEdition } from './editions'

interface UncutPreviewDeps {
  edition: CuttingEdition
  /** The car's pictures are looked at whole, with tiles or without. */
  isWhole: boolean
  editor(): InteriorEditor
  container(): HTMLElement
  cutting: { isCutting: { value: boolean }; cutPhoto(): void }
}

const hasTiles = ({ cube_zip }: ProductColor) => Number(cube_zip) !== 0

/** What becomes of a view that was marked: its tiles are shown, it is shown uncut, or it is cut at once. */
export function useUncutPreview({ edition, isWhole, editor, container, cutting }: UncutPreviewDeps) {
  const isUncut = ref(false)
  /** Whether the picture that the page last showed by itself had tiles. */
  let beganWithTiles = false
  let opening: Promise<UnrolledView> | undefined
  let isLeft = false

  function uncutPicture(): UnrolledPicture | undefined {
    const { scheme, viewpoint } = editor().tree
    const { image_path, image } = scheme?.productColor?.[0]?.productColorImage?.[viewpoint] ?? {}
    if (isWhole && image_path && !image_path.includes('.zip')) return { whole: cdnAddress(image_path) }
    const folder = image && cdnAddress(folders.unrolled(image))
    return folder
      ? { lowRes: `${folder}vague.jpg`, slice: (number) => `${folder}vr_${number}.jpg` }
      : undefined
  }

  async function showUncut() {
    const picture = uncutPicture()
    editor().panorama.clear()
    const close = ui.showLoading('加载中')
    try {
      // Only cars that nobody has cut need it.
      opening ??= import('@/engine/panorama/unrolled').then(({ createUnrolledView }) =>
        createUnrolledView(container(), engineUi()),
      )
      const end = picture ? await (await opening).show(picture) : 'missing'
      if (end === 'missing' && !isLeft) ui.toast(NO_PICTURE)
      isUncut.value = end !== 'missing'
    } catch (error) {
      console.error(error)
      opening = undefined
      if (!isLeft) ui.toast(NO_PICTURE)
    } finally {
      close()
    }
  }

  onUnmounted(() => {
    isLeft = true
    void opening?.then((view) => view.dispose())
  })

  return {
    isUncut,
    takes(isChosen: boolean): boolean {
      if (cutting.isCutting.value) return true
      const color = editor().tree.scheme?.productColor?.[0]
      if (!color) return false
      const isTiled = hasTiles(color)
      if (!isChosen) beganWithTiles = isTiled
      if (isChosen && !isWhole && !(isTiled && (beganWithTiles || !edition.showsUncut))) {
        cutting.cutPhoto()
        return true
      }
      if (isChosen ? !isWhole : isTiled || !edition.showsUncut) {
        isUncut.value = false
        return false
      }
      void showUncut()
      return true
    },
  }
}
