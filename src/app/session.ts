import { signature } from '@/net/signature'
import { isSignedOut } from '@/net/apiResult'
import { ask } from './api'
import { HOME, requestContext, replacePageLater, SIGN_IN, storedSessionKey } from './routing'

/** The signed header set. */
export const getSignatureParam = () => signature(storedSessionKey())

/**
 * Asks whether the stored session still holds. With `redirect` the page on top makes way for the home or
 * the sign-in page 3000 ms later. Undefined when no answer came: then it stays, and the client has told the user.
 */
export async function checkSession(redirect = false): Promise<boolean | undefined> {
  const from = requestContext()
  let isValid = false
  if (from.sessionKey) {
    const answer = await ask('checkSession', { sessionKey: from.sessionKey })
    if (!answer.ok && answer.reason !== 'refused') return isSignedOut(answer) ? false : undefined
    // The client opens the re-submission page, which sign-in must not replace.
    if (!answer.ok && answer.code === -4) return false
    isValid = answer.ok
  }
  if (redirect) {
    if (isValid) replacePageLater(HOME, 3000, from, 'none')
    else replacePageLater(SIGN_IN, 3000, from)
  }
  return isValid
}
