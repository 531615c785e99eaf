import type { EditorShareContent, KitType } from '../content'

/**
 * The road that a still-picture editor's look takes: merged picture, list, preview, scan code on a customer's phone,
 * order. An editor hands in one row of options and the record of the look on screen; `useShareRoad` walks the road
 * and `ShareRoad.vue` shows its dialogs over the editor.
 */
export interface ShareRoadOptions {
  kitType: KitType
  /** How the merged picture lays out the layers, where it differs from `kitType`. */
  mergeType?: KitType
  /**
   * 1: a record is built for preview and share, and reused for list and order. 2: it is built every time, and what
   * was already made for the look is copied in.
   */
  generation: 1 | 2
  order: 'chooser' | 'offlineApp' | 'none'
  hasPreview: boolean
  /** A tap beside the dialog closes it. */
  closesByMask: boolean
  /** Which dialogs bring a way back of their own. */
  backArrow: { dialog: boolean; preview: boolean }
  /** Runs before the preview opens. */
  beforePreview?: () => Promise<void>
}

/** The steps that staff start. */
export type ShareAction = 'preview' | 'share' | 'list' | 'order'

/** The record of the look on screen, or why there is nothing to share: shown to staff, with its time. */
export type LookRecord =
  { ok: true; record: EditorShareContent } | { ok: false; text: string; durationMs?: number }

export interface ShareRoad {
  /** Settles when the step is over: done, failed (staff have been told) or closed. */
  start(action: ShareAction): Promise<void>
  /** The look has changed: its picture, list, share and order are no longer its own. */
  reset(): void
  /** Closes the topmost dialog of the road; false when none is open. */
  back(): boolean
  /** Ends whatever runs, as when the page is left. */
  end(): void
}

export type UseShareRoad = (
  options: ShareRoadOptions,
  buildRecord: (action: ShareAction) => LookRecord,
) => ShareRoad
