/** Overlays and messages that the page provides for an engine. */
export interface EngineUi {
  /**
   * Opens a loading overlay that blocks the page. Returns a function that closes this one only. With `cancel`, the back
   * key calls that function. `variant` is only there so that editors can pass their own function.
   */
  showLoading(title: string, variant?: 'plain', cancel?: () => void): () => void
  progress(action: string, percent: string): void
  endProgress(): void
  /** Shows the progress of a car model's download. Returns a function that closes the overlay, unless a later model uses it. */
  modelProgress(percent: string): () => void
  /** Shows a message that stays until it is confirmed. */
  tell(title: string, text: string): void
  toast(text: string, ms?: number): void
  /**
   * Shows a message with "重试" that doesn't block the page. It stays until the promise of `retry` has settled, or until the
   * returned function is called.
   */
  offerRetry(text: string, retry: () => Promise<unknown>): () => void
}
