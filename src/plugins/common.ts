import { formText } from '@/net/address'
import { signature } from '@/net/signature'
import { ask, isSignedOut } from './api'
import { HOME, origin, replacePageLater, SIGN_IN, storedSessionKey } from './routing'

export const common = {
  /** The signed header set; the time is in whole seconds. */
  getSignatureParam: (timestamp?: number) => signature(storedSessionKey(), timestamp),

  /**
   * Asks whether the stored session still holds. With `redirect` the page on top makes way for the home or
   * the sign-in page 3000 ms later. Undefined when no answer came: then it stays, and the client has told the user.
   */
  async checkSession(redirect = false): Promise<boolean | undefined> {
    const from = origin()
    let isValid = false
    if (from.sessionKey) {
      const answer = await ask('checkSession', from.sessionKey)
      if (!answer.ok && answer.why !== 'refused') return isSignedOut(answer) ? false : undefined
      // The client opens the re-submission page, which sign-in must not replace.
      if (!answer.ok && answer.code === -4) return false
      isValid = answer.ok
    }
    if (redirect) {
      if (isValid) replacePageLater(HOME, 3000, from, 'none')
      else replacePageLater(SIGN_IN, 3000, from)
    }
    return isValid
  },

  /** "13812345678" becomes "138****5678". */
  formatPhone: (phone: string) => `${phone.slice(0, 3)}****${phone.slice(7)}`,

  /** The bare text, without markup, entities and blanks. It is no protection: clean what is shown as markup. */
  stripTags: (text: string) =>
    text
      .replace(/<[^>]*>/g, '')
      .replace(/&.*?;/g, '')
      .replaceAll(' ', ''),

  /** "Y-m-d H:i:s" of a moment in Unix seconds, in milliseconds or as a date. */
  date(format: string, value: number | string | Date): string {
    const n = Number(value)
    const moment = new Date(Number.isNaN(n) ? value : n < 1e11 ? n * 1000 : n)
    if (Number.isNaN(moment.getTime())) return ''
    const two = (part: number) => String(part).padStart(2, '0')
    const letters: Record<string, string> = {
      Y: String(moment.getFullYear()),
      m: two(moment.getMonth() + 1),
      d: two(moment.getDate()),
      H: two(moment.getHours()),
      i: two(moment.getMinutes()),
      s: two(moment.getSeconds()),
    }
    return format.replace(/[YmdHis]/g, (letter) => letters[letter]!)
  },

  paramtostr: formText,
}
