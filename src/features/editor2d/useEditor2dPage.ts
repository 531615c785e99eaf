import { computed, ref } from 'vue'
import { type LookRecord, type ShareAction, type ShareFlowOptions, useShareFlow } from '@/features/share/flow'
import { navigateBack, pageOverlays } from '@/kit'
import { isFactory } from '@/app/account'
import type { CacheType } from '@/app/files'
import { useEditorUi } from '@/app/editorUi'
import type { PlanContext } from './editorContext'
import { imageDownloader } from './imageDownloader'
import { lookActions } from './lookActions'
import type { CarOptions } from './useCar'
import { usePlanTiles } from './usePlanTiles'
import type { PlansOptions } from './usePlans'
import type { Failure } from '@/editor/ui'
import { type FrameOptions, useEditor2dFrame } from './useEditor2dFrame'
import type { useEditor2dBase } from './useEditor2dBase'

/** Functions that the page passes to its editor. */
type PageHooks = Pick<PlanContext, 'ui' | 'downloadImage' | 'onLookChange'> &
  Pick<CarOptions, 'onRefused'> &
  Pick<PlansOptions, 'preparePlanList'>
export type Editor2d = Pick<ReturnType<typeof useEditor2dBase>, 'car' | 'plans' | 'taps' | 'settled'>

interface Page<Editor extends Editor2d> {
  /** Folder of the device's file cache that holds the pictures. */
  cacheType: CacheType
  /** Type id of the shop's own prices. Without it the catalogue's prices are shown. */
  priceType?: number
  share: ShareFlowOptions
  /** If the list of shapes is refused, the page shows a retry view. Otherwise it shows a dialog and closes. */
  staysWhenRefused?: boolean
  open(hooks: PageHooks): Editor
  frame(editor: Editor): Omit<FrameOptions, 'ui' | 'hasPicture'>
  /** Replaces the preview of the list, for editors where staff choose between several lists first. */
  openList?(): void
  /** Returns the share content of the current look. The look must be read before the first `await`. */
  record(editor: Editor, action: ShareAction, signal: AbortSignal): LookRecord | Promise<LookRecord>
}

/** The page around every 2D editor: account, prices, menus and sharing. */
export function useEditor2dPage<Editor extends Editor2d>(page: Page<Editor>) {
  const ui = useEditorUi()
  const planTiles = usePlanTiles({
    priceType: page.priceType,
    applied() {
      const { plan, category } = editor.plans
      return plan && { plan, shape: category!.of ?? editor.car.shape! }
    },
    onPrice: () => share.reset(),
  })
  const { showModal } = pageOverlays()
  /** The server refused the list of shapes, so there is nothing to choose from. */
  const isRefused = ref(false)
  const editor = page.open({
    ui,
    downloadImage: imageDownloader(ui, page.cacheType),
    async onRefused(content) {
      isRefused.value = true
      if (page.staysWhenRefused) return content && ui.toast(content, 2000)
      if (await showModal({ title: '提示', content, showCancel: false })) void navigateBack()
    },
    onLookChange: () => share.reset(),
    preparePlanList: planTiles.prepare,
  })
  const share = useShareFlow(page.share, {
    isReady: async (signal) => (await editor.settled()) && (await planTiles.isPriceLoaded({ signal })),
    record: (action, signal) => page.record(editor, action, signal),
  })
  const frame = useEditor2dFrame({ ui, hasPicture: () => !!editor.car.photo, ...page.frame(editor) })

  async function start() {
    isRefused.value = false
    await frame.start()
    await editor.car.start()
  }
  void start()

  return {
    editor,
    planTiles,
    share,
    frame,
    start,
    more: lookActions({ share, frame, openList: page.openList }),
    /** Reason for the retry view. Undefined while there is something to choose from. */
    failure: computed((): Failure | undefined => {
      if (frame.isUnanswered) return { reason: 'lost' }
      return isRefused.value ? { reason: 'refused' } : editor.car.failure
    }),
    /** Only factory accounts may change prices. */
    canPrice: computed(() => !!frame.account && isFactory(frame.account) === 1),
  }
}
export type Editor2dPage<Editor extends Editor2d = Editor2d> = ReturnType<typeof useEditor2dPage<Editor>>
