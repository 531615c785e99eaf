import { appOverlays, reLaunch, showModal } from '@/kit'
import type { ModalOptions } from '@/kit/types'
import { errorMessage } from '@/net/apiResult'
import { ask, cache } from '@/app'
import type { Verification } from './useVerification'

const LEAVE_AFTER_MS = 2000

interface RemovalOptions {
  /** The account's own number, whatever somebody types into its profile meanwhile. */
  phone: string
  question?: ModalOptions
  /** A code that was typed before a cancelled deletion still stands in the popup. */
  keepsCode?: boolean
}

/** Deletes the account after a question and a code; then the sign-in page is the only one open. */
export async function removeAccount(verification: Verification, options: RemovalOptions) {
  const { phone, keepsCode } = options
  const question = options.question ?? { title: '注销账号', content: '注销账号后将删除账号，是否注销' }
  if (!(await showModal({ ...question, confirmText: '注销' }))) return
  const confirm = async (verify: string) => {
    const removed = await ask('removeAccount', { phone, verify })
    const title = removed.ok ? removed.msg : errorMessage(removed)
    // Nothing on the page works any more while it says goodbye.
    if (title) appOverlays.showToast({ title, durationMs: LEAVE_AFTER_MS, mask: removed.ok })
    if (!removed.ok) return false
    cache.rm('sessionKey')
    setTimeout(() => void reLaunch('/pages/session/login'), LEAVE_AFTER_MS)
    return true
  }
  verification.ask({ phone, confirmText: '注销', needsCode: true, confirm }, { keepsCode })
}
