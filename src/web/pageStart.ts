import '@/base/theme.css'
import { type Component, createApp, ref } from 'vue'
import { ignoreDoubleTaps } from '@/base/doubleTap'
import { upx } from '@/base/upx'
import { requireData } from '@/net/apiResult'
import { ask } from './api'
import { bridge, decodeOption, getAppStorage, getPageOptions, isPhone, setAppStorage } from './common'

/** Mounts a web page. Each file in `src/static` is started with this function. */
export function startPage(page: Component) {
  ignoreDoubleTaps()
  createApp(page).mount('#page')
  bridge?.reportStarted()
}

/** Returns what a page needs at its start: launch query, safe area, the bridge to the app and tips. */
export function usePageStart() {
  const pageOptions = getPageOptions(location.href)
  return {
    pageOptions,
    /** Returns a decoded title of the launch query. */
    titleOf: (key: string) => decodeOption(pageOptions[key]),
    /** Distances that keep controls away from the screen's rounded corners and system bars. */
    insets: { left: upx(pageOptions.safe_left), bottom: upx(pageOptions.safe_bottom) },
    isPhone,
    bridge,
    loadAccount,
    /** Tips about functions that have moved in the menu. `diyMore` belongs to the DIY menu. */
    tips: { more: useTip('moreTips'), diyMore: useTip('diyMoreTips') },
  }
}

/** Loads the signed-in account. Shows no error message; that is up to the caller. */
export const loadAccount = async (options?: { signal?: AbortSignal }) =>
  requireData(await ask('userInfo', undefined, options))

/** A tip that appears at every start until it has been dismissed five times. */
function useTip(key: string) {
  const dismissed = Number(getAppStorage(key)) || 0
  const isShown = ref(!!bridge && dismissed < 5)
  return {
    isShown,
    dismiss() {
      isShown.value = false
      if (dismissed < 5) setAppStorage(key, String(dismissed + 1))
    },
  }
}
