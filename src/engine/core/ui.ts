/** What an engine tells the user, through whatever overlays and toasts its page has. */
export interface EngineUi {
  /** Covers the page while something loads. The result takes exactly this cover away. */
  busy(title: string): () => void
  progress(action: string, percent: string): void
  endProgress(): void
  toast(text: string, ms?: number): void
}
