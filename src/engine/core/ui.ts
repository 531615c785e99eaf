/** What an engine tells the user, through whatever overlays and toasts its page has. */
export interface EngineUi {
  /** Covers the page while something loads. The result takes exactly this cover away. */
  showLoading(title: string): () => void
  progress(action: string, percent: string): void
  endProgress(): void
  /** How far a car model is. The result takes the cover away, unless a later model has it. */
  modelProgress(percent: string): () => void
  /** Stays until it was read. */
  tell(title: string, text: string): void
  toast(text: string, ms?: number): void
  /** Stands over the page, which can be used, until staff tap "重试" or the result takes it away. */
  offerRetry(text: string, retry: () => void): () => void
}
