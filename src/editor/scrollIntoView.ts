import { type ShallowRef, watch } from 'vue'

/** Scrolls the selected entry of a list into view when the list or the value of `shown` changes. */
export function useScrollIntoView(list: Readonly<ShallowRef<HTMLElement | null>>, shown: () => unknown) {
  watch(
    [list, shown],
    () => {
      const entry = list.value?.querySelector('[aria-pressed=true]')
      if (!list.value || !entry) return
      const [visible, target] = [list.value, entry].map((element) => element.getBoundingClientRect())
      const isOut =
        target!.top < visible!.top ||
        target!.bottom > visible!.bottom ||
        target!.left < visible!.left ||
        target!.right > visible!.right
      // Scrolls only the list. Element.scrollIntoView() would also scroll a page whose panels are off the screen.
      if (isOut)
        list.value.scrollBy(
          (target!.left + target!.right - visible!.left - visible!.right) / 2,
          (target!.top + target!.bottom - visible!.top - visible!.bottom) / 2,
        )
    },
    { flush: 'post' },
  )
}
