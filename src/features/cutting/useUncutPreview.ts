/*
 * Decides for each selected view whether the editor shows its tiles, an uncut picture is shown in
 * their place, or the view is cut. The editor calls interceptView, and true means that the view
 * has been taken over. Uncut pictures go through showUncut, which loads the viewer once and keeps
 * its promise for later views and for disposal. isUncut tells the page which of the two is
 * visible.
 */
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
  /** Show each view that staff choose as one uncut picture, even if it has tiles. */
  isWhole: boolean
  editor(): InteriorEditor
  container(): HTMLElement
  cutting: { isCutting: { value: boolean }; cutPhoto(): void }
}

/**
 * Only a value that converts to 0, such as 0, "0" or null, means no tiles. An undefined value
 * becomes NaN and counts as tiled.
 */
const hasTiles = ({ cube_zip }: ProductColor) => Number(cube_zip) !== 0

/** Decides what happens with a selected view: show its tiles, show it uncut, or cut it. */
export function useUncutPreview({ edition, isWhole, editor, container, cutting }: UncutPreviewDeps) {
  const isUncut = ref(false)
  /** Whether the picture that the page last showed by itself had tiles. */
  let lastOpenedHadTiles = false
  let opening: Promise<UnrolledView> | undefined
  let isPageClosed = false

  // A whole picture is used only in whole mode and if the path isn't a zip archive. Otherwise the
  // folder derived from image supplies a blurred preview and numbered slices; without image there
  // is nothing to show.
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
    const closeLoading = ui.showLoading('加载中')
    try {
      // Load the viewer on demand, because only uncut panoramas need it.
      opening ??= import('@/engine/panorama/unrolled').then(({ createUnrolledView }) =>
        createUnrolledView(container(), engineUi()),
      )
      const result = picture ? await (await opening).show(picture) : 'missing'
      if (result === 'missing' && !isPageClosed) ui.toast(NO_PICTURE)
      isUncut.value = result !== 'missing'
    } catch (error) {
      console.error(error)
      // A failed import would otherwise stay stored and fail every later view; now the next view
      // loads the viewer again.
      opening = undefined
      if (!isPageClosed) ui.toast(NO_PICTURE)
    } finally {
      closeLoading()
    }
  }

  // The viewer may still be loading, so disposal waits for the same promise.
  onUnmounted(() => {
    isPageClosed = true
    void opening?.then((view) => view.dispose())
  })

  return {
    isUncut,
    // While a batch runs, every view is taken. If the page opened on a view without tiles in an
    // edition that shows uncut pictures, a chosen view is cut even if it has tiles; had the page
    // opened on tiles, the same view would be shown.
    interceptView(isChosen: boolean): boolean {
      if (cutting.isCutting.value) return true
      const color = editor().tree.scheme?.productColor?.[0]
      if (!color) return false
      const isTiled = hasTiles(color)
      if (!isChosen) lastOpenedHadTiles = isTiled
      if (isChosen && !isWhole && !(isTiled && (lastOpenedHadTiles || !edition.showsUncut))) {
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
