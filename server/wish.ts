import { AsyncLocalStorage } from 'node:async_hooks'
import { EventEmitter } from 'node:events'

/** What a picture is drawn for. All that is done for it, in whatever module, goes before what nobody waits for. */
export interface Wish {
  readonly isUrgent: boolean
}

const current = new AsyncLocalStorage<Wish>()
const waitedFor: Wish = { isUrgent: true }
const notYet: Wish = { isUrgent: false }

export const currentWish = () => current.getStore() ?? waitedFor

/** Draws for somebody who may stop waiting. */
export const drawFor = <T>(wish: Wish, draw: () => T): T => current.run(wish, draw)
/** Draws before anybody asks. */
export const drawAhead = <T>(draw: () => T): T => current.run(notYet, draw)

/** Tells those who put work off that it may be time for it. */
export const wishes = new EventEmitter<{ change: [] }>()

/** Works under way: whoever asks for one again waits for the same, which becomes as urgent as the most urgent wish. */
export class UnderWay<T> {
  private readonly works = new Map<string, { work: Promise<T>; wishes: Set<Wish> }>()

  do(name: string, start: () => Promise<T>): Promise<T> {
    const known = this.works.get(name)
    if (known) {
      known.wishes.add(currentWish())
      wishes.emit('change')
      return known.work
    }
    const all = new Set([currentWish()])
    const common: Wish = {
      get isUrgent() {
        for (const wish of all) if (wish.isUrgent) return true
        return false
      },
    }
    const work = current.run(common, start).finally(() => this.works.delete(name))
    this.works.set(name, { work, wishes: all })
    return work
  }
}
