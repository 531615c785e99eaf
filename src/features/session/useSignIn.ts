/*
 * Keeps the state of the sign-in form and the QR panel and connects both ways of signing in.
 * Either way gets a session key, stores it, remembers the account and only then changes the page;
 * both share `enter` for that last step. The edition decides what is sent with the SMS request and
 * when its countdown begins.
 */
import { reactive, ref } from 'vue'
import { navigateBack, reLaunch, showToast } from '@/kit'
import { errorMessage } from '@/net/apiResult'
import { ask, storeOrWarn } from '@/app'
import { isSameAccount } from '@/app/account'
import { isLookOpen } from '@/app/routing'
import { signInEditions, type SignInEditionName } from './editions'
import { rememberAccount } from './rememberAccount'
import type { AccountKind } from './types'
import { useQrSignIn } from './useQrSignIn'
import { useSmsCode } from './useSmsCode'

const FAILED = '登录失败，请重试'

/**
 * Returns to the open look if the session of the same account had ended there. Otherwise closes all pages, because they
 * belong to the previous session, and opens the home.
 */
const enter = async () =>
  isLookOpen() && (await isSameAccount()) ? navigateBack() : reLaunch('/pages/v2/index')

export function useSignIn(name: SignInEditionName) {
  const edition = signInEditions[name]
  const panel = ref<'form' | 'qr'>('form')
  const form = reactive({ kind: 2 as AccountKind, phone: '', verify: '' })
  const agreed = ref(false)
  const isSigningIn = ref(false)
  const offersQr = ref(true)

  const sms = useSmsCode({
    // Called at each send, so the request carries the phone number entered at that moment. An
    // edition without `userType` sends the kind chosen in the form.
    request: () => ({
      phone: form.phone,
      type: edition.sms.type,
      user_type: 'userType' in edition.sms ? edition.sms.userType : form.kind,
    }),
    countFrom: edition.sms.countFrom,
  })
  const qr = useQrSignIn(enter)

  void ask('qrcodeIsOn').then((answer) => {
    // If no answer arrives, the QR code stays on offer. A refusal hides it, as does a
    // `login_qrcode` other than 1.
    if (answer.ok || answer.reason === 'refused')
      offersQr.value = answer.ok && answer.data?.login_qrcode === 1
  })

  function hasAgreed() {
    if (!agreed.value) showToast({ title: '请阅读并勾选服务协议和隐私政策', durationMs: 2000 })
    return agreed.value
  }

  async function signIn() {
    if (isSigningIn.value || !hasAgreed()) return
    const { phone, verify, kind } = form
    if (!phone) return showToast({ title: '请填写手机号', durationMs: 2000 })
    // Set after the checks, because an early return above would otherwise leave it true and block
    // later taps.
    isSigningIn.value = true
    const answer = await ask('login', { phone, verify, user_type: kind })
    if (!answer.ok) {
      const title = errorMessage(answer, FAILED)
      if (title) showToast({ title, mask: answer.code === -3 })
    } else if (!answer.data?.sessionKey) {
      showToast({ title: FAILED })
    } else if (storeOrWarn('sessionKey', answer.data.sessionKey) && rememberAccount(phone)) {
      // Reached only if the key was stored and the account remembered. With `registered` 0 the
      // user page opens in edit mode, even if a look is open.
      await (answer.data.registered === 0 ? reLaunch('/pages/user/index', { userType: 'edit' }) : enter())
    }
    isSigningIn.value = false
  }

  function openQr() {
    if (!hasAgreed()) return
    panel.value = 'qr'
    void qr.open()
  }

  function closeQr() {
    panel.value = 'form'
    qr.close()
  }

  return { edition, panel, form, agreed, isSigningIn, offersQr, sms, qr, signIn, openQr, closeQr }
}
export type SignIn = ReturnType<typeof useSignIn>
