// A worker thread starts without the loader that reads TypeScript, whichever program started it.
import { parentPort, workerData } from 'node:worker_threads'
import { register } from 'tsx/esm/api'

register()
const { make } = await import('./make.ts')
parentPort.postMessage(await make(workerData.order, workerData.isSmall))
