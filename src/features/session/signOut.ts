import { appOverlays, reLaunch, showModal } from '@/kit'
import type { ModalOptions } from '@/kit/types'
import { errorMessage } from '@/net/apiResult'
import { ask, cache } from '@/app'

const QUESTION = { title: '退出登录', content: '退出登录后将无法定制，是否退出' }

/** Signs out after a confirmation. Then closes all pages and opens the sign-in page. */
export function signOut(dialog: ModalOptions = QUESTION) {
  async function work() {
    const answer = await ask('logout')
    const title = answer.ok ? answer.msg : errorMessage(answer, '退出失败，请重试')
    if (title) appOverlays.showToast({ title, durationMs: 2000 })
    if (!answer.ok) return false
    // Otherwise the next start would send the ended session to the server.
    cache.rm('sessionKey')
    void reLaunch('/pages/session/login')
    return true
  }
  return showModal({ ...dialog, confirmText: '退出', work })
}
