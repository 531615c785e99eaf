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

const IDLE_MS = 20_000

/** Threads that run the `answer` of one module. While somebody waits for a picture, nothing is drawn ahead anywhere. */
export class Threads {
  private static readonly all: Threads[] = []
  /** They stay for a while, and remember what they built. */
  private readonly idle = new Map<Worker, NodeJS.Timeout>()
  private readonly busy = new Map<Worker, Task>()
  private readonly waiting: Task[] = []

  constructor(
    private readonly module: URL,
    readonly size: number,
    /** How many may do what nobody waits for. */
    private readonly ahead = size,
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
      if (urgent < 0 && this.busy.size >= this.ahead) return
      if (urgent < 0 && Threads.all.some(({ isWaitedFor }) => isWaitedFor)) return
      const [task] = this.waiting.splice(Math.max(0, urgent), 1)
      const worker = [...this.idle.keys()].at(-1) ?? this.start()
      clearTimeout(this.idle.get(worker))
      this.idle.delete(worker)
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
      // An idle thread must not keep the server, or a test, from ending.
      worker.unref()
      const end = () => {
        this.idle.delete(worker)
        void worker.terminate()
      }
      this.idle.set(worker, setTimeout(end, IDLE_MS).unref())
      wishes.emit('change')
    })
    const lose = (error: unknown) => {
      clearTimeout(this.idle.get(worker))
      this.idle.delete(worker)
      settle({ error: String(error) })
      wishes.emit('change')
    }
    worker.on('error', lose)
    worker.on('exit', () => lose('The thread has ended'))
    return worker
  }
}
