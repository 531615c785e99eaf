import type { WorkerMessage } from './names'

/** A browser that refuses the worker doesn't always say so. */
const WAIT_MS = 10_000

let started: Promise<boolean> | undefined

/** Resolves to true once saved files are served to this page, to false where they can't be. */
export function workerReady(): Promise<boolean> {
  const late = () => new Promise<boolean>((resolve) => setTimeout(resolve, WAIT_MS, false))
  return (started ??= Promise.race([start(), late()]))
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
