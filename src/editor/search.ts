import { reactive } from 'vue'

/** Finds things by a part of their title. What was found stands until the search is closed. */
export function useSearch<Found>(find: (text: string) => Found[], toast: (text: string) => void) {
  const search = reactive({
    text: '',
    found: [] as Found[],
    run() {
      if (!search.text) return toast('请输入内容')
      search.found = find(search.text) as typeof search.found
      if (!search.found.length) toast('无对应搜索内容')
    },
    clear() {
      search.text = ''
      search.found = []
    },
  })
  return search
}
