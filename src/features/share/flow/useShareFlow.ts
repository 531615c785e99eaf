import { nextTick, onScopeDispose, shallowReactive } from 'vue'
import { useOrderFlow } from '@/features/order/useOrderFlow'
import { getSystemInfoSync, navigateTo, pageOverlays } from '@/kit'
import { shares } from '../app/appShares'
import { LIST_CAPTURE, captureAndUpload } from '../app/capture'
import { drawListPicture } from '../app/drawCommands'
import { loadImage } from '../app/pictures'
import { storedShare } from '../app/storedShare'
import { type OverlayTask, useOverlayTask } from '../app/useOverlayTask'
import type { EditorShareContent } from '../content'
import { unwrap } from '../service'
import { canvasSizeFor, layOutEditorList } from './listLayout'
import { mergePictures } from './mergedPicture'
import type { LookSource, ShareAction, ShareFlowOptions } from './types'

/** What the server has stored for one look. Each look gets its own object, so that late responses can't mix them up. */
const newStoredLook = () => ({ share: storedShare(), merge_img: '', list_path: '' })

/** Flags that are written into the record before its list is created. The pages that show a share read them. */
const LIST_FLAGS = {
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

export function useShareFlow(options: ShareFlowOptions, lookSource: LookSource) {
  const { kitType, generation } = options
  const size = canvasSizeFor(getSystemInfoSync().system)
  const { showToast } = pageOverlays()
  const { runTask, isRunning, stop } = useOverlayTask()
  const order = options.order === 'none' ? undefined : useOrderFlow({ mode: options.order, hasCancel: true })

  const view = shallowReactive({
    preview: undefined as EditorShareContent | undefined,
    /** Image of the open scan code, otherwise empty. */
    scanCode: '',
    /** A list that is rendered outside the screen, to be captured as a picture. */
    hiddenList: undefined as { look: EditorShareContent; scanCode: string } | undefined,
    hiddenListElement: undefined as HTMLElement | undefined,
  })
  let currentLook = newStoredLook()
  let previewedLook = currentLook

  /**
   * Returns the record for a step, and what is stored for the same look. Returns undefined if there is nothing to share;
   * a message has been shown then.
   */
  async function recordFor(action: ShareAction, signal: AbortSignal) {
    if (view.preview && generation === 1) return { record: view.preview, stored: previewedLook }
    if (!(await lookSource.isReady(signal))) return undefined
    signal.throwIfAborted()
    const stored = currentLook
    const lookRecord = await lookSource.record(action, signal)
    signal.throwIfAborted()
    if (!lookRecord.ok) {
      if (lookRecord.text) showToast({ title: lookRecord.text, durationMs: lookRecord.durationMs ?? 2000 })
      return undefined
    }
    const record: EditorShareContent = { ...lookRecord.record }
    const { share_id } = stored.share
    if (generation === 2 && share_id) {
      record.share_id = Number(share_id)
      if (stored.list_path) record.list_path = stored.list_path
    }
    return { record, stored }
  }

  async function start(action: ShareAction): Promise<void> {
    if (isRunning.value) return
    let prepared: Awaited<ReturnType<typeof recordFor>>
    const isDone = await runTask('加载中', async (task) => {
      prepared = await recordFor(action, task.signal)
      if (!prepared || action === 'preview') return
      const { record, stored } = prepared
      if (!stored.merge_img) {
        const picture = await mergePictures(record, kitType, size, task)
        task.signal.throwIfAborted()
        stored.merge_img = unwrap(await shares.uploadPicture(picture))
        task.signal.throwIfAborted()
      }
      record.merge_img = stored.merge_img
      // A package with an empty plan list is shared without a list.
      const needsList =
        action === 'list' || (!record.list_path && !(action === 'share' && record.planList === ''))
      const qrodeImg =
        needsList && (await createList(Object.assign(record, LIST_FLAGS[generation][action]), stored, task))
      task.signal.throwIfAborted()
      if (action === 'share') await showCode(record, stored, task)
      // Part of the task, so that a second tap can't start another one while the page is opening.
      if (action === 'list') {
        const { list_path: image_path } = record
        await navigateTo('/pages/v2/orderList', { image_path, share_id: stored.share.share_id, qrodeImg })
      }
    })
    if (!isDone || !prepared) return
    const { record, stored } = prepared
    if (action === 'preview') {
      previewedLook = stored
      view.preview = record
    }
    if (action === 'order') await order?.makeOrder(stored.share.share_id)
  }

  /** Stores the look and the picture of its list. Returns the scan code's address, or 'false' if none was uploaded. */
  async function createList(
    record: EditorShareContent,
    stored: typeof currentLook,
    task: OverlayTask,
  ): Promise<string> {
    const { setMessage, signal } = task
    setMessage(generation === 1 ? '正在保存配置...' : '保存数据中')
    const share = generation === 1 ? storedShare() : stored.share
    await store(share, record, generation === 1 && record.planList === undefined)
    signal.throwIfAborted()
    const { address, code } = await (generation === 1 ? captureList : drawList)(record, share, signal)
    signal.throwIfAborted()
    await share.saveListPicture(address, record, signal)
    stored.share = share
    stored.list_path = address
    return code
  }

  const store = (share: typeof currentLook.share, content: EditorShareContent, sendsIsDiy = false) =>
    share.store({
      product_id: content.product_id,
      plan_id: content.plan_id,
      content,
      ...(sendsIsDiy && { is_diy: content.type === 'diy' ? 1 : 0 }),
    })

  async function drawList(record: EditorShareContent, share: typeof currentLook.share, signal: AbortSignal) {
    const [picture, scanCode] = await Promise.all([
      loadImage(record.merge_img!),
      share.getQrcode().then(loadImage),
    ])
    const list = layOutEditorList(record, kitType, picture, size)
    const listPicture = await drawListPicture(list, { look: picture, scanCode })
    signal.throwIfAborted()
    return { address: unwrap(await shares.uploadPicture(listPicture)), code: 'false' }
  }

  async function captureList(
    record: EditorShareContent,
    share: typeof currentLook.share,
    signal: AbortSignal,
  ) {
    const codeImage = await share.getQrcode()
    signal.throwIfAborted()
    const code = unwrap(await shares.storePicture(codeImage))
    signal.throwIfAborted()
    const hiddenList = (view.hiddenList = { look: record, scanCode: code })
    try {
      await nextTick()
      return { address: await captureAndUpload(view.hiddenListElement!, LIST_CAPTURE, signal), code }
    } finally {
      // A cancelled share may still be capturing while the next one already shows its own list.
      if (view.hiddenList === hiddenList) view.hiddenList = undefined
    }
  }

  /** Shows the share's scan code. In the first generation it belongs to a separate share. */
  async function showCode(
    record: EditorShareContent,
    stored: typeof currentLook,
    { setMessage, signal }: OverlayTask,
  ) {
    setMessage('')
    const share = generation === 1 ? storedShare() : stored.share
    const id = await store(share, record)
    signal.throwIfAborted()
    const code = unwrap(await shares.scanCode(id))
    signal.throwIfAborted()
    view.scanCode = code
  }

  const reset = () => void (currentLook = newStoredLook())

  /** Stops the running step or closes the topmost dialog. Returns false if there is nothing to close. */
  function back(): boolean {
    if (isRunning.value) stop()
    else if (order?.memberQrcode.value) order.closeWayPopup()
    else if (order?.orderShow.value) order.closeOrderPopup()
    else if (order?.payTypeShow.value) order.closeChooser()
    else if (view.scanCode) view.scanCode = ''
    else if (view.preview) view.preview = undefined
    else return false
    return true
  }

  function stopAndClose() {
    stop()
    view.preview = undefined
    view.scanCode = ''
  }
  onScopeDispose(stopAndClose)

  return {
    /** Resolves when the step has finished, failed (an error message has been shown) or was cancelled. */
    start,
    /** Call this after each change of the look. The next step then creates a new picture, list and share. */
    reset,
    back,
    options,
    view,
    isRunning,
    order,
  }
}

export type ShareFlow = ReturnType<typeof useShareFlow>
