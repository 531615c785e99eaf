import type { EditorShareContent, KitType } from '../content'

/**
 * The share flow of the 2D editors: preview, list picture, scan code and order of a look. An editor passes its options
 * and access to the look on screen; `ShareFlow.vue` shows the dialogs over the editor:
 *
 *     const share = useShareFlow({ kitType: KitType.seat, generation: 1, order: 'chooser' }, { isReady, record })
 *     <ShareFlow :flow="share" @back="leave" />
 */
export interface ShareFlowOptions {
  kitType: KitType
  /**
   * 1: list and order reuse the record of the open preview. 2: every step builds a new record and copies the id of the
   * share and the list picture into it, if the look has them already.
   */
  generation: 1 | 2
  order: 'chooser' | 'offlineApp' | 'none'
  /** A tap beside the scan code closes it. */
  closesOnBackdropTap?: boolean
}

/** The steps that staff can start. */
export type ShareAction = 'preview' | 'share' | 'list' | 'order'

/**
 * The record of the look on screen, or a message that says why there is nothing to share. If the record has a
 * `planList`, this HTML is shown as the list; if it is empty, the look is shared without a list.
 */
export type LookRecord =
  { ok: true; record: EditorShareContent } | { ok: false; text: string; durationMs?: number }

/** Access to the look on screen. A loading overlay is open during both calls. */
export interface LookSource {
  /** Waits for pending changes of the look. Resolves to false if staff cancelled one, or if one failed with a message. */
  isReady(signal: AbortSignal): Promise<boolean>
  /** Reads the look immediately. Its price may be requested afterwards. */
  record(action: ShareAction, signal: AbortSignal): LookRecord | Promise<LookRecord>
}
