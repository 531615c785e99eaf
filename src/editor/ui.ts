/** Overlays and words, as the editors ask for them. Every overlay takes all taps and is closed by whoever opened it. */
export interface EditorUi {
  busy(title: string, look?: 'plain' | 'dark'): () => void
  progress(action: string): () => void
  toast(text: string, ms?: number): void
  /** True when staff confirm. */
  ask(question: { title: string; content: string; enter?: string }): Promise<boolean>
}

/** Why a view is empty: there is nothing to show, or it didn't come and can be asked for again. */
export type Trouble = { nothing: string } | { why: 'refused' | 'lost' }
