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

/** Browsers take their time to look for a worker of a newer release, and only that one keeps it. */
export async function keepOffline(): Promise<void> {
  const registration = await navigator.serviceWorker.ready
  // Fails without a network, which needs no newer one.
  await registration.update().catch(() => {})
  const next = registration.installing ?? registration.waiting
  if (next) await settled(next)
  await tellWorker({ ask: 'keep offline' })
}

const settled = (worker: ServiceWorker) =>
  new Promise<void>((resolve) => {
    const check = () => {
      if (worker.state === 'activated' || worker.state === 'redundant') resolve()
    }
    worker.addEventListener('statechange', check)
    check()
  })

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
