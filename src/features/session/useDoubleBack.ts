import { isLowestPage, onBackPress, quitOnSecondPress } from '@/kit'

const WINDOW_MS = 1000

/**
 * One back press only warns; a second one within a second leaves the app. A home that a tile has opened lies above
 * another page, and the key goes back there.
 */
export function useDoubleBack({ goesBack = true } = {}) {
  onBackPress(() => {
    if (goesBack && !isLowestPage()) return false
    quitOnSecondPress(WINDOW_MS)
    return true
  })
}
