import { isLowestPage, onBackPress, quit, showToast } from '@/kit'

const WINDOW_MS = 1000

/**
 * One back press only warns; a second one within a second leaves the app. A home that a tile has opened lies above
 * another page, and the key goes back there.
 */
export function useDoubleBack({ goesBack = true } = {}) {
  let presses = 0
  onBackPress(() => {
    if (goesBack && !isLowestPage()) return false
    presses++
    setTimeout(() => (presses = 0), WINDOW_MS)
    if (presses > 1) quit()
    else showToast({ title: '再按一次退出应用' })
    return true
  })
}
