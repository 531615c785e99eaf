import { onScopeDispose, ref } from 'vue'
import { latest } from '@/base/latest'
import { pageOverlays } from '@/kit'
import { RequestFailed } from '../service'

const FAILED = '生成失败，请重新生成'

export interface OverlayTask {
  /** Ends when the page is left or the work is stopped. */
  signal: AbortSignal
  /** Tells what is being made now. */
  setMessage: (title: string) => void
}

/**
 * Says what is being made for the page and why it failed, and leaves the page ready for another try. True when it was
 * made and is still wanted; once it was stopped nothing is said. The page covers itself while `isMaking`, below its
 * way back.
 */
export function useOverlayTask() {
  const { hideLoading, showLoading, showToast } = pageOverlays()
  const isRunning = ref(false)
  const isFailed = ref(false)
  const run = latest()

  function stop() {
    run.end()
    // The overlays of its requests too: an upload may hang for a minute.
    if (isRunning.value) hideLoading()
    isRunning.value = false
  }
  onScopeDispose(stop)

  async function runTask(title: string, work: (task: OverlayTask) => Promise<void>): Promise<boolean> {
    const { signal } = run.next()
    let close = showLoading({ title })
    const setMessage = (next: string) => {
      if (signal.aborted) return
      const before = close
      close = showLoading({ title: next })
      before()
    }
    isRunning.value = true
    isFailed.value = false
    let failure: unknown
    await work({ signal, setMessage }).catch((error: unknown) => (failure = error ?? FAILED))
    close()
    if (signal.aborted) return false
    isRunning.value = false
    isFailed.value = !!failure
    const refused = failure instanceof RequestFailed ? failure : undefined
    if (failure && !refused?.isReported) showToast({ title: refused?.message || FAILED, durationMs: 2000 })
    return !failure
  }
  return { runTask, isRunning, isFailed, stop }
}
