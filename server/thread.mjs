// A worker thread starts without the loader that reads TypeScript, whichever program started it.
import { setPriority } from 'node:os'
import { parentPort, workerData } from 'node:worker_threads'
import { register } from 'tsx/esm/api'

// On Linux a thread has a priority of its own: whoever works on this machine goes first.
if (process.platform === 'linux') setPriority(5)

register()
const { answer } = await import(workerData)
parentPort.on('message', async (order) => {
  try {
    const [result, transfer] = await answer(order)
    parentPort.postMessage({ result }, transfer)
  } catch (error) {
    parentPort.postMessage({ error: String(error) })
  }
})
