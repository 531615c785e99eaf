import { appOverlays, getStorage, pageOverlays, setStorage } from '@/kit'
import type { AskOptions } from '@/net/ask'
import { requireData, errorMessage } from '@/net/apiResult'
import type { UserInfo } from '@/net/types'
import { ask } from './api'
import { requestContext, replacePage, SIGN_IN } from './routing'

/** Whose pages are open. */
let owner: number | undefined

/** The signed-in account, asked anew every time. Says nothing and leads nowhere: what follows is the page's to decide. */
export async function loadAccount(options?: AskOptions) {
  const account = requireData(await ask('userInfo', undefined, options))
  if (account.ok) {
    owner = account.data.id
    rememberPhone(account.data.phone)
  }
  return account
}

/** After a new sign-in: whether the open pages are still this account's. Without an answer they are not. */
export async function isSameAccount(): Promise<boolean> {
  const before = owner
  const account = await loadAccount({ isQuiet: true })
  return account.ok && account.data.id === before
}

/**
 * The account for pages that are nothing without one: then the promise never settles, and the page makes way for the
 * sign-in page, or may offer to ask again when no answer came. Once the page is closed, nothing of this happens.
 */
export function getUserInfo(onUnanswered?: () => void): Promise<UserInfo> {
  const from = { ...requestContext(), isNeeded: true }
  const page = pageOverlays()
  return new Promise((resolve) => {
    void loadAccount().then((account) => {
      if (account.ok) return resolve(account.data)
      if (!page.isOpen()) return
      page.hideLoading()
      if (account.reason !== 'refused') {
        const word = errorMessage(account)
        if (word) page.showToast({ title: word })
        return onUnanswered?.()
      }
      appOverlays.showToast({ title: account.msg || '登陆状态失效，请重新登陆', durationMs: 2000 })
      setTimeout(() => page.isOpen() && replacePage(SIGN_IN, from), 2000)
    })
  })
}

/** A shop's own account that signed in as a factory sees factory prices in the editors. */
export const isFactory = (account: UserInfo): 0 | 1 =>
  account.factory?.id === account.id && getStorage('is_factory_login') === true ? 1 : 0

function rememberPhone(phone: string) {
  try {
    setStorage('devicePhone', phone)
  } catch {
    // A full storage must not keep the account from its page.
  }
}
