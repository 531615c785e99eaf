import { computed, onUnmounted, ref } from 'vue'
import { showToast } from '@/kit'
import { errorMessage } from '@/net/apiResult'
import { ask } from '@/app'

const RESEND_AFTER_S = 60

interface SmsCodeOptions {
  request: () => { phone: string; type: 'login' | 'operate'; user_type: number }
  /** The countdown starts with the server's response ("answer") or with the tap ("send"). */
  countFrom: 'answer' | 'send'
  /** Message if there is no phone number. */
  noPhone?: string
}

/** The button that requests an SMS code, with the countdown until it can be used again. */
export function useSmsCode({ request, countFrom, noPhone = '请填写手机号' }: SmsCodeOptions) {
  const secondsLeft = ref(0)
  const isSending = ref(false)
  const label = computed(() => (secondsLeft.value > 0 ? `已发送(${secondsLeft.value})` : '获取验证码'))
  let timer: ReturnType<typeof setInterval> | undefined

  function stop() {
    clearInterval(timer)
    secondsLeft.value = 0
  }
  onUnmounted(stop)

  function startCountdown() {
    secondsLeft.value = RESEND_AFTER_S
    timer = setInterval(() => {
      if (--secondsLeft.value <= 0) stop()
    }, 1000)
  }

  function refuse(title?: string) {
    stop()
    if (title) showToast({ title })
  }

  async function send() {
    if (secondsLeft.value > 0) return showToast({ title: '请稍后再发送短信' })
    if (isSending.value) return
    const body = request()
    if (!body.phone) return showToast({ title: noPhone })
    isSending.value = true
    if (countFrom === 'send') startCountdown()
    const sent = await ask('sendSms', body)
    if (!sent.ok) refuse(errorMessage(sent, '验证码发送失败，请重试'))
    else if (countFrom === 'answer') startCountdown()
    isSending.value = false
  }

  return { secondsLeft, isSending, label, send }
}
