import { getStorage, getSystemInfoSync, navigateTo } from '@/kit'
import type { SystemInfo } from '@/kit/types'

/** Shows a web page full screen over the page that opens it. */
export const openHost = (url: string) => navigateTo('/pages/v2/webView', { url })

/** What web pages are told of the device. */
export interface LaunchDevice {
  isIos: 0 | 1
  safe_left: string
  safe_bottom: string
}

export function readDevice(): LaunchDevice {
  const safe = getStorage<{ left?: string; bottom?: string }>('safeArea')
  const system = getStorage<SystemInfo>('getSystemInfo') ?? getSystemInfoSync()
  return {
    isIos: system.osName === 'ios' ? 1 : 0,
    safe_left: safe?.left ?? '0upx',
    safe_bottom: safe?.bottom ?? '0upx',
  }
}
