import { onBackPress, quit, showToast } from '@/kit'

const WINDOW_MS = 1000

/** On a home one back press only warns; a second one within a second leaves the app. */
export function useDoubleBack() {
  let presses = 0
  onBackPress(() => {
    presses++
    setTimeout(() => (presses = 0), WINDOW_MS)
    if (presses > 1) quit()
    else showToast({ title: '再按一次退出应用' })
    return true
  })
}
