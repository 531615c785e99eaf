import { Worker } from 'node:worker_threads'
import { currentWish, type Wish, wishes } from './wish'

/** Several times what any work needs. Without them a dozen threads collect rubbish until the machine is full. */
const LIMITS = { maxYoungGenerationSizeMb: 16, maxOldGenerationSizeMb: 512 }

interface Task {
  order: unknown
  wish: Wish
  resolve(result: unknown): void
  reject(error: Error): void
}

/** Threads that run the `answer` of one module. While somebody waits for a picture, nothing is drawn ahead anywhere. */
export class Threads {
  private static readonly all: Threads[] = []
  private readonly idle: Worker[] = []
  private readonly busy = new Map<Worker, Task>()
  private readonly waiting: Task[] = []

  /** Long work that is done ahead leaves `free` threads to those who wait. */
  constructor(
    private readonly module: URL,
    readonly size: number,
    private readonly free = 0,
  ) {
    Threads.all.push(this)
    wishes.on('change', () => this.next())
  }

  /** Short work that finishes something comes first. */
  run(order: unknown, place: 'first' | 'last' = 'last'): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const task = { order, wish: currentWish(), resolve, reject }
      if (place === 'first') this.waiting.unshift(task)
      else this.waiting.push(task)
      this.next()
    })
  }

  private get isWaitedFor() {
    return [...this.busy.values(), ...this.waiting].some(({ wish }) => wish.isUrgent)
  }

  private next() {
    while (this.waiting.length && this.busy.size < this.size) {
      const urgent = this.waiting.findIndex(({ wish }) => wish.isUrgent)
      if (urgent < 0 && this.busy.size >= this.size - this.free) return
      if (urgent < 0 && Threads.all.some(({ isWaitedFor }) => isWaitedFor)) return
      const [task] = this.waiting.splice(Math.max(0, urgent), 1)
      const worker = this.idle.pop() ?? this.start()
      this.busy.set(worker, task!)
      worker.ref()
      worker.postMessage(task!.order)
    }
  }

  private start(): Worker {
    const worker = new Worker(new URL('./thread.mjs', import.meta.url), {
      workerData: this.module.href,
      resourceLimits: LIMITS,
    })
    const settle = (answer: { result?: unknown; error?: string }) => {
      const task = this.busy.get(worker)
      this.busy.delete(worker)
      if (answer.error) task?.reject(new Error(answer.error))
      else task?.resolve(answer.result)
    }
    worker.on('message', (answer) => {
      settle(answer)
      // An idle thread must not keep the server, or a test, from ending. It stays, and remembers what it built.
      worker.unref()
      this.idle.push(worker)
      wishes.emit('change')
    })
    worker.on('error', (error) => {
      settle({ error: String(error) })
      wishes.emit('change')
    })
    return worker
  }
}
