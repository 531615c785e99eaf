import { reactive } from 'vue'

/** State of a search box: the text and its results. The results stay until `clear` is called. */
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
