import type { UserInfo } from '../src/net/types'
import type { FirmTable } from '../src/settings'

/** A sample account. Fields left out have the values of an ordinary shop of the house firm. */
export interface SampleAccount {
  phone: string
  company: string
  /** What this account is for. The simulated phone shows it in its list of accounts. */
  note: string
  /** Id of the firm that the shop belongs to. The firm's own account has its own id here. */
  factory?: number
  factoryTitle?: string
  userType?: 2 | 3
  registered?: 0 | 1
  review?: 'passed' | 'failed'
  /** Names of the firm tables in the settings that list this account's firm. */
  tables?: FirmTable[]
  /** Names of the tiles on its home page, in place of the usual ones. Some pages can only be opened from such tiles. */
  home?: string[]
  /** Further fields of the shop's profile. */
  profile?: Partial<UserInfo>
}

/** Id of the house firm, to which shops belong by default. */
export const MULAN = 102
export const DEMO_PHONE = '13800000006'
/** Phone number of the inviter of shops that name none: the factory itself. */
export const DEFAULT_INVITER = '13800000002'

/** A firm's own account. Its phone number ends with its id. */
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
