import { ref, shallowRef } from 'vue'
import { showToast } from '@/kit'
import { useSmsCode } from './useSmsCode'

/** A step that needs a code sent to a phone. */
interface Step {
  phone: string
  confirmText: string
  /** An empty code is not worth a request. */
  needsCode: boolean
  /** True when it is done and the popup can go. */
  confirm: (code: string) => Promise<boolean>
}

/** One for each page: the minute until the next code outlasts the popup. `VerificationPopup` shows it. */
export function useVerification() {
  const step = shallowRef<Step>()
  const code = ref('')
  const isBusy = ref(false)
  const sms = useSmsCode({
    request: () => ({ phone: step.value?.phone ?? '', type: 'operate', user_type: 2 }),
    countFrom: 'send',
    noPhone: '获取手机号失败',
  })

  function ask(next: Step, { keepsCode = false } = {}) {
    if (!keepsCode) code.value = ''
    step.value = next
  }

  async function confirm() {
    const own = step.value
    if (!own || isBusy.value) return
    if (own.needsCode && !code.value) return showToast({ title: '请输入验证码', durationMs: 2000 })
    isBusy.value = true
    try {
      if (await own.confirm(code.value)) step.value = undefined
    } finally {
      isBusy.value = false
    }
  }

  return { step, code, isBusy, sms, ask, confirm, cancel: () => (step.value = undefined) }
}
export type Verification = ReturnType<typeof useVerification>
