import type { ApiResponse } from '../src/net/types'

/** What a test asks of the next answers of an endpoint or of files. */
export type Action =
  | { do: 'hold' }
  | { do: 'delay'; ms: number }
  | { do: 'answer'; answer: Partial<ApiResponse> }
  | { do: 'status'; status: number }
  | { do: 'silence' }

export interface RecordedRequest {
  /** Endpoint name, or the path of a file. */
  target: string
  method: string
  path: string
  query: Record<string, string>
  body: Record<string, unknown>
  headers: Record<string, string>
}

interface Rule {
  id: number
  matches(target: string): boolean
  act: Action
  left: number
  met: number
  release(): void
  released: Promise<void>
}

// An endpoint's name, or a file's path in which "*" stands for any text: "getVrColors", "uploads/*_0_0.jpg".
function matcher(pattern: string) {
  const text = pattern.replace(/^\/+/, '').replace(/[.+?^${}()|[\]\\]/g, '\\$&')
  const expression = new RegExp(`^${text.replace(/\*+/g, '.*')}$`)
  return (target: string) => expression.test(target)
}

export class Steering {
  private rules: Rule[] = []
  private lastId = 0
  private seen: RecordedRequest[] = []
  private waiting = new Set<() => void>()

  add(pattern: string, act: Action, times = 1): number {
    let release = () => {}
    const released = new Promise<void>((resolve) => (release = resolve))
    const id = ++this.lastId
    this.rules.push({ id, matches: matcher(pattern), act, left: times, met: 0, release, released })
    return id
  }

  release(id: number) {
    const rule = this.rules.find((rule) => rule.id === id)
    if (rule) rule.left = 0
    rule?.release()
  }

  /** Settles when the rule has met so many requests. */
  async met(id: number, count = 1) {
    await this.until(() => (this.rules.find((rule) => rule.id === id)?.met ?? Infinity) >= count)
  }

  async requests(pattern: string, atLeast = 0) {
    const matches = matcher(pattern)
    const found = () => this.seen.filter(({ target }) => matches(target))
    await this.until(() => found().length >= atLeast)
    return found()
  }

  /** Called for every request; what it returns takes the place of the real answer. */
  async meet(request: RecordedRequest): Promise<Exclude<Action, { do: 'hold' | 'delay' }> | undefined> {
    this.seen.push(request)
    const rule = this.rules.find((rule) => rule.left > 0 && rule.matches(request.target))
    if (rule) {
      rule.left--
      rule.met++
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
    this.seen = []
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
