import type { EditorShareContent, KitType } from '../content'

/**
 * The road that a still-picture editor's look takes: merged picture, list, preview, scan code on a customer's phone,
 * order. An editor hands in one row of options and the look on screen; `useShareRoad` walks the road and
 * `ShareRoad.vue` shows its dialogs over the editor:
 *
 *     const share = useShareRoad({ kitType: KitType.seat, generation: 1, order: 'chooser' }, { isReady, record })
 *     <ShareRoad :road="share" @back="leave" />
 */
export interface ShareRoadOptions {
  kitType: KitType
  /**
   * 1: a record is built for preview and share, and reused for list and order of that preview. 2: it is built every
   * time, and what was already made for the look is copied in.
   */
  generation: 1 | 2
  order: 'chooser' | 'offlineApp' | 'none'
  /** A tap beside the scan code closes it. */
  closesByMask?: boolean
}

/** The steps that staff start. */
export type ShareAction = 'preview' | 'share' | 'list' | 'order'

/**
 * The record of the look on screen, or why there is nothing to share: shown to staff, with its time. A record with
 * `planList` is listed by that inventory; an empty one is shared without a list.
 */
export type LookRecord =
  { ok: true; record: EditorShareContent } | { ok: false; text: string; durationMs?: number }

/** The look that a step is made of. The page is covered until it has been read. */
export interface LookOnScreen {
  /** Waits for what is on its way. False when it came to nothing, which staff have been told. */
  isReady(signal: AbortSignal): Promise<boolean>
  /** Reads the look at once; what it costs may be asked for. */
  record(action: ShareAction, signal: AbortSignal): LookRecord | Promise<LookRecord>
}
