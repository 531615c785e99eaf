import { computed, ref } from 'vue'
import { type LookRecord, type ShareAction, type ShareRoadOptions, useShareFlow } from '@/features/share/flow'
import { navigateBack, pageOverlays } from '@/kit'
import { cdnAddress } from '@/net/address'
import { isFactory } from '@/app/account'
import { type CacheType, getLocalUrl } from '@/app/files'
import { useEditorUi } from '@/app/editorUi'
import type { PlanContext } from './editorContext'
import { lookActions } from './lookActions'
import type { CarOptions } from './useCar'
import { usePlanTiles } from './usePlanTiles'
import type { PlansOptions } from './usePlans'
import type { Failure } from '@/editor/ui'
import { type FrameOptions, useEditor2dFrame } from './useEditor2dFrame'
import type { useEditor2dBase } from './useEditor2dBase'

/** What the page gives its editor. */
type Given = Pick<PlanContext, 'ui' | 'saved' | 'onLook'> &
  Pick<CarOptions, 'refused'> &
  Pick<PlansOptions, 'preparePlanList'>
export type StillEditor = Pick<ReturnType<typeof useEditor2dBase>, 'car' | 'plans' | 'taps' | 'settled'>

interface Page<Editor extends StillEditor> {
  /** Under which its pictures are filed on the device. */
  cacheType: CacheType
  /** Of the shop's own prices; without it the catalogue's count. */
  priceType?: number
  share: ShareRoadOptions
  /** A refusal is told on the page, which can ask again; else it leads back. */
  staysWhenRefused?: boolean
  open(given: Given): Editor
  frame(editor: Editor): Omit<FrameOptions, 'ui' | 'hasPicture'>
  /** In place of the preview: another list may have to be chosen first. */
  openList?(): void
  /** The look on screen, as it is shared. It is read at once. */
  record(editor: Editor, action: ShareAction, signal: AbortSignal): LookRecord | Promise<LookRecord>
}

/** The page around every editor on still pictures: account, prices, menus, and the look's way to the customer. */
export function useEditor2dPage<Editor extends StillEditor>(page: Page<Editor>) {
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
  /** Without what was refused there is nothing to choose from. */
  const isRefused = ref(false)
  const editor = page.open({
    ui,
    saved: (path) => getLocalUrl(cdnAddress(path), page.cacheType),
    async refused(content) {
      isRefused.value = true
      if (page.staysWhenRefused) return content && ui.toast(content, 2000)
      if (await showModal({ title: '提示', content, showCancel: false })) void navigateBack()
    },
    onLook: () => share.reset(),
    preparePlanList: planTiles.prepare,
  })
  const share = useShareFlow(page.share, {
    isReady: async (signal) => (await editor.settled()) && (await planTiles.isKnown({ signal })),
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
    /** Why there is nothing to choose from. */
    failure: computed((): Failure | undefined => {
      if (frame.isUnanswered) return { reason: 'lost' }
      return isRefused.value ? { reason: 'refused' } : editor.car.failure
    }),
    /** Others read the prices only. */
    canPrice: computed(() => !!frame.account && isFactory(frame.account) === 1),
  }
}
export type Editor2dPage<Editor extends StillEditor = StillEditor> = ReturnType<
  typeof useEditor2dPage<Editor>
>
