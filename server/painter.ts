/**
 * Drawing takes much memory, and a process gives little of it back. So pictures are drawn in one of their own. After
 * a pause a fresh one takes its place, ready for the next visitor.
 */
import { type ChildProcess, fork } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import type { DrawOptions } from './car'
import type { Answer, Call, Orders } from './paintRoom'

interface Manner {
  /** Nobody waits for it yet. */
  isAhead?: boolean
  /** Aborted once nobody waits any more. */
  left?: AbortSignal
}
interface Waiting {
  resolve(result: unknown): void
  reject(error: Error): void
}

const PAUSE_MS = 60_000

let room: ChildProcess | undefined
let hasWorked = false
let pause: NodeJS.Timeout | undefined
const waiting = new Map<number, Waiting>()
let lastId = 0

function openRoom(): ChildProcess {
  const own = fork(fileURLToPath(new URL('./paintRoom.ts', import.meta.url)), {
    execArgv: ['--import', 'tsx'],
    serialization: 'advanced',
    // Without it the C library keeps a heap for each thread.
    env: { ...process.env, MALLOC_ARENA_MAX: '2' },
  })
  own.on('message', ({ id, result, error }: Answer) => {
    const order = waiting.get(id)
    waiting.delete(id)
    if (error) order?.reject(new Error(error))
    else order?.resolve(result)
    if (waiting.size === 0) rest()
  })
  own.on('exit', () => {
    if (own !== room) return
    room = undefined
    for (const { reject } of waiting.values()) reject(new Error('The drawing process has ended'))
    waiting.clear()
  })
  hasWorked = false
  return own
}

/** An idle process must not keep the server, or a test, from ending. */
function rest() {
  room?.unref()
  room?.channel?.unref()
  clearTimeout(pause)
  pause = setTimeout(() => {
    if (!hasWorked) return
    const old = room
    room = openRoom()
    old?.kill()
    rest()
  }, PAUSE_MS).unref()
}

function order<Name extends keyof Orders>(
  name: Name,
  question: Parameters<Orders[Name]>,
  { isAhead = false, left }: Manner = {},
) {
  clearTimeout(pause)
  const own = (room ??= openRoom())
  hasWorked = true
  own.ref()
  own.channel?.ref()
  const id = ++lastId
  const call: Call = { id, isUrgent: !isAhead && !left?.aborted, order: { name, question } }
  own.send(call)
  const putOff = () => own.connected && own.send({ id, isUrgent: false } satisfies Call)
  left?.addEventListener('abort', putOff)
  return new Promise((resolve, reject) => waiting.set(id, { resolve, reject })).finally(() =>
    left?.removeEventListener('abort', putOff),
  ) as ReturnType<Orders[Name]>
}

/** The picture that belongs to an address under the CDN base, drawn unless it was drawn before. */
export const drawnPicture = (path: string, options: DrawOptions, manner?: Manner) =>
  order('picture', [path, options], manner)

/** Draws what the first visitor will see before somebody waits for it. */
export const preparePictures = (options: DrawOptions) => order('ahead', [options], { isAhead: true })

export const drawnColours = (...question: Parameters<Orders['colours']>) => order('colours', question)
