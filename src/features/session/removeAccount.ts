import { appOverlays, reLaunch, showModal } from '@/kit'
import type { ModalOptions } from '@/kit/types'
import { errorMessage } from '@/net/apiResult'
import { ask, cache } from '@/app'
import type { Verification } from './useVerification'

const LEAVE_AFTER_MS = 2000

interface RemovalOptions {
  /** The phone number of the account. Don't pass the one in the profile form, which may have been edited. */
  phone: string
  dialog?: ModalOptions
  /** True to keep a code that was typed before. */
  keepsCode?: boolean
}

/** Deletes the account after a confirmation and an SMS code. Then closes all pages and opens the sign-in page. */
export async function removeAccount(verification: Verification, options: RemovalOptions) {
  const { phone, keepsCode } = options
  const dialog = options.dialog ?? { title: '注销账号', content: '注销账号后将删除账号，是否注销' }
  if (!(await showModal({ ...dialog, confirmText: '注销' }))) return
  const confirm = async (verify: string) => {
    const removed = await ask('removeAccount', { phone, verify })
    const title = removed.ok ? removed.msg : errorMessage(removed)
    // After a success the toast blocks the page, because the account no longer exists.
    if (title) appOverlays.showToast({ title, durationMs: LEAVE_AFTER_MS, mask: removed.ok })
    if (!removed.ok) return false
    cache.rm('sessionKey')
    setTimeout(() => void reLaunch('/pages/session/login'), LEAVE_AFTER_MS)
    return true
  }
  verification.open({ phone, confirmText: '注销', needsCode: true, confirm }, { keepsCode })
}
