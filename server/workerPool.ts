import { Worker } from 'node:worker_threads'
import { currentPriority, type Priority, priorityChanges } from './priority'

/**
 * Memory limits of a thread, several times what a job needs. Without them, the garbage of a dozen threads would fill
 * the machine's memory.
 */
const LIMITS = { maxYoungGenerationSizeMb: 16, maxOldGenerationSizeMb: 512 }

interface Job {
  data: unknown
  priority: Priority
  resolve(result: unknown): void
  reject(error: Error): void
}

const IDLE_MS = 20_000

/**
 * A pool of worker threads that call `runJob` of one module. While any pool has an urgent job, no pool starts
 * background jobs.
 */
export class WorkerPool {
  private static readonly pools: WorkerPool[] = []
  /** Idle workers with the timers that end them. They are kept for a while, because they cache what they have built. */
  private readonly idle = new Map<Worker, NodeJS.Timeout>()
  private readonly busy = new Map<Worker, Job>()
  private readonly queue: Job[] = []

  constructor(
    private readonly module: URL,
    readonly size: number,
    /** Background jobs start only while fewer workers than this are busy. */
    private readonly maxBackground = size,
  ) {
    WorkerPool.pools.push(this)
    priorityChanges.on('change', () => this.startNext())
  }

  /** Runs a job in a worker. Short jobs that complete a request can go first. */
  run(data: unknown, position: 'first' | 'last' = 'last'): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const job = { data, priority: currentPriority(), resolve, reject }
      if (position === 'first') this.queue.unshift(job)
      else this.queue.push(job)
      this.startNext()
    })
  }

  private get hasUrgentJob() {
    return [...this.busy.values(), ...this.queue].some(({ priority }) => priority.isUrgent)
  }

  private startNext() {
    while (this.queue.length && this.busy.size < this.size) {
      const urgent = this.queue.findIndex(({ priority }) => priority.isUrgent)
      if (urgent < 0 && this.busy.size >= this.maxBackground) return
      if (urgent < 0 && WorkerPool.pools.some(({ hasUrgentJob }) => hasUrgentJob)) return
      const [job] = this.queue.splice(Math.max(0, urgent), 1)
      const worker = [...this.idle.keys()].at(-1) ?? this.startWorker()
      clearTimeout(this.idle.get(worker))
      this.idle.delete(worker)
      this.busy.set(worker, job!)
      worker.ref()
      worker.postMessage(job!.data)
    }
  }

  private startWorker(): Worker {
    const worker = new Worker(new URL('./workerEntry.mjs', import.meta.url), {
      workerData: this.module.href,
      resourceLimits: LIMITS,
    })
    const finishJob = (outcome: { result?: unknown; error?: string }) => {
      const job = this.busy.get(worker)
      this.busy.delete(worker)
      if (outcome.error) job?.reject(new Error(outcome.error))
      else job?.resolve(outcome.result)
    }
    worker.on('message', (outcome) => {
      finishJob(outcome)
      // Idle threads must not keep the server or a test from exiting.
      worker.unref()
      const end = () => {
        this.idle.delete(worker)
        void worker.terminate()
      }
      this.idle.set(worker, setTimeout(end, IDLE_MS).unref())
      priorityChanges.emit('change')
    })
    const handleCrash = (error: unknown) => {
      clearTimeout(this.idle.get(worker))
      this.idle.delete(worker)
      finishJob({ error: String(error) })
      priorityChanges.emit('change')
    }
    worker.on('error', handleCrash)
    worker.on('exit', () => handleCrash('The thread has ended'))
    return worker
  }
}
