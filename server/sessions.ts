import { createHash, randomBytes } from 'node:crypto'
import { type Account, type Collection, ApiError, type ShopRequest } from './endpoint'

interface Session {
  id: number
  account: number
  /** The key itself is never stored. */
  digest: string
}

type Collections = ShopRequest['collection']

const digestOf = (key: string) => createHash('sha256').update(key).digest('hex')
const sessions = (collection: Collections): Collection<Session> => collection('sessions')
export const accountsOf = (collection: Collections): Collection<Account> => collection('accounts')

/** Opens a session and returns its key. */
export function openSession(collection: Collections, account: Account): string {
  const key = randomBytes(24).toString('base64url')
  sessions(collection).insert({ account: account.id, digest: digestOf(key) })
  return key
}

const findSession = (collection: Collections, key: unknown) => {
  if (typeof key !== 'string' || !key) return undefined
  const digest = digestOf(key)
  return sessions(collection)
    .all()
    .find((session) => session.digest === digest)
}

export function accountOf(collection: Collections, key: unknown): Account | undefined {
  const session = findSession(collection, key)
  return session && accountsOf(collection).get(session.account)
}

export function closeSession(collection: Collections, key: unknown) {
  const session = findSession(collection, key)
  if (session) sessions(collection).remove(session.id)
}

/** For what an account may do before its profile is complete or approved. */
export function requireSignedIn({ account }: Pick<ShopRequest, 'account'>): Account {
  if (!account) throw new ApiError(-1, '请先登录')
  return account
}

export function requireApproved(request: Pick<ShopRequest, 'account'>): Account {
  const account = requireSignedIn(request)
  if (account.review === 'failed') throw new ApiError(-4, '审核不通过')
  if (!account.registered) throw new ApiError(-5, '请完善资料')
  return account
}
