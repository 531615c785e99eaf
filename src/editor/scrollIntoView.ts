import { type ShallowRef, watch } from 'vue'

/** Brings the chosen entry of a list that scrolls into sight, as soon as the list shows another one. */
export function useScrollIntoView(list: Readonly<ShallowRef<HTMLElement | null>>, shown: () => unknown) {
  watch(
    [list, shown],
    () => {
      const entry = list.value?.querySelector('[aria-pressed=true]')
      if (!list.value || !entry) return
      const [box, own] = [list.value, entry].map((element) => element.getBoundingClientRect())
      const isOut =
        own!.top < box!.top || own!.bottom > box!.bottom || own!.left < box!.left || own!.right > box!.right
      // The list alone: the browser's own way would also move a page whose panels have slid away.
      if (isOut)
        list.value.scrollBy(
          (own!.left + own!.right - box!.left - box!.right) / 2,
          (own!.top + own!.bottom - box!.top - box!.bottom) / 2,
        )
    },
    { flush: 'post' },
  )
}
