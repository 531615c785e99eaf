import { nextTick, onScopeDispose, shallowReactive } from 'vue'
import { type OrderOptions, useOrderFlow } from '@/features/order/useOrderFlow'
import { getSystemInfoSync, navigateTo, pageOverlays } from '@/kit'
import { shares } from '../app/appShares'
import { LIST_CAPTURE, storeCapture } from '../app/capture'
import { drawListPicture } from '../app/drawCommands'
import { loadPicture } from '../app/pictures'
import { storedShare } from '../app/storedShare'
import { type OverlayTask, useOverlayTask } from '../app/useOverlayTask'
import type { EditorShareContent } from '../content'
import { unwrap } from '../service'
import { canvasSizeFor, layOutEditorList } from './listLayout'
import { mergePictures } from './mergedPicture'
import type { LookOnScreen, ShareAction, ShareRoadOptions } from './types'

/** What was made for one look. A changed look starts with a new one, so that nothing of the old reaches it. */
const newLook = () => ({ share: storedShare(), merge_img: '', list_path: '' })

/** Written into the record before its list is made, for whoever reads the share. */
const FLAGS = {
  1: {
    share: { listShow: false },
    list: { is_list: true, listShow: true },
    order: { listShow: false },
  },
  2: {
    share: { listHide: true },
    list: { listTrun: true, listHide: false },
    order: { listHide: true },
  },
} as const

