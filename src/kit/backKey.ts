/**
 * The browser's back button serves as the device's back key. The page stack is kept in memory; the browser's history only
 * gets dummy entries, so that a back press doesn't leave the app: one for each open page, and one more.
 *
 * There is one entry per page, not a single one that is added again after each press, because browsers skip entries that
 * were added without a user gesture. Opening a page is such a gesture. After two presses without a touch between them, for
 * example when the first one closed a dialog, the browser skips an entry; the additional one keeps it in the app.
 */
const MARK = 'kitMark'

let historyIndex = 0

const indexOf = (state: unknown) => Number((state as Record<string, unknown> | null)?.[MARK] ?? 0)

export function pushHistoryEntries(openPages: number): void {
  while (historyIndex <= openPages) history.pushState({ [MARK]: ++historyIndex }, '')
}

/** Goes back to the page that the browser showed before the app. */
export function leaveHistory(): void {
  history.go(-historyIndex - 1)
}

export function watchBackKey(onBack: () => void): void {
  historyIndex = indexOf(history.state)
  window.addEventListener('popstate', (event) => {
    const before = historyIndex
    historyIndex = indexOf(event.state)
    if (historyIndex < before) onBack()
  })
}
