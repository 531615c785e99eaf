/** The process that draws; `painter.ts` opens and closes it. */
import { colourAt, type DrawOptions, drawPicture } from './car'
import { preparePictures } from './firstPictures'
import type { SampleColoursParams } from './steerCommands'
import { drawFor, wishes } from './wish'

const orders = {
  picture: drawPicture,
  ahead: preparePictures,
  /** What a car shows in some directions: the colours that its pictures have there. */
  colours: ({ car, look, view, directions }: SampleColoursParams, options: DrawOptions) =>
    Promise.all(
      directions.map(async (direction) => (await colourAt(car, look, view, direction, options)).rgb),
    ),
}
export type Orders = typeof orders

export interface Call {
  id: number
  isUrgent: boolean
  /** Without one, an earlier call has become less urgent. */
  order?: { name: keyof Orders; question: unknown[] }
}
export interface Answer {
  id: number
  result?: unknown
  error?: string
}

const answer = (content: Answer) => process.send!(content)
const underWay = new Map<number, { isUrgent: boolean }>()

process.on('message', async ({ id, isUrgent, order }: Call) => {
  if (!order) {
    Object.assign(underWay.get(id) ?? {}, { isUrgent })
    wishes.emit('change')
    return
  }
  const wish = { isUrgent }
  underWay.set(id, wish)
  try {
    const draw = orders[order.name] as (...question: unknown[]) => Promise<unknown>
    answer({ id, result: await drawFor(wish, () => draw(...order.question)) })
  } catch (error) {
    answer({ id, error: String(error) })
  } finally {
    underWay.delete(id)
  }
})
process.on('disconnect', () => process.exit())
