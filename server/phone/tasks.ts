import type { Account, PageRequest } from '../endpoint'

/** Something on the phone's screen that waits for a tap. */
interface Waiting {
  /** Names it within its kind; a scanned code carries it as `?code=`. */
  key: string
  title: string
  detail: string
  button: string
}

/** One kind of thing that the phone app confirms. */
export interface PhoneTask {
  waiting(request: PageRequest): Waiting[]
  /** Returns what the phone shows afterwards. */
  confirm(request: PageRequest, key: string, account: Account): string
}

/** Every `server/phone/*.ts` with a default export adds such kinds by name. */
export const definePhoneTasks = (tasks: Record<string, PhoneTask>) => tasks
