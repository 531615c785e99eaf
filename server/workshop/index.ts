/** Models of cars and photographs of them: made in threads of their own, once for each version of what makes them. */
import { availableParallelism } from 'node:os'
import type { Picture } from '../car/prints'
import type { Studio } from '../car/studio'
import { carOn } from '../model/covers'
import type { ModelOrder } from '../model/make'
import { Threads } from '../threads'
import { versionOf } from '../version'
import type { WorkOrder } from './worker'

export const GLB = 'model/gltf-binary'

/** Kept files are made anew when the program that makes them has changed. */
const models = new URL('../model/', import.meta.url)
const VERSIONS = {
  scene: versionOf(models, 'scenes'),
  cover: versionOf(models, 'covers', 'models'),
  car: versionOf(models, 'models'),
}

/** Each remembers the cars that it photographed. Only one works ahead: a model takes seconds, and can't be put aside. */
const threads = new Threads(
  new URL('./worker.ts', import.meta.url),
  Math.min(4, Math.max(2, availableParallelism() >> 1)),
  1,
)

/** A model or a picture, made once and kept. Tests, which draw everything smaller, get small ones. */
export function modelFile(studio: Studio, order: ModelOrder, type: string): Promise<Picture> {
  const isSmall = studio.scaled(100) < 100
  const version = VERSIONS[order.kind === 'cover' ? 'cover' : 'scene' in order ? 'scene' : 'car']
  return studio.kept(['model', version, order, isSmall], async () => {
    const shown = order.kind === 'cover' ? carOn(order.of) : undefined
    const car = shown && (await modelFile(studio, { kind: 'car', ...shown }, GLB)).body
    const work: WorkOrder = { order, isSmall, car }
    return { body: Buffer.from((await threads.run(work)) as Uint8Array), type }
  })
}
