/** Models of cars and photographs of them: made in threads of their own, once for each version of what makes them. */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import type { Picture } from '../car/prints'
import type { Studio } from '../car/studio'
import { carOn } from '../model/covers'
import type { ModelOrder } from '../model/make'
import { Threads } from '../threads'
import type { WorkOrder } from './worker'

export const GLB = 'model/gltf-binary'

const models = new URL('../model/', import.meta.url)
/** Kept files are made anew when the program that makes them has changed. */
const GROUPS = {
  scenes: /^(scen|hall|evening)/,
  covers: /^(covers|photo|shine|iridescence|sheens|liveries)/,
  cars: /./,
}
type Group = keyof typeof GROUPS
const groupOf = (name: string) => (Object.keys(GROUPS) as Group[]).find((group) => GROUPS[group].test(name))!
const versionOf = (...groups: Group[]) =>
  readdirSync(fileURLToPath(models))
    .filter((name) => groups.includes(groupOf(name)) && !name.endsWith('.test.ts'))
    .sort()
    .reduce((hash, name) => hash.update(readFileSync(new URL(name, models))), createHash('sha1'))
    .digest('hex')
const VERSIONS = {
  scenes: versionOf('scenes'),
  covers: versionOf('scenes', 'covers', 'cars'),
  cars: versionOf('cars'),
}

/** Each remembers the cars that it photographed. One is kept free: a model takes seconds, and can't be put aside. */
const threads = new Threads(
  new URL('./worker.ts', import.meta.url),
  Math.min(4, Math.max(2, availableParallelism() >> 1)),
  1,
)

/** A model or a picture, made once and kept. Tests, which draw everything smaller, get small ones. */
export function modelFile(studio: Studio, order: ModelOrder, type: string): Promise<Picture> {
  const isSmall = studio.scaled(100) < 100
  const version = VERSIONS[order.kind === 'cover' ? 'covers' : 'scene' in order ? 'scenes' : 'cars']
  return studio.kept(['model', version, order, isSmall], async () => {
    const shown = order.kind === 'cover' ? carOn(order.of) : undefined
    const car = shown && (await modelFile(studio, { kind: 'car', ...shown }, GLB)).body
    const work: WorkOrder = { order, isSmall, car }
    return { body: Buffer.from((await threads.run(work)) as Uint8Array), type }
  })
}
