import { readFile } from 'node:fs/promises'
import { definePages } from '../endpoint'

/** Map on which a shop chooses its location. It always shows the same invented town. */
export default definePages({
  'GET mapIframe/mapIframe': async () => ({
    body: await readFile(new URL('./map.html', import.meta.url)),
  }),
})
