import type { UserInfo } from '../src/net/types'

/** A sample account as it is written down; what is left out is that of an ordinary shop of the house. */
export interface SampleAccount {
  phone: string
  company: string
  /** What this account is for, as the shop's start and its phone page say it. */
  note: string
  /** The firm that the shop belongs to; an account with its own id here is the firm itself. */
  factory?: number
  factoryTitle?: string
  userType?: 2 | 3
  registered?: 0 | 1
  review?: 'passed' | 'failed'
  /** Configured tables that list this account's firm. */
  tables?: string[]
  /** Names of home tiles that it sees in place of the shop's own. Rare pages stand on such a home. */
  home?: string[]
  /** What else the shop has told of itself. */
  profile?: Partial<UserInfo>
}

/** The house's own firm. */
export const MULAN = 102
export const DEMO_PHONE = '13800000006'
/** Shops that name nobody were invited by the factory itself. */
export const DEFAULT_INVITER = '13800000002'

/** A firm that signs in itself; its phone number ends like its id. */
export const firmAccount = (
  id: number,
  company: string,
  note: string,
  more: Pick<SampleAccount, 'tables' | 'home'>,
): SampleAccount => ({
  phone: `13800000${id}`,
  company,
  note,
  factory: id,
  factoryTitle: company,
  profile: { realname: `${company.slice(0, 2)}店长` },
  ...more,
})

/** Sample accounts by id: every `server/accounts/*.ts` exports such a table as its default. */
export const defineAccounts = (samples: Record<number, SampleAccount>) => samples
