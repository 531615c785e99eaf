import { ref } from 'vue'
import type { EditorUi } from '@/editor/ui'
import { archiveTitle } from '@/net/post'

/** A scheme's place among what staff can choose from. */
export interface CutPlace {
  series: number
  plan: number
  scheme: number
}
/** How many stand beside it at each level. */
type Counts = Record<'series' | 'plans' | 'schemes', number>

/** The next scheme of the plan, else the next plan, else the next series; both open with their first scheme. */
export function nextCut({ series, plan, scheme }: CutPlace, counts: Counts): CutPlace | undefined {
  if (scheme + 1 < counts.schemes) return { series, plan, scheme: scheme + 1 }
  if (plan + 1 < counts.plans) return { series, plan: plan + 1, scheme: 0 }
  if (series + 1 < counts.series) return { series: series + 1, plan: 0, scheme: 0 }
}

/** What is to be cut: one panorama, or a second one with what lies on top. */
export interface Uncut {
  place: CutPlace
  product_id: number | string
  color_id: number | string
  panoramas: string[]
}

interface Around {
  ui: Pick<EditorUi, 'busy' | 'toast'>
  cut(
    panoramas: readonly [string] | readonly [string, string],
  ): Promise<{ ok: true; archive: Blob } | { ok: false }>
  /** The server's word on an archive; nothing when no answer came, which staff have been told. */
  upload(archive: Blob, query: object): Promise<string | undefined>
  /** The marked scheme. */
  marked(): Uncut | undefined
  counts(): Counts
  /** Marks another scheme; it may turn out that there is none. */
  mark(place: CutPlace): Promise<void>
}

/**
 * Cuts the panoramas of colour schemes and hands them to the server: the marked one, or from there on one after another
 * for as long as the page is open.
 */
export function useCutWalk({ ui, cut, upload, marked, counts, mark }: Around) {
  const isCutting = ref(false)
  let goesOn = false
  let isLeft = false

  /** False when nothing must follow. */
  async function cutOne({ panoramas: [first, second], product_id, color_id }: Uncut): Promise<boolean> {
    if (!first) {
      ui.toast('该方案没有vr图')
      return true
    }
    const end = await cut(second ? [first, second] : [first])
    if (!end.ok || isLeft) return false
    const close = ui.busy('上传中')
    const word = await upload(end.archive, { product_id, color_id, title: archiveTitle() }).finally(close)
    if (word) ui.toast(word)
    return word !== undefined
  }

  async function follow({ place }: Uncut): Promise<Uncut | undefined> {
    const next = nextCut(place, counts())
    if (!next) return
    await mark(next)
    const found = marked()
    const isThere =
      found && (['series', 'plan', 'scheme'] as const).every((at) => found.place[at] === next[at])
    return isThere ? found : undefined
  }

  async function start() {
    if (isCutting.value) return
    let one = marked()
    if (!one) return ui.toast('请选择方案', 2000)
    isCutting.value = true
    try {
      while (one && (await cutOne(one)) && goesOn && !isLeft) one = await follow(one)
    } finally {
      isCutting.value = false
    }
  }

  return {
    isCutting,
    start,
    startAll() {
      if (!isCutting.value && marked()) goesOn = true
      return start()
    },
    /** A scheme was marked: true when it is cut in place of being shown. */
    takes(): boolean {
      if (!goesOn && !isCutting.value) return false
      void start()
      return true
    },
    /** What is being cut is still uploaded, and nothing follows. */
    end: () => void (isLeft = true),
  }
}
