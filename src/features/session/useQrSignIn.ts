import { onUnmounted, ref, shallowRef } from 'vue'
import { latest } from '@/base/latest'
import { appOverlays, showToast } from '@/kit'
import { errorMessage } from '@/net/apiResult'
import { ask, storeOrWarn } from '@/app'
import { rememberAccount } from './rememberAccount'
import type { LoginQrcode } from './types'

const ASK_AGAIN_MS = 1500
/** After this many failed requests in a row a new code is offered. */
const MAX_LOST = 5

/** Signs in with a QR code that is confirmed with the phone app. Requests its status until it is confirmed. */
export function useQrSignIn(enter: () => Promise<boolean>) {
  const code = shallowRef<LoginQrcode>()
  const state = ref<'waiting' | 'shown' | 'missing'>('waiting')
  const polling = latest()
  let isOpen = false
  let isClosed = false

  /** Shows a new code and requests its status until it is confirmed or the panel is closed. */
  function open() {
    isOpen = true
    return follow(0)
  }

  function close() {
    isOpen = false
    polling.cancel()
  }

  async function follow(firstPollMs: number): Promise<void> {
    const { isCurrent, signal } = polling.next()
    state.value = 'waiting'
    const reply = await ask('requestQrcode', { type: 1 })
    if (!isCurrent()) return
    const newCode = reply.ok && reply.data
    if (!newCode || !newCode.qrcode) return void (state.value = 'missing')
    code.value = newCode
    state.value = 'shown'
    let failures = 0
    await pause(firstPollMs, signal)
    while (isCurrent()) {
      // This request is quiet, because an unconfirmed code is returned as an error code.
      const answer = await ask('checkQrcode', { id: newCode.id, content: newCode.content }, { isQuiet: true })
      // Also sign in if the code was confirmed just when the panel was closed.
      if (answer.ok && !isClosed) return complete(answer.data, answer.msg)
      if (!isCurrent() || answer.ok) return
      if (answer.code === 0) {
        showToast({ title: '二维码已被使用，重新获取', durationMs: 3000 })
        return follow(ASK_AGAIN_MS)
      }
      const isLost = answer.reason !== 'refused'
      failures = isLost ? failures + 1 : 0
      const isRefused = !isLost && answer.code !== 2
      if (isRefused || failures === MAX_LOST) return void (state.value = 'missing')
      await pause(ASK_AGAIN_MS, signal)
    }
  }

  async function complete(data: { sessionKey: string } | null, msg: string) {
    polling.cancel()
    state.value = 'waiting'
    if (msg) appOverlays.showToast({ title: msg, durationMs: 2000 })
    // A code can be used only once, so show a new one after a failure.
    if (!(await signIn(data?.sessionKey ?? '')) && isOpen) await open()
  }

  async function signIn(sessionKey: string) {
    if (!storeOrWarn('sessionKey', sessionKey)) return false
    const owner = await ask('getAuthUserPhone')
    if (owner.ok) return rememberAccount(owner.data?.phone ?? '') && enter()
    const title = errorMessage(owner, '扫码失败，请重新扫码')
    if (title) showToast({ title, durationMs: 2000 })
    return false
  }

  onUnmounted(() => {
    isClosed = true
    close()
  })

  return { code, state, open, close }
}

function pause(ms: number, signal: AbortSignal) {
  return new Promise<void>((resolve) => {
    const timer = setTimeout(resolve, ms)
    signal.addEventListener('abort', () => {
      clearTimeout(timer)
      resolve()
    })
  })
}
