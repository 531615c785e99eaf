import { getStorage, getSystemInfoSync, navigateTo } from '@/kit'
import type { SystemInfo } from '@/kit/types'

/** Opens a web page in full screen over the current page. */
export const openWebPage = (url: string) => navigateTo('/pages/v2/webView', { url })

/** Values that describe the device in the launch address of a web page. */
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
