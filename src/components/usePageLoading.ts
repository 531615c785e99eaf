import { onUnmounted } from 'vue'
import { onHide, showLoading } from '@/kit'

/** Shows that a page is being filled, until it is or until staff go on to another page. */
export function usePageLoading() {
  let close = () => {}
  onHide(() => close())
  onUnmounted(() => close())
  return () => (close = showLoading({ title: '加载中' }))
}
