import { reLaunch, showModal, showToast } from '@/kit'
import { wordOf } from '@/net/reply'
import { ask, cache } from '@/plugins'

/** Asks first. Afterwards the sign-in page is the only one open. */
export async function signOut() {
  const content = '退出登录后将无法定制，是否退出'
  if (!(await showModal({ title: '退出登录', content, confirmText: '退出' }))) return
  const answer = await ask('logout')
  const title = answer.ok ? answer.msg : wordOf(answer, '退出失败，请重试')
  if (title) showToast({ title, durationMs: 2000 })
  if (!answer.ok) return
  // The next start would ask the server about a session that is known to have ended.
  cache.rm('sessionKey')
  void reLaunch('/pages/session/login')
}
