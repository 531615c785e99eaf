import { availableParallelism } from 'node:os'
import type { Body } from '../shop/cars'
import { Threads } from '../threads'
import type { Maker } from './bodies'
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
export type Order = ScanOrder | SurveyOrder | LightOrder

/** One core is left to the server. */
const size = Math.min(8, Math.max(1, availableParallelism() - 1))
const threads = new Threads(new URL('./worker.ts', import.meta.url), size)

function run(order: ScanOrder): Promise<Shot>
function run(order: SurveyOrder): Promise<Float32Array>
function run(order: LightOrder): Promise<SharedArrayBuffer>
function run(order: Order): Promise<unknown> {
  return threads.run(order)
}
export const pool = { size, run }
