import { storeOrWarn } from '@/app'
import { settings } from '@/settings'

/** Stores the phone number of the account, and whether it may set its own prices. Returns false if the storage is full. */
export const rememberAccount = (phone: string) =>
  storeOrWarn('devicePhone', phone) && storeOrWarn('is_factory_login', settings.factorySignIn)
