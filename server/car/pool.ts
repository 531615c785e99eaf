import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'
import type { Body } from '../shop/cars'
import type { Maker } from './bodies'
import type { Scan, Shot } from './scan'
import type { Scenery } from './scene'

/** Which scene is meant. */
export interface Place {
  body: Body
  /** Who furnished the cabin, if not the body's own maker. */
  maker?: Maker
  scenery: Scenery
}
export interface ScanOrder extends Scan, Place {
  /** The body's light, gathered once by one worker. */
  light: SharedArrayBuffer
}
/** One part of the survey of a body's light. */
export interface SurveyOrder extends Place {
  part: number
  parts: number
}
/** The light itself, once the whole survey is there. */
export interface LightOrder extends Place {
  rays: Float32Array
}
export type Order = ScanOrder | SurveyOrder | LightOrder
/** Shared by all parts of a picture, so that a prepared one can become urgent on its way. */
export interface Priority {
  isUrgent: boolean
}

interface Task {
  order: Order
  priority: Priority
  resolve(result: unknown): void
  reject(error: Error): void
}

/** One core is left to the server; somebody waiting for a picture goes before what is prepared. */
class Pool {
  readonly size = Math.min(6, Math.max(1, availableParallelism() - 1))
  private readonly idle: Worker[] = []
  private readonly busy = new Map<Worker, Task>()
  private readonly waiting: Task[] = []

  run(order: ScanOrder, priority: Priority): Promise<Shot>
  run(order: SurveyOrder, priority: Priority): Promise<Float32Array>
  run(order: LightOrder, priority: Priority): Promise<SharedArrayBuffer>
  run(order: Order, priority: Priority): Promise<unknown> {
    return new Promise((resolve, reject) => {
      this.waiting.push({ order, priority, resolve, reject })
      this.next()
    })
  }

  private next() {
    while (this.waiting.length) {
      const worker = this.idle.pop() ?? (this.busy.size < this.size ? this.start() : undefined)
      if (!worker) return
      // What was asked for last is what somebody looks at now.
      const urgent = this.waiting.findLastIndex((task) => task.priority.isUrgent)
      const [task] = this.waiting.splice(Math.max(0, urgent), 1)
      this.busy.set(worker, task!)
      worker.ref()
      worker.postMessage(task!.order)
    }
  }

  private start(): Worker {
    const worker = new Worker(new URL('./startWorker.mjs', import.meta.url))
    const settle = (answer: { result?: unknown; error?: string }) => {
      const task = this.busy.get(worker)
      this.busy.delete(worker)
      if (answer.error) task?.reject(new Error(answer.error))
      else task?.resolve(answer.result)
    }
    worker.on('message', (answer) => {
      settle(answer)
      // An idle worker must not keep the server, or a test, from ending.
      worker.unref()
      this.idle.push(worker)
      this.next()
    })
    worker.on('error', (error) => {
      settle({ error: String(error) })
      this.next()
    })
    return worker
  }
}

export const pool = new Pool()
