import { ref, shallowRef } from 'vue'
import { showToast } from '@/kit'
import { useSmsCode } from './useSmsCode'

/** An action that needs an SMS code. */
interface Action {
  phone: string
  confirmText: string
  /** True if an empty code is refused without a request. */
  needsCode: boolean
  /** Performs the action. Returns true if it succeeded and the popup can close. */
  confirm: (code: string) => Promise<boolean>
}

/** State of the popup `VerificationPopup`. Create it once per page, so that the countdown continues after the popup was closed. */
export function useVerification() {
  const action = shallowRef<Action>()
  const code = ref('')
  const isBusy = ref(false)
  const sms = useSmsCode({
    request: () => ({ phone: action.value?.phone ?? '', type: 'operate', user_type: 2 }),
    countFrom: 'send',
    noPhone: '获取手机号失败',
  })

  function open(next: Action, { keepsCode = false } = {}) {
    if (!keepsCode) code.value = ''
    action.value = next
  }

  async function confirm() {
    const current = action.value
    if (!current || isBusy.value) return
    if (current.needsCode && !code.value) return showToast({ title: '请输入验证码', durationMs: 2000 })
    isBusy.value = true
    try {
      if (await current.confirm(code.value)) action.value = undefined
    } finally {
      isBusy.value = false
    }
  }

  return { action, code, isBusy, sms, open, confirm, cancel: () => (action.value = undefined) }
}
export type Verification = ReturnType<typeof useVerification>
