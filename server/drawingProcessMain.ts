/** The main module of the child process that draws. `drawingProcess.ts` starts and ends it. */
import { colorAt, type DrawOptions, drawPicture } from './car'
import { pregeneratePictures } from './pregenerate'
import type { SampleColorsParams } from './steerCommands'
import { withPriority, priorityChanges } from './priority'

const functions = {
  picture: drawPicture,
  pregenerate: pregeneratePictures,
  /** The colors that a car's pictures show in some directions. */
  colors: ({ car, look, view, directions }: SampleColorsParams, options: DrawOptions) =>
    Promise.all(
      directions.map(async (direction) => (await colorAt(car, look, view, direction, options)).rgb),
    ),
}
export type DrawingFunctions = typeof functions

export interface JobMessage {
  id: number
  isUrgent: boolean
  /** If it is missing, only the urgency of the earlier job with this id changes. */
  job?: { name: keyof DrawingFunctions; args: unknown[] }
}
export interface JobResult {
  id: number
  result?: unknown
  error?: string
}

const send = (content: JobResult) => process.send!(content)
const inFlight = new Map<number, { isUrgent: boolean }>()

process.on('message', async ({ id, isUrgent, job }: JobMessage) => {
  if (!job) {
    Object.assign(inFlight.get(id) ?? {}, { isUrgent })
    priorityChanges.emit('change')
    return
  }
  const priority = { isUrgent }
  inFlight.set(id, priority)
  try {
    const draw = functions[job.name] as (...args: unknown[]) => Promise<unknown>
    send({ id, result: await withPriority(priority, () => draw(...job.args)) })
  } catch (error) {
    send({ id, error: String(error) })
  } finally {
    inFlight.delete(id)
  }
})
process.on('disconnect', () => process.exit())
