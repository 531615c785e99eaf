import { keep } from '@/app'
import { settings } from '@/settings'

/** Whose session it is. Firms set their own prices where the installation lets them. */
export const rememberAccount = (phone: string) =>
  keep('devicePhone', phone) && keep('is_factory_login', settings.factorySignIn)
