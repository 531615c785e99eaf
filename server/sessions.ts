import { createHash, randomBytes } from 'node:crypto'
import { type Account, type Collection, ApiError, type ShopRequest } from './endpoint'

interface Session {
  id: number
  account: number
  /** SHA-256 of the session key. The key itself isn't stored. */
  digest: string
}

type GetCollection = ShopRequest['collection']

const digestOf = (key: string) => createHash('sha256').update(key).digest('hex')
const sessions = (collection: GetCollection): Collection<Session> => collection('sessions')
export const accountsOf = (collection: GetCollection): Collection<Account> => collection('accounts')

/** Creates a session and returns its key. */
export function openSession(collection: GetCollection, account: Account): string {
  const key = randomBytes(24).toString('base64url')
  sessions(collection).insert({ account: account.id, digest: digestOf(key) })
  return key
}

const findSession = (collection: GetCollection, key: unknown) => {
  if (typeof key !== 'string' || !key) return undefined
  const digest = digestOf(key)
  return sessions(collection)
    .all()
    .find((session) => session.digest === digest)
}

export function accountOf(collection: GetCollection, key: unknown): Account | undefined {
  const session = findSession(collection, key)
  return session && accountsOf(collection).get(session.account)
}

export function closeSession(collection: GetCollection, key: unknown) {
  const session = findSession(collection, key)
  if (session) sessions(collection).remove(session.id)
}

/** Returns the account that is signed in, even if its profile is incomplete or not approved. Throws if nobody is. */
export function requireSignedIn({ account }: Pick<ShopRequest, 'account'>): Account {
  if (!account) throw new ApiError(-1, '请先登录')
  return account
}

/** Returns the account that is signed in. Throws if nobody is, or if its profile is incomplete or was rejected. */
export function requireApproved(request: Pick<ShopRequest, 'account'>): Account {
  const account = requireSignedIn(request)
  if (account.review === 'failed') throw new ApiError(-4, '审核不通过')
  if (!account.registered) throw new ApiError(-5, '请完善资料')
  return account
}
