import { onUnmounted, ref, shallowRef } from 'vue'
import { latest } from '@/base/latest'
import { request, showToast } from '@/kit'
import { apiAddress } from '@/net/address'
import type { ApiResponse } from '@/net/types'
import { api, cache, common } from '@/plugins'
import type { LoginQrcode } from './types'

const ASK_AGAIN_MS = 1500

type Confirmation = ApiResponse<{ sessionKey: string } | null>

/** A code on the screen that the phone app scans and confirms; the server is asked until it has. */
export function useQrSignIn(enter: () => Promise<unknown>) {
  const code = shallowRef<LoginQrcode>()
  const state = ref<'waiting' | 'shown' | 'missing'>('waiting')
  const panel = latest()
  let gone = false

  /** Shows a new code and follows it until it is confirmed, given up or the panel is left. */
  async function open(): Promise<void> {
    const { isCurrent, signal } = panel.next()
    state.value = 'waiting'
    const given = await api.requestQrcode({ type: 1 }).then(
      (answer) => answer.data.data,
      () => undefined,
    )
    if (!isCurrent()) return
    if (!given?.qrcode) {
      state.value = 'missing'
      return
    }
    code.value = given
    state.value = 'shown'
    for (;;) {
      const answer = await askWhetherConfirmed(given)
      // Confirmed on the phone just as the panel was left: the user still wants in.
      if (answer?.code === 1 && !gone) return complete(answer)
      if (!isCurrent()) return
      if (answer?.code === 0) {
        showToast({ title: '二维码已被使用，重新获取', durationMs: 3000 })
        return open()
      }
      if (answer?.code !== 2) return
      await pause(ASK_AGAIN_MS, signal)
      if (!isCurrent()) return
    }
  }

  async function complete({ data, msg }: Confirmation) {
    panel.end()
    if (msg) showToast({ title: msg, durationMs: 2000 })
    cache.set('sessionKey', data?.sessionKey ?? '')
    const owner = await api.getAuthUserPhone().catch(() => undefined)
    if (!owner) return
    if (owner.data.code !== 1)
      return showToast({ title: owner.data.msg || '扫码失败，请重新扫码', durationMs: 2000 })
    cache.set('devicePhone', owner.data.data.phone)
    await enter()
  }

  onUnmounted(() => {
    gone = true
    panel.end()
  })

  return { code, state, open, close: () => panel.end() }
}

/** Sent past the client: an unconfirmed code is no failure that should lead anywhere. */
async function askWhetherConfirmed({ id, content }: LoginQrcode): Promise<Confirmation | undefined> {
  try {
    const answer = await request<Confirmation>({
      url: apiAddress('checkQrcode'),
      method: 'POST',
      header: { ...common.getSignatureParam() },
      data: { id, content },
    })
    return answer.data
  } catch {
    return undefined
  }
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
