import { appOverlays, getStorage, pageOverlays, setStorage } from '@/kit'
import type { AskOptions } from '@/net/ask'
import { requireData, errorMessage } from '@/net/apiResult'
import type { UserInfo } from '@/net/types'
import { ask } from './api'
import { requestContext, replacePage, SIGN_IN } from './routing'

/** Id of the account that the open pages belong to. */
let accountId: number | undefined

/** Requests the signed-in account from the server every time. Adds no messages or page changes to those of `ask`. */
export async function loadAccount(options?: AskOptions) {
  const account = requireData(await ask('userInfo', undefined, options))
  if (account.ok) {
    accountId = account.data.id
    rememberPhone(account.data.phone)
  }
  return account
}

/**
 * After a new sign-in: returns true if the open pages belong to the same account. Returns false if the request fails.
 */
export async function isSameAccount(): Promise<boolean> {
  const previousId = accountId
  const account = await loadAccount({ isQuiet: true })
  return account.ok && account.data.id === previousId
}

/**
 * Returns the account, for pages that can't work without it. If the request is refused, the sign-in page replaces this
 * page. If there is no response, `onUnanswered` is called, so that the page can offer a retry. In both cases the
 * promise never settles. If the page was closed in the meantime, nothing happens.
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
        const message = errorMessage(account)
        if (message) page.showToast({ title: message })
        return onUnanswered?.()
      }
      appOverlays.showToast({ title: account.msg || '登陆状态失效，请重新登陆', durationMs: 2000 })
      setTimeout(() => page.isOpen() && replacePage(SIGN_IN, from), 2000)
    })
  })
}

/** Returns 1 for an account that is its own factory and signed in as one. The editors show it factory prices. */
export const isFactory = (account: UserInfo): 0 | 1 =>
  account.factory?.id === account.id && getStorage('is_factory_login') === true ? 1 : 0

function rememberPhone(phone: string) {
  try {
    setStorage('devicePhone', phone)
  } catch {
    // The phone number isn't needed to open the page, so a full storage is ignored.
  }
}
