import { onScopeDispose, ref } from 'vue'
import { latest } from '@/base/latest'
import { pageOverlays } from '@/kit'
import { Refused } from '../service'

const FAILED = '生成失败，请重新生成'

export interface Making {
  /** Ends when the page is left or the work is stopped. */
  signal: AbortSignal
  /** Tells what is being made now. */
  say: (title: string) => void
}

/**
 * Says what is being made for the page and why it failed, and leaves the page ready for another try. True when it was
 * made and is still wanted; once it was stopped nothing is said. The page covers itself while `isMaking`, below its
 * way back.
 */
export function useMaking() {
  const { hideLoading, showLoading, showToast } = pageOverlays()
  const isMaking = ref(false)
  const isFailed = ref(false)
  const run = latest()

  function stop() {
    run.end()
    // The overlays of its requests too: an upload may hang for a minute.
    if (isMaking.value) hideLoading()
    isMaking.value = false
  }
  onScopeDispose(stop)

  async function making(title: string, work: (making: Making) => Promise<void>): Promise<boolean> {
    const { signal } = run.next()
    let close = showLoading({ title })
    const say = (next: string) => {
      if (signal.aborted) return
      const before = close
      close = showLoading({ title: next })
      before()
    }
    isMaking.value = true
    isFailed.value = false
    let failure: unknown
    await work({ signal, say }).catch((error: unknown) => (failure = error ?? FAILED))
    close()
    if (signal.aborted) return false
    isMaking.value = false
    isFailed.value = !!failure
    const refused = failure instanceof Refused ? failure : undefined
    if (failure && !refused?.isTold) showToast({ title: refused?.message || FAILED, durationMs: 2000 })
    return !failure
  }
  return { making, isMaking, isFailed, stop }
}
