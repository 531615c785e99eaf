import type { WorkerMessage } from './names'

let started: Promise<boolean> | undefined

/** Resolves to true once saved files are served to this page. */
export function workerReady(): Promise<boolean> {
  return (started ??= start())
}

export async function tellWorker(message: WorkerMessage): Promise<void> {
  const { active } = await navigator.serviceWorker.ready
  active?.postMessage(message)
}

async function start(): Promise<boolean> {
  // Absent where the address is neither https nor this device itself.
  if (!('serviceWorker' in navigator)) return false
  try {
    await navigator.serviceWorker.register('/sw.js')
    await navigator.serviceWorker.ready
    if (navigator.serviceWorker.controller) return true
    // After the first visit, and after a reload that went past the worker, it has to be asked.
    const controlled = new Promise<void>((resolve) =>
      navigator.serviceWorker.addEventListener('controllerchange', () => resolve(), { once: true }),
    )
    await tellWorker({ ask: 'serve this page' })
    await controlled
    return true
  } catch (error) {
    console.error(error)
    return false
  }
}
