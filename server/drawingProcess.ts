/**
 * Draws pictures in a child process. Drawing needs much memory, and a process returns little of it to the system.
 * Therefore, after a pause, a new child process replaces the old one.
 */
import { type ChildProcess, fork } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import type { DrawOptions } from './car'
import type { JobResult, JobMessage, DrawingFunctions } from './drawingProcessMain'

interface JobOptions {
  /** No request waits for the result yet. */
  isBackground?: boolean
  /** Aborted when no request waits any more. The job then continues in the background. */
  requestClosed?: AbortSignal
}
interface PendingJob {
  resolve(result: unknown): void
  reject(error: Error): void
}

const IDLE_MS = 60_000

let childProcess: ChildProcess | undefined
let hasDrawn = false
let restartTimer: NodeJS.Timeout | undefined
const pending = new Map<number, PendingJob>()
let lastId = 0

function forkChildProcess(): ChildProcess {
  const child = fork(fileURLToPath(new URL('./drawingProcessMain.ts', import.meta.url)), {
    execArgv: ['--import', 'tsx'],
    serialization: 'advanced',
    // Otherwise the C library keeps a heap for each thread.
    env: { ...process.env, MALLOC_ARENA_MAX: '2' },
  })
  child.on('message', ({ id, result, error }: JobResult) => {
    const job = pending.get(id)
    pending.delete(id)
    if (error) job?.reject(new Error(error))
    else job?.resolve(result)
    if (pending.size === 0) scheduleRestart()
  })
  child.on('exit', () => {
    if (child !== childProcess) return
    childProcess = undefined
    for (const { reject } of pending.values()) reject(new Error('The drawing process has ended'))
    pending.clear()
  })
  hasDrawn = false
  return child
}

/** Lets the server or a test exit while the child process is idle, and replaces the process after a pause. */
function scheduleRestart() {
  childProcess?.unref()
  childProcess?.channel?.unref()
  clearTimeout(restartTimer)
  restartTimer = setTimeout(() => {
    if (!hasDrawn) return
    const old = childProcess
    childProcess = forkChildProcess()
    old?.kill()
    scheduleRestart()
  }, IDLE_MS).unref()
}

function run<Name extends keyof DrawingFunctions>(
  name: Name,
  args: Parameters<DrawingFunctions[Name]>,
  { isBackground = false, requestClosed }: JobOptions = {},
) {
  clearTimeout(restartTimer)
  const child = (childProcess ??= forkChildProcess())
  hasDrawn = true
  child.ref()
  child.channel?.ref()
  const id = ++lastId
  const message: JobMessage = { id, isUrgent: !isBackground && !requestClosed?.aborted, job: { name, args } }
  child.send(message)
  const lowerPriority = () => child.connected && child.send({ id, isUrgent: false } satisfies JobMessage)
  requestClosed?.addEventListener('abort', lowerPriority)
  return new Promise((resolve, reject) => pending.set(id, { resolve, reject })).finally(() =>
    requestClosed?.removeEventListener('abort', lowerPriority),
  ) as ReturnType<DrawingFunctions[Name]>
}

/** Draws the picture at a path below the CDN's base URL, or reads it from the cache. */
export const drawInChildProcess = (path: string, options: DrawOptions, jobOptions?: JobOptions) =>
  run('picture', [path, options], jobOptions)

/** Draws the first pages' pictures before they are requested. */
export const pregenerateInChildProcess = (options: DrawOptions) =>
  run('pregenerate', [options], { isBackground: true })

export const readColorsInChildProcess = (...args: Parameters<DrawingFunctions['colors']>) =>
  run('colors', args)
