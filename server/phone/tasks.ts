import type { Account, PageRequest } from '../endpoint'

/** An entry on the phone's screen that waits for confirmation. */
interface PendingItem {
  /** Identifies the entry among those of its task. A scanned QR code contains it as `?code=`. */
  key: string
  title: string
  detail: string
  button: string
}

/** One kind of request that the phone app confirms. */
export interface PhoneTask {
  waiting(request: PageRequest): PendingItem[]
  /** Confirms an entry. Returns the message that the phone shows. */
  confirm(request: PageRequest, key: string, account: Account): string
}

/** Defines tasks of the phone app by name. Every `server/phone/*.ts` with a default export adds some. */
export const definePhoneTasks = (tasks: Record<string, PhoneTask>) => tasks
