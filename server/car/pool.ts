import { availableParallelism } from 'node:os'
import type { Body } from '../shop/cars'
import { Threads } from '../threads'
import type { Maker } from './bodies'
import type { Picture, PrintOrder } from './prints'
import type { Scan, Shot } from './scan'
import type { Scenery } from './scene'

/** Which scene is meant. */
export interface Place {
  body: Body
  /** Who furnished the cabin, if not the body's own maker. */
  maker?: Maker
  scenery: Scenery
}
export interface ScanOrder extends Scan, Place {
  /** The body's light, gathered once by one worker. */
  light: SharedArrayBuffer
}
/** One part of the survey of a body's light. */
export interface SurveyOrder extends Place {
  part: number
  parts: number
}
/** The light itself, once the whole survey is there. */
export interface LightOrder extends Place {
  rays: Float32Array
}
export type Order = ScanOrder | SurveyOrder | LightOrder | PrintOrder

/** One core is left to the server; while nobody waits, half of them are left to whoever works on this machine. */
const cores = availableParallelism()
const size = Math.min(8, Math.max(1, cores - 1))
const threads = new Threads(new URL('./worker.ts', import.meta.url), size, Math.max(1, (cores >> 1) - 1))

function run(order: ScanOrder): Promise<Shot>
function run(order: SurveyOrder): Promise<Float32Array>
function run(order: LightOrder): Promise<SharedArrayBuffer>
function run(order: Exclude<Order, PrintOrder>): Promise<unknown> {
  return threads.run(order)
}
/** Whoever waits for a picture whose shots are there needs nothing but this. */
async function print(order: PrintOrder): Promise<Picture> {
  const { body, type } = (await threads.run(order, 'first')) as Picture
  return { body: Buffer.from(body), type }
}
export const pool = { size, run, print }
