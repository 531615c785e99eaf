// A worker thread starts without the loader that reads TypeScript, whichever program started it.
import { parentPort } from 'node:worker_threads'
import { register } from 'tsx/esm/api'

register()
const { make } = await import('./make.ts')
parentPort.on('message', async ({ order, isSmall, car }) => {
  try {
    parentPort.postMessage({ file: await make(order, isSmall, car) })
  } catch (error) {
    parentPort.postMessage({ error: String(error) })
  }
})
