import { hideLoading, setStorage, showToast } from '@/kit'
import type { UserInfo } from '@/net/types'
import { api } from '@/plugins'
import { replacePageLater, SIGN_IN } from '@/plugins/steering'

export * from './file'

/**
 * The signed-in account, asked anew every time. Without one the promise never settles: the page that waits for
 * it makes way for the sign-in page, or may offer to ask again when no answer came.
 */
export function getUserInfo(onUnanswered?: () => void): Promise<UserInfo> {
  return new Promise((resolve) => {
    // The client has told the user when no answer came.
    api.userInfo().then(
      ({ data, config }) => {
        if (data.code === 1) {
          rememberPhone(data.data.phone)
          return resolve(data.data)
        }
        hideLoading()
        showToast({ title: data.msg || '登陆状态失效，请重新登陆', durationMs: 2000 })
        replacePageLater(SIGN_IN, 2000, config)
      },
      () => {
        hideLoading()
        onUnanswered?.()
      },
    )
  })
}

function rememberPhone(phone: string) {
  try {
    setStorage('devicePhone', phone)
  } catch {
    // A full storage must not keep the account from its page.
  }
}
