/*
 * Maps command names to handlers that each take at most one object of parameters and pass the work
 * to the steering rules, the record collections, the files or the drawing process. `add` returns
 * the id of a rule, which `release` and `met` need later.
 */
import type { DrawOptions } from './car'
import type { ShopRequest } from './endpoint'
import type { Files } from './files'
import { readColorsInChildProcess } from './drawingProcess'
import { accountsOf, openSession } from './sessions'
import type { Look } from './shop/parts'
import type { Action, Steering } from './steering'

/** Asks which colors a car's panorama shows in some directions. */
export interface SampleColorsParams {
  car: number
  look: Look
  view: number
  directions: [x: number, y: number, z: number][]
}

/** Commands of the tests, each at `POST steer/NAME`. The client is `tests/shop.ts`. */
export const steerCommands = (
  steering: Steering,
  files: Files,
  collection: ShopRequest['collection'],
  pictures: DrawOptions,
  clearState: () => void,
) => ({
  // Without `times`, the rule applies to one request.
  add: ({ pattern, act, times }: { pattern: string; act: Action; times?: number }) =>
    steering.add(pattern, act, times),
  release: ({ id }: { id: number }) => steering.release(id),
  // Waits until the rule has matched `count` requests, 1 by default. An unknown id counts as met
  // at once.
  met: ({ id, count }: { id: number; count?: number }) => steering.matched(id, count),
  requests: ({ pattern, atLeast }: { pattern: string; atLeast?: number }) =>
    steering.requests(pattern, atLeast),
  records: ({ name }: { name: string }) => collection(name).all(),
  insert: ({ name, record }: { name: string; record: object }) => collection(name).insert(record),
  store: ({ path, base64 }: { path: string; base64: string }) =>
    files.store(path, Buffer.from(base64, 'base64')),
  colors: (params: SampleColorsParams) => readColorsInChildProcess(params, pictures),
  signIn({ phone }: { phone: string }) {
    const account = accountsOf(collection)
      .all()
      .find(({ info }) => info.phone === phone)
    if (!account) throw new Error(`No sample account has the phone number ${phone}`)
    return openSession(collection, account)
  },
  // `void` keeps the assigned `true` out of the result. The mode lasts until `reset`.
  sendTexts: () => void (steering.sendsTexts = true),
  /** Signs out all accounts. */
  endSessions() {
    const sessions = collection('sessions')
    for (const { id } of sessions.all()) sessions.remove(id)
  },
  /** Restores the initial state: no rules, only the sample records, no uploads. */
  reset() {
    // This releases held requests, but they continue only after this synchronous function has
    // returned, so `clearState` is called before they go on.
    steering.reset()
    clearState()
  },
})
