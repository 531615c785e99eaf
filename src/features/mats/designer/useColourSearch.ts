/*
 * Keeps the hits of a title search together with the id of the marked colour, so both the mark and
 * the way back to the colour list go by id, not by position.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import type { EditorUi } from '@/editor/ui'
import type { MatOption } from '../types'

/** Finds colours by their names. What was found stays until the next search, also over another list of colours. */
export function useColourSearch(ui: EditorUi, colours: () => MatOption[], choose: (index: number) => void) {
  const isOpen = ref(false)
  const text = ref('')
  const found = shallowRef<MatOption[]>([])
  const marked = ref<number>()
  return reactive({
    isOpen,
    text,
    found,
    index: computed(() => found.value.findIndex(({ id }) => id === marked.value)),
    run(chosen: MatOption | undefined) {
      if (!text.value) return ui.toast('请输入内容')
      const all = colours()
      found.value = all.filter(({ title }) => title.includes(text.value))
      marked.value = chosen?.id
      if (all.length && !found.value.length) ui.toast('无对应搜索内容')
    },
    choose(index: number) {
      const wanted = found.value[index]
      marked.value = wanted?.id
      // The list may have changed since the search, so the hit is looked up by id; without a match
      // nothing is chosen, though the hit stays marked.
      const place = colours().findIndex(({ id }) => id === wanted?.id)
      if (place >= 0) choose(place)
    },
    close() {
      isOpen.value = false
      text.value = ''
      found.value = []
      marked.value = undefined
    },
  })
}
