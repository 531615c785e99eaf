import { onUnmounted, ref, shallowRef } from 'vue'
import { latest } from '@/base/latest'
import { appOverlays, showToast } from '@/kit'
import { errorMessage } from '@/net/apiResult'
import { ask, keep } from '@/app'
import { rememberAccount } from './rememberAccount'
import type { LoginQrcode } from './types'

const ASK_AGAIN_MS = 1500
/** So many polls in a row may be lost before a new code is offered. */
const MAX_LOST = 5

/** A code on the screen that the phone app scans and confirms; the server is asked until it has. */
export function useQrSignIn(enter: () => Promise<boolean>) {
  const code = shallowRef<LoginQrcode>()
  const state = ref<'waiting' | 'shown' | 'missing'>('waiting')
  const panel = latest()
  let isOpen = false
  let gone = false

  /** Shows a new code and follows it until it is confirmed, given up or the panel is left. */
  function open() {
    isOpen = true
    return follow(0)
  }

  function close() {
    isOpen = false
    panel.end()
  }

  async function follow(firstPollMs: number): Promise<void> {
    const { isCurrent, signal } = panel.next()
    state.value = 'waiting'
    const reply = await ask('requestQrcode', { type: 1 })
    if (!isCurrent()) return
    const given = reply.ok && reply.data
    if (!given || !given.qrcode) return void (state.value = 'missing')
    code.value = given
    state.value = 'shown'
    let lost = 0
    await pause(firstPollMs, signal)
    while (isCurrent()) {
      // An unconfirmed code is no failure that should lead anywhere.
      const answer = await ask('checkQrcode', { id: given.id, content: given.content }, { isQuiet: true })
      // Confirmed on the phone just as the panel was left: the user still wants in.
      if (answer.ok && !gone) return complete(answer.data, answer.msg)
      if (!isCurrent() || answer.ok) return
      if (answer.code === 0) {
        showToast({ title: '二维码已被使用，重新获取', durationMs: 3000 })
        return follow(ASK_AGAIN_MS)
      }
      const isUnanswered = answer.reason !== 'refused'
      if (!isUnanswered && answer.code !== 2) return
      lost = isUnanswered ? lost + 1 : 0
      if (lost === MAX_LOST) return void (state.value = 'missing')
      await pause(ASK_AGAIN_MS, signal)
    }
  }

  async function complete(data: { sessionKey: string } | null, msg: string) {
    panel.end()
    state.value = 'waiting'
    if (msg) appOverlays.showToast({ title: msg, durationMs: 2000 })
    // A code serves once.
    if (!(await letIn(data?.sessionKey ?? '')) && isOpen) await open()
  }

  async function letIn(sessionKey: string) {
    if (!keep('sessionKey', sessionKey)) return false
    const owner = await ask('getAuthUserPhone')
    if (owner.ok) return rememberAccount(owner.data?.phone ?? '') && enter()
    const title = errorMessage(owner, '扫码失败，请重新扫码')
    if (title) showToast({ title, durationMs: 2000 })
    return false
  }

  onUnmounted(() => {
    gone = true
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
