import { Worker } from 'node:worker_threads'
import { currentWish, type Wish } from './wish'

interface Task {
  order: unknown
  wish: Wish
  resolve(result: unknown): void
  reject(error: Error): void
}

/** Threads that run the `answer` of one module: first for whoever waits, then for what is drawn ahead. */
export class Threads {
  private readonly idle: Worker[] = []
  private readonly busy = new Map<Worker, Task>()
  private readonly waiting: Task[] = []

  /** Long work that is done ahead leaves `free` threads to those who wait. */
  constructor(
    private readonly module: URL,
    readonly size: number,
    private readonly free = 0,
  ) {}

  run(order: unknown): Promise<unknown> {
    return new Promise((resolve, reject) => {
      this.waiting.push({ order, wish: currentWish(), resolve, reject })
      this.next()
    })
  }

  private next() {
    while (this.waiting.length && this.busy.size < this.size) {
      const urgent = this.waiting.findIndex(({ wish }) => wish.isUrgent)
      if (urgent < 0 && this.busy.size >= this.size - this.free) return
      const [task] = this.waiting.splice(Math.max(0, urgent), 1)
      const worker = this.idle.pop() ?? this.start()
      this.busy.set(worker, task!)
      worker.ref()
      worker.postMessage(task!.order)
    }
  }

  private start(): Worker {
    const worker = new Worker(new URL('./thread.mjs', import.meta.url), { workerData: this.module.href })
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
      this.next()
    })
    worker.on('error', (error) => {
      settle({ error: String(error) })
      this.next()
    })
    return worker
  }
}
