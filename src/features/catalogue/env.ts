import { lockOrientation } from '@/kit'
import type { UserInfo } from '@/net/types'
import { getUserInfo, isFactory } from '@/app/account'
import { type LaunchDevice, readDevice } from '@/app/webPages'

export interface CatalogueEnv {
  account: UserInfo
  /** What every launch tells of the device and the account. */
  launch: LaunchDevice & { is_factory: 0 | 1 }
}

/** Read when a catalogue opens. Like the account itself it never comes when the server doesn't answer. */
export async function loadCatalogueEnv(onUnanswered?: () => void): Promise<CatalogueEnv> {
  void lockOrientation('landscape-primary')
  const device = readDevice()
  const account = await getUserInfo(onUnanswered)
  return { account, launch: { ...device, is_factory: isFactory(account) } }
}
