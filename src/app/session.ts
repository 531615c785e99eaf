import { signature } from '@/net/signature'
import { isSignedOut } from '@/net/apiResult'
import { ask } from './api'
import { HOME, requestContext, replacePageLater, SIGN_IN, storedSessionKey } from './routing'

/** Signed headers with the stored session key. */
export const getSignatureParam = () => signature(storedSessionKey())

/**
 * Asks the server whether the stored session is valid. With `redirect`, the home or the sign-in page replaces the page
 * on top 3 s later. Returns undefined if there was no response: the page stays then, and an error message has been
 * shown.
 */
export async function checkSession(redirect = false): Promise<boolean | undefined> {
  const from = requestContext()
  let isValid = false
  if (from.sessionKey) {
    const result = await ask('checkSession', { sessionKey: from.sessionKey })
    if (!result.ok && result.reason !== 'refused') return isSignedOut(result) ? false : undefined
    // `ask` opens the re-submission page. The sign-in page must not replace it.
    if (!result.ok && result.code === -4) return false
    // Code -5 means that the session is valid, but the account's profile is incomplete.
    isValid = result.ok || result.code === -5
  }
  if (redirect) {
    if (isValid) replacePageLater(HOME, 3000, from, 'none')
    else replacePageLater(SIGN_IN, 3000, from)
  }
  return isValid
}
