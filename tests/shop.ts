import type { SampleColorsParams } from '../server/steerCommands'
import type { Action, RecordedRequest } from '../server/steering'

/**
 * Steers the sample shop from a test. A pattern is an endpoint's name or a file's path in which "*" stands for any text;
 * each order counts for the next answer unless `times` says more.
 */
export class Shop {
  constructor(
    /** Address of the shop: API base, and CDN base with "/" behind it. */
    readonly origin: string,
  ) {}

  /** Keeps answers back until `release`. */
  async hold(pattern: string, times = 1) {
    const id = await this.add(pattern, { do: 'hold' }, times)
    return {
      /** Settles when the request has come (or so many of them). */
      arrived: (count = 1) => this.ask('met', { id, count }),
      release: () => this.ask('release', { id }),
    }
  }

  delay = (pattern: string, ms: number, times = 1) => this.add(pattern, { do: 'delay', ms }, times)

  /** A refusal with the server's own words. */
  refuse = (pattern: string, code = 0, msg = '', times = 1) =>
    this.add(pattern, { do: 'answer', answer: { code, msg } }, times)

  /** Another success than the shop's own. */
  answer = (pattern: string, data: unknown, times = 1) =>
    this.add(pattern, { do: 'answer', answer: { data } }, times)

  /** An HTTP status, or no answer at all. */
  break = (pattern: string, status: number | 'no answer', times = 1) =>
    this.add(pattern, status === 'no answer' ? { do: 'silence' } : { do: 'status', status }, times)

  /** Requests so far; with `atLeast` it waits until so many have come. */
  requests = (pattern: string, atLeast = 0) => this.ask<RecordedRequest[]>('requests', { pattern, atLeast })

  /** What the shop has stored, such as "shares". */
  records = <T = Record<string, unknown>>(name: string) => this.ask<T[]>('records', { name })
  insert = <T extends { id: number }>(name: string, record: Omit<T, 'id'>) =>
    this.ask<T>('insert', { name, record })

  /** A file under the CDN base, or undefined. */
  async file(path: string): Promise<Buffer | undefined> {
    const answer = await fetch(`${this.origin}/${path}`)
    return answer.ok ? Buffer.from(await answer.arrayBuffer()) : undefined
  }

  /** Puts a file under the CDN base, in place of a drawn one. */
  store = (path: string, content: Buffer) =>
    this.ask<string>('store', { path, base64: content.toString('base64') })

  /** What a car shows in some directions, as red, green and blue. */
  colors = (asked: SampleColorsParams) => this.ask<[number, number, number][]>('colors', asked)

  /** A valid session key of a sample account. */
  signIn = (phone: string) => this.ask<string>('signIn', { phone })

  /** From now on no session key is known. */
  endSessions = () => this.ask('endSessions')

  /** The shop as on its first day. */
  reset = () => this.ask('reset')

  private add = (pattern: string, act: Action, times: number) =>
    this.ask<number>('add', { pattern, act, times })

  private async ask<T = void>(verb: string, body: object = {}): Promise<T> {
    const answer = await fetch(`${this.origin}/steer/${verb}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    })
    if (!answer.ok) throw new Error(`The sample shop can't ${verb} ${JSON.stringify(body)}`)
    return answer.json() as Promise<T>
  }
}
