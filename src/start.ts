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

/** The left and lower insets in `upx`, as texts that styles and web pages use as lengths. */
export function safeAreaTexts(info: SystemInfo): { left?: string; bottom?: string } {
  const { screenWidth, safeArea, safeAreaInsets } = info
  if (info.platform === 'ios') {
    const upx = (px: number) => `${((px / screenWidth) * 750).toFixed(2)}upx`
    return { left: upx(safeArea.left), bottom: upx(safeAreaInsets.bottom) }
  }
  if (info.platform !== 'android') return {}
  // Android tablets report no inset worth keeping; small screens scale it up by their width.
  const upx = (px: number) => (screenWidth > 900 ? '0upx' : `${(screenWidth / 750) * px}upx`)
  return { left: upx(safeArea.top), bottom: upx(safeAreaInsets.bottom) }
}

/** What every page finds: the device records, the screen lying in landscape, a word when the network goes. */
export function startDevice(): void {
  // A network that comes and goes would leave a pile of the same words to tap away.
  let isReported = false
  onNetworkStatusChange(async (connected) => {
    if (connected || isReported) return
    isReported = true
    await appOverlays.showModal({ title: '沐岚定制', content: '网络异常,请确保您的网络顺畅！' })
    isReported = false
  })
  try {
    const info = getSystemInfoSync()
    setStorage('getSystemInfo', info)
    setStorage('safeArea', safeAreaTexts(info))
  } catch (error) {
    // A full storage keeps the records of the last start, which serve as well.
    console.error(error)
  }
  void lockOrientation(settings.is_phone ? 'portrait-primary' : 'landscape-primary')
  void setFullscreen(!settings.is_phone)
}
