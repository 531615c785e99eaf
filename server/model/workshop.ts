import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'
import type { Studio } from '../car/studio'
import type { ModelOrder } from './make'

const here = new URL('./', import.meta.url)
/** Kept files are made anew when the program that makes them has changed; scenes don't change with the cars. */
const SCENE_FILES = /^(scen|hall|evening)/
const versionOf = (isOfScenes: boolean) =>
  readdirSync(fileURLToPath(here))
    .filter((name) => SCENE_FILES.test(name) === isOfScenes)
    .sort()
    .reduce((hash, name) => hash.update(readFileSync(new URL(name, here))), createHash('sha1'))
    .digest('hex')
const VERSIONS = { scenes: versionOf(true), cars: versionOf(false) }

/** Threads at work at the same time. Idle ones stay: they remember the cars that they photographed. */
const TOGETHER = 3
let running = 0
const idle: Worker[] = []
const waiting: (() => void)[] = []

/** Makes a file in a thread of its own: the server answers meanwhile. */
async function made(order: ModelOrder, isSmall: boolean): Promise<Buffer> {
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
      worker.postMessage({ order, isSmall })
    })
    // An idle thread must not keep the server, or a test, from ending.
    worker.unref()
    idle.push(worker)
    return Buffer.from(file)
  } catch (error) {
    void worker.terminate()
    throw error
  } finally {
    worker.removeAllListeners()
    running--
    waiting.shift()?.()
  }
}

/** A model or a scene's picture, made once and kept. Tests, which draw everything smaller, get small ones. */
export function modelFile(studio: Studio, order: ModelOrder, type: string) {
  const isSmall = studio.scaled(100) < 100
  const version = 'scene' in order ? VERSIONS.scenes : VERSIONS.cars
  return studio.kept(['model', version, order, isSmall], async () => ({
    body: await made(order, isSmall),
    type,
  }))
}