export function useShareFlow(options: ShareRoadOptions, onScreen: LookOnScreen) {
  const { kitType, generation } = options
  const size = canvasSizeFor(getSystemInfoSync().system)
  const { showToast } = pageOverlays()
  const { runTask, isRunning, stop } = useOverlayTask()
  const order = options.order === 'none' ? undefined : useOrderFlow({ mode: options.order } as OrderOptions)

  const view = shallowReactive({
    preview: undefined as EditorShareContent | undefined,
    /** The scan code on show. */
    scanCode: '',
    /** A list that is laid out beside the screen, to be captured. */
    sheet: undefined as { look: EditorShareContent; scanCode: string } | undefined,
    sheetElement: undefined as HTMLElement | undefined,
  })
  let look = newLook()
  let previewed = look

  /** The record of this step, and what was made of its look: both of one moment. Nothing when staff were told why. */
  async function recordFor(action: ShareAction, signal: AbortSignal) {
    if (view.preview && generation === 1) return { record: view.preview, own: previewed }
    if (!(await onScreen.isReady(signal))) return undefined
    signal.throwIfAborted()
    const own = look
    const built = await onScreen.record(action, signal)
    signal.throwIfAborted()
    if (!built.ok) {
      if (built.text) showToast({ title: built.text, durationMs: built.durationMs ?? 2000 })
      return undefined
    }
    const record: EditorShareContent = { ...built.record }
    const { share_id } = own.share
    if (generation === 2 && share_id) {
      record.share_id = Number(share_id)
      if (own.list_path) record.list_path = own.list_path
    }
    return { record, own }
  }

  async function start(action: ShareAction): Promise<void> {
    if (isRunning.value) return
    let step: Awaited<ReturnType<typeof recordFor>>
    let code = ''
    const isMade = await runTask('加载中', async (work) => {
      step = await recordFor(action, work.signal)
      if (!step || action === 'preview') return
      const { record, own } = step
      if (!own.merge_img) {
        const picture = await mergePictures(record, kitType, size, work)
        work.signal.throwIfAborted()
        own.merge_img = unwrap(await shares.uploadPicture(picture))
        work.signal.throwIfAborted()
      }
      record.merge_img = own.merge_img
      // A package without an inventory is shared without a list.
      const needsList =
        action === 'list' || (!record.list_path && !(action === 'share' && record.planList === ''))
      if (needsList) code = await makeList(Object.assign(record, FLAGS[generation][action]), own, work)
      if (action === 'share') await showCode(record, own, work)
    })
    if (!isMade || !step) return
    const { record, own } = step
    if (action === 'preview') {
      previewed = own
      view.preview = record
    }
    if (action === 'list') {
      const { list_path: image_path } = record
      await navigateTo('/pages/v2/orderList', { image_path, share_id: own.share.share_id, qrodeImg: code })
    }
    if (action === 'order') await order?.makeOrder(own.share.share_id)
  }

  /** Stores the look with the picture of its list; the answer is the scan code's address, where it has one. */
  async function makeList(record: EditorShareContent, own: typeof look, work: OverlayTask): Promise<string> {
    const { setMessage, signal } = work
    setMessage(generation === 1 ? '正在保存配置...' : '保存数据中')
    const share = generation === 1 ? storedShare() : own.share
    await store(share, record, generation === 1 && record.planList === undefined)
    signal.throwIfAborted()
    const { address, code } = await (generation === 1 ? captureList : drawList)(record, share, signal)
    signal.throwIfAborted()
    await share.keepList(address, record, signal)
    own.share = share
    own.list_path = address
    return code
  }

  const store = (share: typeof look.share, content: EditorShareContent, tellsDiy = false) =>
    share.store({
      product_id: content.product_id,
      plan_id: content.plan_id,
      content,
      ...(tellsDiy && { is_diy: content.type === 'diy' ? 1 : 0 }),
    })

  async function drawList(record: EditorShareContent, share: typeof look.share, signal: AbortSignal) {
    const [picture, scanCode] = await Promise.all([
      loadPicture(record.merge_img!),
      share.getQrcode().then(loadPicture),
    ])
    const list = layOutEditorList(record, kitType, picture, size)
    const drawn = await drawListPicture(list, { look: picture, scanCode })
    signal.throwIfAborted()
    return { address: unwrap(await shares.uploadPicture(drawn)), code: 'false' }
  }

  async function captureList(record: EditorShareContent, share: typeof look.share, signal: AbortSignal) {
    const drawn = await share.getQrcode()
    signal.throwIfAborted()
    const code = unwrap(await shares.storePicture(drawn))
    signal.throwIfAborted()
    const sheet = (view.sheet = { look: record, scanCode: code })
    try {
      await nextTick()
      return { address: await storeCapture(view.sheetElement!, LIST_CAPTURE, signal), code }
    } finally {
      // A share that was ended may still be capturing while the next one shows its own sheet.
      if (view.sheet === sheet) view.sheet = undefined
    }
  }

  /** Shows the share's scan code. The first generation stores a share of its own for it. */
  async function showCode(record: EditorShareContent, own: typeof look, { setMessage, signal }: OverlayTask) {
    setMessage('')
    const share = generation === 1 ? storedShare() : own.share
    const id = await store(share, record)
    signal.throwIfAborted()
    const code = unwrap(await shares.scanCode(id))
    signal.throwIfAborted()
    view.scanCode = code
  }

  const reset = () => void (look = newLook())

  function closePreview() {
    view.preview = undefined
    order?.leave()
  }

  /** Closes what lies on top; false when nothing is open. */
  function back(): boolean {
    if (isRunning.value) stop()
    else if (order?.memberQrcode.value) order.closeWayPopup()
    else if (order?.orderShow.value) order.closeOrderPopup()
    else if (order?.payTypeShow.value) order.closeChooser()
    else if (view.scanCode) view.scanCode = ''
    else if (view.preview) closePreview()
    else return false
    return true
  }

  function end() {
    stop()
    view.preview = undefined
    view.scanCode = ''
  }
  onScopeDispose(end)

  return {
    /** Settles when the step is over: done, failed (staff have been told) or closed. */
    start,
    /** The look has changed: its picture, list, share and order are no longer its own. */
    reset,
    back,
    /** The list that was looked at is closed. */
    leave: () => order?.leave(),
    options,
    view,
    isRunning,
    order,
  }
}

export type ShareFlow = ReturnType<typeof useShareFlow>
