import { onUnmounted } from 'vue'
import { onHide, showLoading } from '@/kit'

/**
 * Returns a function that shows a loading overlay and returns its close function. The overlay also closes when staff
 * leave the page or open another one.
 */
export function usePageLoading() {
  let close = () => {}
  onHide(() => close())
  onUnmounted(() => close())
  return () => (close = showLoading({ title: '加载中' }))
}
