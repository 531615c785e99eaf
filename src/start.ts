import {
  appOverlays,
  getSystemInfoSync,
  lockOrientation,
  onNetworkStatusChange,
  setFullscreen,
  setStorage,
  type SystemInfo,
} from './kit'
import { settings } from './settings'

/** Left and bottom inset of the safe area, as CSS lengths in `upx` for styles and web pages. */
export function safeAreaTexts(info: SystemInfo): { left?: string; bottom?: string } {
  const { screenWidth, safeArea, safeAreaInsets } = info
  if (info.platform === 'ios') {
    const upx = (px: number) => `${((px / screenWidth) * 750).toFixed(2)}upx`
    return { left: upx(safeArea.left), bottom: upx(safeAreaInsets.bottom) }
  }
  if (info.platform !== 'android') return {}
  // On Android the insets are ignored on screens wider than 900 px, and scaled by the width on smaller ones.
  const upx = (px: number) => (screenWidth > 900 ? '0upx' : `${(screenWidth / 750) * px}upx`)
  return { left: upx(safeArea.top), bottom: upx(safeAreaInsets.bottom) }
}

/** Prepares the device for all pages: stores its records, locks the orientation and reports a lost network until it is back. */
export function startDevice(): void {
  // Only one dialog at a time, otherwise an unstable network would open many of them.
  let openDialog: AbortController | undefined
  onNetworkStatusChange(async (connected) => {
    if (connected) return openDialog?.abort()
    if (openDialog) return
    openDialog = new AbortController()
    const { signal } = openDialog
    await appOverlays.showModal({ title: '沐岚定制', content: '网络异常,请确保您的网络顺畅！', signal })
    openDialog = undefined
  })
  try {
    const info = getSystemInfoSync()
    setStorage('getSystemInfo', info)
    setStorage('safeArea', safeAreaTexts(info))
  } catch (error) {
    // If the storage is full, the records of the last start are used.
    console.error(error)
  }
  void lockOrientation(settings.is_phone ? 'portrait-primary' : 'landscape-primary')
  void setFullscreen(!settings.is_phone)
}
