import { AsyncLocalStorage } from 'node:async_hooks'
import { EventEmitter } from 'node:events'

/**
 * Priority of a drawing job. It holds for everything that is done for the job, in all modules. Urgent jobs are those
 * that a request waits for.
 */
export interface Priority {
  readonly isUrgent: boolean
}

const current = new AsyncLocalStorage<Priority>()
const urgent: Priority = { isUrgent: true }
const background: Priority = { isUrgent: false }

export const currentPriority = () => current.getStore() ?? urgent

/** Runs `draw` with a priority, which may change meanwhile. */
export const withPriority = <T>(priority: Priority, draw: () => T): T => current.run(priority, draw)
/** Runs `draw` as a background job. */
export const inBackground = <T>(draw: () => T): T => current.run(background, draw)

/** Emits "change" when a waiting job may be allowed to start. */
export const priorityChanges = new EventEmitter<{ change: [] }>()

/**
 * Jobs that have started and not finished. A second call with the same name gets the promise of the first. A job is
 * urgent while one of its callers is.
 */
export class InFlight<T> {
  private readonly entries = new Map<string, { promise: Promise<T>; priorities: Set<Priority> }>()

  do(name: string, start: () => Promise<T>): Promise<T> {
    const existing = this.entries.get(name)
    if (existing) {
      existing.priorities.add(currentPriority())
      priorityChanges.emit('change')
      return existing.promise
    }
    const priorities = new Set([currentPriority()])
    const sharedPriority: Priority = {
      get isUrgent() {
        for (const priority of priorities) if (priority.isUrgent) return true
        return false
      },
    }
    const promise = current.run(sharedPriority, start).finally(() => this.entries.delete(name))
    this.entries.set(name, { promise, priorities: priorities })
    return promise
  }
}
