import { isLowestPage, onBackPress, quitOnSecondPress } from '@/kit'

const WINDOW_MS = 1000

/**
 * The first back press shows a hint, a second one within a second leaves the app. If this page was opened from another one,
 * the back key returns to that page instead.
 */
export function useDoubleBack({ goesBack = true } = {}) {
  onBackPress(() => {
    if (goesBack && !isLowestPage()) return false
    quitOnSecondPress(WINDOW_MS)
    return true
  })
}
