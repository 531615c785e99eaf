import { ref } from 'vue'
import type { EditorUi } from '@/editor/ui'
import { archiveTitle } from '@/net/post'

/** A panorama's place among what staff can choose from: its position at each level, the outermost first. */
export type CutPosition = number[]

/** What follows at the innermost level that holds more; the levels within it open with their first entry. */
function nextCut(place: CutPosition, counts: number[]): CutPosition | undefined {
  const level = place.findLastIndex((at, i) => at + 1 < counts[i]!)
  return level < 0 ? undefined : place.map((at, i) => (i < level ? at : i === level ? at + 1 : 0))
}

/** What is to be cut. */
export interface UncutPanorama {
  product_id: number | string
  color_id: number | string
}

interface BatchCuttingDeps<Marked extends UncutPanorama> {
  ui: Pick<EditorUi, 'showLoading' | 'toast'>
  /** Nothing when there is no panorama to cut. */
  cut(marked: Marked): Promise<{ ok: true; archive: Blob } | { ok: false }> | undefined
  /** The server's word on an archive that it took; nothing when it did not, which staff have been told. */
  upload(archive: Blob, query: object): Promise<string | undefined>
  marked(): Marked | undefined
  /** Where the marks stand, also on an entry that holds nothing. */
  place(): CutPosition
  /** How many entries stand beside the marked one at each level. */
  counts(): number[]
  /** Marks another entry; false when the walk can't go there. */
  mark(place: CutPosition): Promise<boolean>
}

/**
 * Cuts panoramas and hands them to the server: the marked one, or from there on one after another for as long as the
 * page is open.
 */
export function useBatchCutting<Marked extends UncutPanorama>(deps: BatchCuttingDeps<Marked>) {
  const { ui, cut, upload, marked, place, counts, mark } = deps
  const isCutting = ref(false)
  const goesOn = ref(false)
  /** Nothing is left to cut. */
  const isDone = ref(false)
  let isLeft = false

  /** False when nothing must follow. */
  async function cutOne(one: Marked): Promise<boolean> {
    const cutting = cut(one)
    if (!cutting) {
      ui.toast('该方案没有vr图')
      return true
    }
    const end = await cutting
    if (!end.ok || isLeft) return false
    const close = ui.showLoading('上传中')
    const { product_id, color_id } = one
    const word = await upload(end.archive, { product_id, color_id, title: archiveTitle() }).finally(close)
    if (word) ui.toast(word)
    return word !== undefined
  }

  /** Past entries that hold nothing. */
  async function follow(): Promise<Marked | undefined> {
    for (let next = nextCut(place(), counts()); next; next = nextCut(place(), counts())) {
      if (!(await mark(next)) || !goesOn.value || isLeft) return
      const found = marked()
      if (found) return found
    }
    isDone.value = true
  }

  async function start() {
    if (isCutting.value) return
    let one = marked()
    if (!one) return ui.toast('请选择方案', 2000)
    isCutting.value = true
    isDone.value = false
    try {
      while (one && (await cutOne(one)) && goesOn.value && !isLeft) one = await follow()
    } finally {
      isCutting.value = false
    }
  }

  return {
    isCutting,
    isDone,
    start,
    startAll() {
      if (!isCutting.value && marked()) goesOn.value = true
      return start()
    },
    /** What is being cut is still uploaded, and nothing follows. */
    pause: () => void (goesOn.value = false),
    /** What to do with an entry once it is marked, when it is cut in place of being shown. */
    takes: () => (goesOn.value || isCutting.value ? () => void start() : undefined),
    /** The page goes. */
    end: () => void (isLeft = true),
  }
}
