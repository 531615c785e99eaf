import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'
import type { Body } from '../shop/cars'
import type { Camera } from './camera'

/** Some rows of a picture that a worker traces or, afterwards, refines. */
export interface Band {
  body: Body
  eye: readonly [number, number, number]
  camera: Camera
  width: number
  height: number
  from: number
  to: number
  samples: SharedArrayBuffer
  isRefining: boolean
}
export interface Refined {
  /** Pixels that hold an outline, in reading order, with four samples for each. */
  pixels: Uint32Array<ArrayBuffer>
  fine: Uint16Array<ArrayBuffer>
}

interface Task {
  band: Band
  urgent: boolean
  resolve(refined: Refined | undefined): void
  reject(error: Error): void
}

/** Half of the machine's cores trace; somebody waiting for a picture goes before what is prepared. */
class Pool {
  private readonly size = Math.max(1, Math.floor(availableParallelism() / 2))
  private readonly idle: Worker[] = []
  private readonly busy = new Map<Worker, Task>()
  private readonly waiting: Task[] = []

  run(band: Band, urgent: boolean): Promise<Refined | undefined> {
    return new Promise((resolve, reject) => {
      const task = { band, urgent, resolve, reject }
      const behind = urgent ? this.waiting.findIndex((other) => !other.urgent) : -1
      if (behind < 0) this.waiting.push(task)
      else this.waiting.splice(behind, 0, task)
      this.next()
    })
  }

  private next() {
    while (this.waiting.length) {
      const worker = this.idle.pop() ?? (this.busy.size < this.size ? this.start() : undefined)
      if (!worker) return
      const task = this.waiting.shift()!
      this.busy.set(worker, task)
      worker.ref()
      worker.postMessage({ id: 0, band: task.band })
    }
  }

  private start(): Worker {
    const worker = new Worker(new URL('./startWorker.mjs', import.meta.url))
    const settle = (answer: { refined?: Refined; error?: string }) => {
      const task = this.busy.get(worker)
      this.busy.delete(worker)
      if (answer.error) task?.reject(new Error(answer.error))
      else task?.resolve(answer.refined)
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
