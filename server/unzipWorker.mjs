// Worker thread that unpacks a zip archive. Plain JavaScript, because compiling TypeScript would delay its start.
import { parentPort, workerData } from 'node:worker_threads'
import { unzipSync } from 'fflate'

try {
  const files = unzipSync(workerData, { filter: ({ name }) => !name.endsWith('/') })
  parentPort.postMessage(files, [...new Set(Object.values(files).map(({ buffer }) => buffer))])
} catch {
  parentPort.postMessage(null)
}
