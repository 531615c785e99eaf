import { getStorage, getSystemInfoSync, lockOrientation } from '@/kit'
import type { SystemInfo } from '@/kit/types'
import type { UserInfo } from '@/net/types'
import { getUserInfo } from '@/o-tools/common'

export interface LaunchDevice {
  isIos: 0 | 1
  safe_left: string
  safe_bottom: string
}
export interface CatalogueEnv {
  account: UserInfo
  /** What every launch tells of the device and the account. */
  launch: LaunchDevice & { is_factory: 0 | 1 }
}

/** A shop's own account that signed in as a factory sees factory prices in the editors. */
export const isFactory = (account: UserInfo): 0 | 1 =>
  account.factory?.id === account.id && getStorage('is_factory_login') === true ? 1 : 0

export function readDevice(): LaunchDevice {
  const safe = getStorage<{ left?: string; bottom?: string }>('safeArea')
  const system = getStorage<SystemInfo>('getSystemInfo') ?? getSystemInfoSync()
  return {
    isIos: system.osName === 'ios' ? 1 : 0,
    safe_left: safe?.left ?? '0upx',
    safe_bottom: safe?.bottom ?? '0upx',
  }
}

/** Read when a catalogue opens. Like the account itself it never comes when the server doesn't answer. */
export async function loadCatalogueEnv(onUnanswered?: () => void): Promise<CatalogueEnv> {
  void lockOrientation('landscape-primary')
  const device = readDevice()
  const account = await getUserInfo(onUnanswered)
  return { account, launch: { ...device, is_factory: isFactory(account) } }
}
