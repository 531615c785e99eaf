import { appOverlays, reLaunch, showModal } from '@/kit'
import type { ModalOptions } from '@/kit/types'
import { errorMessage } from '@/net/apiResult'
import { ask, cache } from '@/app'

const QUESTION = { title: '退出登录', content: '退出登录后将无法定制，是否退出' }

/** Asks first. Once the server has let go of the session, the sign-in page is the only one open. */
export function signOut(question: ModalOptions = QUESTION) {
  async function work() {
    const answer = await ask('logout')
    const title = answer.ok ? answer.msg : errorMessage(answer, '退出失败，请重试')
    if (title) appOverlays.showToast({ title, durationMs: 2000 })
    if (!answer.ok) return false
    // The next start would ask the server about a session that is known to have ended.
    cache.rm('sessionKey')
    void reLaunch('/pages/session/login')
    return true
  }
  return showModal({ ...question, confirmText: '退出', work })
}
