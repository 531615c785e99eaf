import { onScopeDispose, ref } from 'vue'
import { latest } from '@/base/latest'
import { pageOverlays } from '@/kit'
import { RequestFailed } from '../service'

const FAILED = '生成失败，请重新生成'

export interface OverlayTask {
  /** Aborted when the page closes, the task is stopped or another one starts. */
  signal: AbortSignal
  /** Changes the message of the loading overlay. */
  setMessage: (title: string) => void
}

/**
 * Runs one task at a time. `runTask` shows a loading message, and an error message if the task fails. It returns
 * true if the task finished, false if it failed or was stopped. While `isRunning` is true, the page has to block taps on
 * everything but its back button.
 */
export function useOverlayTask() {
  const { hideLoading, showLoading, showToast } = pageOverlays()
  const isRunning = ref(false)
  const isFailed = ref(false)
  const currentRun = latest()

  function stop() {
    currentRun.cancel()
    // Also closes the overlays of pending requests. Otherwise an upload could keep its overlay for a minute.
    if (isRunning.value) hideLoading()
    isRunning.value = false
  }
  onScopeDispose(stop)

  async function runTask(title: string, work: (task: OverlayTask) => Promise<void>): Promise<boolean> {
    const { signal } = currentRun.next()
    let close = showLoading({ title })
    const setMessage = (next: string) => {
      if (signal.aborted) return
      const closePrevious = close
      close = showLoading({ title: next })
      closePrevious()
    }
    isRunning.value = true
    isFailed.value = false
    let failure: unknown
    await work({ signal, setMessage }).catch((error: unknown) => (failure = error ?? FAILED))
    close()
    if (signal.aborted) return false
    isRunning.value = false
    isFailed.value = !!failure
    const requestError = failure instanceof RequestFailed ? failure : undefined
    if (failure && !requestError?.isReported)
      showToast({ title: requestError?.message || FAILED, durationMs: 2000 })
    return !failure
  }
  return { runTask, isRunning, isFailed, stop }
}
