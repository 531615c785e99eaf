import type { ApiResponse } from '../src/net/types'

/** What a test does with the next responses of an endpoint or of files. */
export type Action =
  | { do: 'hold' }
  | { do: 'delay'; ms: number }
  | { do: 'answer'; answer: Partial<ApiResponse> }
  | { do: 'status'; status: number }
  | { do: 'silence' }

export interface RecordedRequest {
  /** Endpoint name, or path of a file. */
  target: string
  method: string
  path: string
  query: Record<string, string>
  body: Record<string, unknown>
  headers: Record<string, string>
}

const ID_OR_FLAG =
  /_id\d?$|^(is|show)_|^(category|status|update_code|login_qrcode|registered|lock|hot|mode|sort|child_index)$/

/** Ids of records that have none in the sample shop. No other record has such a high id. */
const FIRST_ROW_ID = 900_000_001

/** Converts a value of a response, with all values in it. See `Steering.sendsTexts`. */
function toRow(name: string, value: unknown): unknown {
  if (value === '') return null
  if (typeof value === 'number' && ID_OR_FLAG.test(name)) return String(value)
  if (Array.isArray(value))
    return value.map((entry, index) => {
      const row = toRow(name, entry)
      return row && typeof row === 'object' && !Array.isArray(row)
        ? { id: FIRST_ROW_ID + index, ...row }
        : row
    })
  if (!value || typeof value !== 'object') return value
  return Object.fromEntries(Object.entries(value).map(([name, entry]) => [name, toRow(name, entry)]))
}

/** An action for the next requests that match a pattern. */
interface Rule {
  id: number
  matches(target: string): boolean
  act: Action
  /** Number of further requests that the rule applies to. */
  remaining: number
  matchCount: number
  release(): void
  released: Promise<void>
}

/** Compiles a pattern: an endpoint name, or a file path with "*" for any text, such as "uploads/*_0_0.jpg". */
function compilePattern(pattern: string) {
  const text = pattern.replace(/^\/+/, '').replace(/[.+?^${}()|[\]\\]/g, '\\$&')
  const expression = new RegExp(`^${text.replace(/\*+/g, '.*')}$`)
  return (target: string) => expression.test(target)
}

/** Lets tests hold, delay, replace and read the responses of the sample shop. */
export class Steering {
  private rules: Rule[] = []
  private lastId = 0
  private recorded: RecordedRequest[] = []
  private waiting = new Set<() => void>()
  /**
   * True: responses look like those of some real servers. Flags and the ids of other records are texts, each record in a list
   * has an `id` of its own, which is a number, and empty texts are null.
   */
  sendsTexts = false

  add(pattern: string, act: Action, times = 1): number {
    let release = () => {}
    const released = new Promise<void>((resolve) => (release = resolve))
    const id = ++this.lastId
    this.rules.push({
      id,
      matches: compilePattern(pattern),
      act,
      remaining: times,
      matchCount: 0,
      release,
      released,
    })
    return id
  }

  release(id: number) {
    const rule = this.rules.find((rule) => rule.id === id)
    if (rule) rule.remaining = 0
    rule?.release()
  }

  /** Resolves when the rule has matched `count` requests. */
  async matched(id: number, count = 1) {
    await this.until(() => (this.rules.find((rule) => rule.id === id)?.matchCount ?? Infinity) >= count)
  }

  /** Returns the recorded requests. Waits until there are at least `atLeast`. */
  async requests(pattern: string, atLeast = 0) {
    const matches = compilePattern(pattern)
    const found = () => this.recorded.filter(({ target }) => matches(target))
    await this.until(() => found().length >= atLeast)
    return found()
  }

  /** Called for every request. A returned action replaces the normal response. */
  async intercept(request: RecordedRequest): Promise<Exclude<Action, { do: 'hold' | 'delay' }> | undefined> {
    this.recorded.push(request)
    const rule = this.rules.find((rule) => rule.remaining > 0 && rule.matches(request.target))
    if (rule) {
      rule.remaining--
      rule.matchCount++
    }
    for (const check of this.waiting) check()
    if (!rule) return undefined
    const { act } = rule
    if (act.do === 'hold') return void (await rule.released)
    if (act.do === 'delay') return void (await new Promise((resolve) => setTimeout(resolve, act.ms)))
    return act
  }

  reset() {
    for (const rule of this.rules) rule.release()
    this.rules = []
    this.recorded = []
    this.sendsTexts = false
  }

  /** Returns the JSON of a response. */
  toJson(answer: Partial<ApiResponse>): string {
    return JSON.stringify(this.sendsTexts ? { ...answer, data: toRow('data', answer.data) } : answer)
  }

  private until(done: () => boolean): Promise<void> {
    return new Promise((resolve) => {
      const check = () => {
        if (!done()) return
        this.waiting.delete(check)
        resolve()
      }
      this.waiting.add(check)
      check()
    })
  }
}
