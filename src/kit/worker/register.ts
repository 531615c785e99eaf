import type { WorkerMessage } from './names'

/** Longest wait for the worker, because some browsers refuse it without an error. */
const WAIT_MS = 10_000

let started: Promise<boolean> | undefined

/** Resolves to true when the worker can serve saved files to this page, or to false if it can't. */
export function workerReady(): Promise<boolean> {
  const late = () => new Promise<boolean>((resolve) => setTimeout(resolve, WAIT_MS, false))
  return (started ??= Promise.race([start(), late()]))
}

export async function sendToWorker(message: WorkerMessage): Promise<void> {
  const { active } = await navigator.serviceWorker.ready
  active?.postMessage(message)
}

/** Caches the newest release for offline use. Only the worker of that release can do it, so look for an update of the worker first. */
export async function keepOffline(): Promise<void> {
  const registration = await navigator.serviceWorker.ready
  // This fails without a network; then the current worker is used.
  await registration.update().catch(() => {})
  const next = registration.installing ?? registration.waiting
  if (next) await settled(next)
  await sendToWorker({ ask: 'keep offline' })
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
  // Service workers exist only on https and localhost.
  if (!('serviceWorker' in navigator)) return false
  try {
    await navigator.serviceWorker.register('/sw.js')
    await navigator.serviceWorker.ready
    if (navigator.serviceWorker.controller) return true
    // On the first visit, and after a forced reload, the worker doesn't control the page until it is asked to.
    const controlled = new Promise<void>((resolve) =>
      navigator.serviceWorker.addEventListener('controllerchange', () => resolve(), { once: true }),
    )
    await sendToWorker({ ask: 'serve this page' })
    await controlled
    return true
  } catch (error) {
    console.error(error)
    return false
  }
}
