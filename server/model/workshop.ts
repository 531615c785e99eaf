import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'
import type { Picture, Studio } from '../car/studio'
import { carOn } from './covers'
import type { ModelOrder } from './make'

export const GLB = 'model/gltf-binary'

const here = new URL('./', import.meta.url)
/** Kept files are made anew when the program that makes them has changed. */
const GROUPS = { scenes: /^(scen|hall|evening)/, covers: /^(covers|photo|shine|liveries)/, cars: /./ }
type Group = keyof typeof GROUPS
const groupOf = (name: string) => (Object.keys(GROUPS) as Group[]).find((group) => GROUPS[group].test(name))!
const versionOf = (...groups: Group[]) =>
  readdirSync(fileURLToPath(here))
    .filter((name) => groups.includes(groupOf(name)) && !name.endsWith('.test.ts'))
    .sort()
    .reduce((hash, name) => hash.update(readFileSync(new URL(name, here))), createHash('sha1'))
    .digest('hex')
const VERSIONS = {
  scenes: versionOf('scenes'),
  covers: versionOf('scenes', 'covers', 'cars'),
  cars: versionOf('cars'),
}

/** Threads at work at the same time. Idle ones stay: they remember the cars that they photographed. */
const TOGETHER = 3
let running = 0
const idle: Worker[] = []
const waiting: (() => void)[] = []

/** Makes a file in a thread of its own: the server answers meanwhile. */
async function made(order: ModelOrder, isSmall: boolean, car?: Uint8Array): Promise<Buffer> {
  if (running >= TOGETHER) await new Promise<void>((resolve) => waiting.push(resolve))
  running++
  const worker = idle.pop() ?? new Worker(new URL('./startWorker.mjs', import.meta.url))
  worker.ref()
  try {
    const file = await new Promise<Uint8Array>((resolve, reject) => {
      worker.once('message', (answer: { file?: Uint8Array; error?: string }) =>
        answer.file ? resolve(answer.file) : reject(new Error(answer.error)),
      )
      worker.once('error', reject)
      // A copy of its own begins where numbers may begin.
      worker.postMessage({ order, isSmall, car: car && Uint8Array.from(car) })
    })
    // An idle thread must not keep the server, or a test, from ending.
    worker.unref()
    idle.push(worker)
    return Buffer.from(file)
  } catch (error) {
    void worker.terminate()
    throw error
  } finally {
    // All of them would take those along with which the thread's messages arrive.
    for (const event of ['message', 'error']) worker.removeAllListeners(event)
    running--
    waiting.shift()?.()
  }
}

/** A model or a picture, made once and kept. Tests, which draw everything smaller, get small ones. */
export function modelFile(studio: Studio, order: ModelOrder, type: string): Promise<Picture> {
  const isSmall = studio.scaled(100) < 100
  const version = VERSIONS[order.kind === 'cover' ? 'covers' : 'scene' in order ? 'scenes' : 'cars']
  return studio.kept(['model', version, order, isSmall], async () => {
    const body = order.kind === 'cover' ? carOn(order.of) : undefined
    const car = body && (await modelFile(studio, { kind: 'car', body }, GLB)).body
    return { body: await made(order, isSmall, car), type }
  })
}
