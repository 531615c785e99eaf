// Starts a module in a worker thread. Worker threads don't inherit the TypeScript loader, so it is registered here.
import { setPriority } from 'node:os'
import { parentPort, workerData } from 'node:worker_threads'
import { register } from 'tsx/esm/api'

// On Linux, this lowers only the priority of this thread, so that other programs stay fast.
if (process.platform === 'linux') setPriority(5)

register()
const { runJob } = await import(workerData)
parentPort.on('message', async (job) => {
  try {
    const [result, transfer] = await runJob(job)
    parentPort.postMessage({ result }, transfer)
  } catch (error) {
    parentPort.postMessage({ error: String(error) })
  }
})
