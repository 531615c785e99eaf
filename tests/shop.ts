import type { SampleColorsParams } from '../server/steerCommands'
import type { Action, RecordedRequest } from '../server/steering'

/**
 * Controls the sample shop from a test. A pattern is the name of an endpoint or the path of a file; "*" matches any text.
 * Each call changes the next matching response, or the next `times` ones.
 */
export class Shop {
  constructor(
    /** Address of the shop. It is the base address of the API and, followed by "/", of the CDN. */
    readonly origin: string,
  ) {}

  /** Holds back responses until `release` is called. */
  async hold(pattern: string, times = 1) {
    const id = await this.add(pattern, { do: 'hold' }, times)
    return {
      /** Resolves when this many matching requests have arrived. */
      arrived: (count = 1) => this.ask('met', { id, count }),
      release: () => this.release(id),
    }
  }

  delay = (pattern: string, ms: number, times = 1) => this.add(pattern, { do: 'delay', ms }, times)

  /** Responds with an error code and message. */
  refuse = (pattern: string, code = 0, msg = '', times = 1) =>
    this.add(pattern, { do: 'answer', answer: { code, msg } }, times)

  /** Responds successfully with this data. */
  answer = (pattern: string, data: unknown, times = 1) =>
    this.add(pattern, { do: 'answer', answer: { data } }, times)

  /** Responds with an HTTP status, or never. */
  break = (pattern: string, status: number | 'no answer', times = 1) =>
    this.add(pattern, status === 'no answer' ? { do: 'silence' } : { do: 'status', status }, times)

  /** Ends what `delay`, `refuse`, `answer` or `break` started. Takes the id that they return. */
  release = (id: number) => this.ask('release', { id })

  /** Returns the requests so far. With `atLeast` it waits until there are that many. */
  requests = (pattern: string, atLeast = 0) => this.ask<RecordedRequest[]>('requests', { pattern, atLeast })

  /** Returns the stored records of a table, for example "shares". */
  records = <T = Record<string, unknown>>(name: string) => this.ask<T[]>('records', { name })
  insert = <T extends { id: number }>(name: string, record: Omit<T, 'id'>) =>
    this.ask<T>('insert', { name, record })

  /** Returns a file of the CDN, or undefined if it doesn't exist. */
  async file(path: string): Promise<Buffer | undefined> {
    const answer = await fetch(`${this.origin}/${path}`)
    return answer.ok ? Buffer.from(await answer.arrayBuffer()) : undefined
  }

  /** Stores a file on the CDN, in place of a generated one. */
  store = (path: string, content: Buffer) =>
    this.ask<string>('store', { path, base64: content.toString('base64') })

  /** Returns the colors (red, green, blue) that a sample car shows in some directions. */
  colors = (asked: SampleColorsParams) => this.ask<[number, number, number][]>('colors', asked)

  /** Signs a sample account in and returns its session key. */
  signIn = (phone: string) => this.ask<string>('signIn', { phone })

  /** From now on, responses look like those of some real servers, see `Steering.sendsTexts`. */
  sendTexts = () => this.ask('sendTexts')

  /** Makes all session keys invalid. */
  endSessions = () => this.ask('endSessions')

  /** Restores the shop's initial data. */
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
