/**
 * The browser's back button is the device's back key. The page stack lives in memory, so the browser's history
 * only holds marks to step back over: at least one for each open page, and one more.
 *
 * Browsers skip marks that were set without a touch, hence one mark per opened page (a tap opens it) in place
 * of a single one that is set anew after every press. Where two presses follow each other without a touch, as when the
 * first one closed a dialog, the second one takes two marks: the spare one keeps it within the app.
 */
const MARK = 'kitMark'

let mark = 0

const markOf = (state: unknown) => Number((state as Record<string, unknown> | null)?.[MARK] ?? 0)

export function pushHistoryEntries(openPages: number): void {
  while (mark <= openPages) history.pushState({ [MARK]: ++mark }, '')
}

/** To whatever the browser showed before the app. */
export function leaveHistory(): void {
  history.go(-mark - 1)
}

export function watchBackKey(onBack: () => void): void {
  mark = markOf(history.state)
  window.addEventListener('popstate', (event) => {
    const before = mark
    mark = markOf(event.state)
    if (mark < before) onBack()
  })
}
