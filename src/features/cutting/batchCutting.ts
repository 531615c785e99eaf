import { ref } from 'vue'
import type { EditorUi } from '@/editor/ui'
import { archiveTitle } from '@/net/post'

/** Where a panorama is in the menus: its index at each level, the outermost level first. */
export type CutPosition = number[]

/** Moves on by one entry at the innermost level that has more, and to the first entry at the levels below it. */
function nextCut(position: CutPosition, counts: number[]): CutPosition | undefined {
  const level = position.findLastIndex((at, i) => at + 1 < counts[i]!)
  return level < 0 ? undefined : position.map((at, i) => (i < level ? at : i === level ? at + 1 : 0))
}

/** A panorama to cut. */
export interface UncutPanorama {
  product_id: number | string
  color_id: number | string
}

interface BatchCuttingDeps<Marked extends UncutPanorama> {
  ui: Pick<EditorUi, 'showLoading' | 'toast'>
  /** Returns undefined if the selected entry has no panorama to cut. */
  cut(marked: Marked): Promise<{ ok: true; archive: Blob } | { ok: false }> | undefined
  /** Returns the server's message, or undefined if the upload failed; an error message has been shown then. */
  upload(archive: Blob, query: object): Promise<string | undefined>
  marked(): Marked | undefined
  /** Position of the selected entry, even if that has no panorama. */
  position(): CutPosition
  /** Number of entries in the open list of each level. */
  counts(): number[]
  /** Selects another entry. Returns false if that failed. */
  mark(position: CutPosition): Promise<boolean>
}

/** Cuts panoramas and uploads them: only the selected one, or this one and all that follow. */
export function useBatchCutting<Marked extends UncutPanorama>(deps: BatchCuttingDeps<Marked>) {
  const { ui, cut, upload, marked, position, counts, mark } = deps
  const isCutting = ref(false)
  const isCuttingAll = ref(false)
  /** The batch has reached the last entry. */
  const isDone = ref(false)
  let isPageClosed = false

  /** Cuts and uploads one panorama. Returns false if the batch must stop. */
  async function cutOne(panorama: Marked): Promise<boolean> {
    const cutting = cut(panorama)
    if (!cutting) {
      ui.toast('该方案没有vr图')
      return true
    }
    const result = await cutting
    if (!result.ok || isPageClosed) return false
    const close = ui.showLoading('上传中')
    const { product_id, color_id } = panorama
    const message = await upload(result.archive, { product_id, color_id, title: archiveTitle() }).finally(
      close,
    )
    if (message) ui.toast(message)
    return message !== undefined
  }

  /** Selects the next entry with a panorama. Returns undefined if there is none, or if the batch was stopped. */
  async function markNext(): Promise<Marked | undefined> {
    for (let next = nextCut(position(), counts()); next; next = nextCut(position(), counts())) {
      if (!(await mark(next)) || !isCuttingAll.value || isPageClosed) return
      const found = marked()
      if (found) return found
    }
    isDone.value = true
  }

  async function start() {
    if (isCutting.value) return
    let panorama = marked()
    if (!panorama) return ui.toast('请选择方案', 2000)
    isCutting.value = true
    isDone.value = false
    try {
      while (panorama && (await cutOne(panorama)) && isCuttingAll.value && !isPageClosed)
        panorama = await markNext()
    } finally {
      isCutting.value = false
    }
  }

  return {
    isCutting,
    isDone,
    start,
    startAll() {
      if (!isCutting.value && marked()) isCuttingAll.value = true
      return start()
    },
    /** Stops the batch after the current panorama, which is still uploaded. */
    pause: () => void (isCuttingAll.value = false),
    /**
     * Returns undefined if a newly selected entry is to be shown. Otherwise returns a function that cuts it, unless a cut
     * is running.
     */
    cutHandler: () => (isCuttingAll.value || isCutting.value ? () => void start() : undefined),
    /** Call this when the page closes. */
    dispose: () => void (isPageClosed = true),
  }
}
