import { lockOrientation } from '@/kit'
import type { UserInfo } from '@/net/types'
import { getUserInfo, isFactory } from '@/app/account'
import { type LaunchDevice, readDevice } from '@/app/webPages'

export interface CatalogueEnv {
  account: UserInfo
  /** Data about device and account that each editor gets in its address. */
  launch: LaunchDevice & { is_factory: 0 | 1 }
}

/** The promise stays pending if there is no account. `onUnanswered` is called if the server didn't respond. */
export async function loadCatalogueEnv(onUnanswered?: () => void): Promise<CatalogueEnv> {
  void lockOrientation('landscape-primary')
  const device = readDevice()
  const account = await getUserInfo(onUnanswered)
  return { account, launch: { ...device, is_factory: isFactory(account) } }
}
