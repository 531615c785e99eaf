import '@/base/theme.css'
import { type Component, createApp, ref } from 'vue'
import { ignoreDoubleTaps } from '@/base/doubleTap'
import { upx } from '@/base/upx'
import { requireData } from '@/net/apiResult'
import { ask } from './api'
import { bridge, decodeOption, getAppStorage, getPageOptions, isPhone, setAppStorage } from './common'

/** Every web page starts here. */
export function startPage(page: Component) {
  ignoreDoubleTaps()
  createApp(page).mount('#page')
  bridge?.reportStarted()
}

/** What a page knows when it starts: what it was launched with, where it may draw, and how it reaches the app. */
export function usePageStart() {
  const pageOptions = getPageOptions(location.href)
  return {
    pageOptions,
    /** A title of the launch query, readable. */
    titleOf: (key: string) => decodeOption(pageOptions[key]),
    /** Lengths that keep controls clear of the screen's rounded corners and bars. */
    insets: { left: upx(pageOptions.safe_left), bottom: upx(pageOptions.safe_bottom) },
    isPhone,
    bridge,
    loadAccount,
    /** Pointers to functions that moved. The second one is for the part-by-part menu. */
    tips: { more: useTip('moreTips'), diyMore: useTip('diyMoreTips') },
  }
}

/** The signed-in account. Says nothing and leads nowhere: what follows is the page's to decide. */
export const loadAccount = async (limits?: { signal?: AbortSignal }) =>
  requireData(await ask('userInfo', undefined, limits))

/** A tip that is shown on every start until it has been dismissed five times. */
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
