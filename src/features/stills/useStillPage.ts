import { computed, ref } from 'vue'
import { type LookRecord, type ShareAction, type ShareRoadOptions, useShareRoad } from '@/features/share/road'
import { navigateBack, pageOverlays } from '@/kit'
import { cdnAddress } from '@/net/address'
import { isFactory } from '@/app/account'
import { type CacheType, getLocalUrl } from '@/app/files'
import { useEditorUi } from '@/app/editorUi'
import type { PlanDesk } from './desk'
import { lookActions } from './lookActions'
import type { AroundCar } from './useCar'
import { usePlanOffer } from './usePlanOffer'
import type { AroundPlans } from './usePlans'
import type { Trouble } from '@/editor/ui'
import { type FrameOptions, useStillFrame } from './useStillFrame'
import type { useStills } from './useStills'

/** What the page gives its editor. */
type Given = Pick<PlanDesk, 'ui' | 'saved' | 'onLook'> &
  Pick<AroundCar, 'refused'> &
  Pick<AroundPlans, 'beforePlans'>
export type StillEditor = Pick<ReturnType<typeof useStills>, 'car' | 'plans' | 'taps' | 'settled'>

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
export function useStillPage<Editor extends StillEditor>(page: Page<Editor>) {
  const ui = useEditorUi()
  const offer = usePlanOffer({
    priceType: page.priceType,
    worn() {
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
    beforePlans: offer.prepare,
  })
  const share = useShareRoad(page.share, {
    isReady: async (signal) => (await editor.settled()) && (await offer.isKnown({ signal })),
    record: (action, signal) => page.record(editor, action, signal),
  })
  const frame = useStillFrame({ ui, hasPicture: () => !!editor.car.photo, ...page.frame(editor) })

  async function start() {
    isRefused.value = false
    await frame.start()
    await editor.car.start()
  }
  void start()

  return {
    editor,
    offer,
    share,
    frame,
    start,
    more: lookActions({ share, frame, openList: page.openList }),
    /** Why there is nothing to choose from. */
    trouble: computed((): Trouble | undefined => {
      if (frame.isUnanswered) return { why: 'lost' }
      return isRefused.value ? { why: 'refused' } : editor.car.trouble
    }),
    /** Others read the prices only. */
    canPrice: computed(() => !!frame.account && isFactory(frame.account) === 1),
  }
}
export type StillPage<Editor extends StillEditor = StillEditor> = ReturnType<typeof useStillPage<Editor>>
