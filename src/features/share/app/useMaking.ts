import { onScopeDispose, ref } from 'vue'
import { hideLoading, showLoading, showToast } from '@/kit'
import { Refused } from '../service'

const FAILED = '生成失败，请重新生成'

/**
 * Covers the page while something is made for it, says why it failed, and leaves it ready for another try. True when
 * it was made and the page is still there to go on with it; once it was left, the cover is gone and nothing is said.
 */
export function useMaking() {
  const isFailed = ref(false)
  let isMaking = false
  let isPageOpen = true
  onScopeDispose(() => {
    isPageOpen = false
    // The overlays of its requests too: an upload may hang for a minute, over whatever page comes next.
    if (isMaking) hideLoading()
  })

  async function making(title: string, work: () => Promise<void>): Promise<boolean> {
    const close = showLoading({ title, mask: true })
    isMaking = true
    isFailed.value = false
    try {
      await work()
    } catch (error) {
      isFailed.value = true
      if (isPageOpen)
        showToast({ title: (error instanceof Refused && error.message) || FAILED, durationMs: 2000 })
    } finally {
      close()
      isMaking = false
    }
    return isPageOpen && !isFailed.value
  }
  return { making, isFailed }
}
