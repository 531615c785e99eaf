import { reLaunch, showModal, showToast } from '@/kit'
import { api } from '@/plugins'

/** Asks first. Afterwards the sign-in page is the only one open. */
export async function signOut() {
  const content = '退出登录后将无法定制，是否退出'
  if (!(await showModal({ title: '退出登录', content, confirmText: '退出' }))) return
  // The client has told the user when no answer came.
  const answer = await api.logout().catch(() => undefined)
  if (!answer) return
  const { code, msg } = answer.data
  if (msg) showToast({ title: msg, durationMs: 2000 })
  if (code === 1) void reLaunch('/pages/session/login')
}
