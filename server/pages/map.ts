import { readFile } from 'node:fs/promises'
import { definePages } from '../endpoint'

/** On it a shop picks its place: a town plan that is the same wherever the device stands. */
export default definePages({
  'GET mapIframe/mapIframe': async () => ({
    body: await readFile(new URL('./map.html', import.meta.url)),
  }),
})
