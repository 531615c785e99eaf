import type { UserInfo } from '@/net/types'

/** The app pages to which editors pass a finished look. The query has these keys in this order. */
const share = ['share_id', 'shareType', 'content', 'company', 'phone', 'product_id', 'plan_title'] as const

const SHARE_PAGES = {
  /** Poster or list of an interior look. */
  interior: { page: '/pages/v2/share', keys: [...share, 'price'] },
  /** The same for editions in which shops set their own prices. */
  interiorOwnPrice: { page: '/pages/v2/share', keys: [...share, 'factory_price'] },
  /** The list of a plan, to share or to order. */
  planList: { page: '/pages/v2/planShare', keys: share },
  exterior: {
    page: '/pages/v2/appearance_share',
    keys: ['company', 'phone', 'content', 'shareType', 'share_id', 'scenes_type', 'product_id'],
  },
  combined: {
    page: '/pages/v2/appearance_share_2',
    keys: ['company', 'phone', 'shareType', 'share_id', 'scenes_type', 'product_id', 'merge_img'],
    optional: ['product_id_interior'],
  },
  combinedList: {
    page: '/pages/v2/appearance_share_inToOut',
    keys: ['content'],
    optional: ['product_id_interior'],
  },
  exteriorPriceList: { page: '/pages/v2/appearance_list', keys: ['content', 'product_id', 'plan_id'] },
  shlgList: { page: '/pages/shlg/appearance_list', keys: ['content'] },
  chyuPlanList: {
    page: '/pages/chyu/planShare',
    keys: ['shareType', 'planContent', 'company', 'phone', 'product_id'],
  },
} as const satisfies Record<string, { page: string; keys: readonly string[]; optional?: readonly string[] }>

type SharePage = keyof typeof SHARE_PAGES
type OptionalKey<K extends SharePage> = (typeof SHARE_PAGES)[K] extends {
  optional: readonly (infer O extends string)[]
}
  ? O
  : never
/** Objects are sent as JSON, other values as text. */
type SharePageValues<K extends SharePage> = Record<(typeof SHARE_PAGES)[K]['keys'][number], unknown> &
  Partial<Record<OptionalKey<K>, unknown>>

const asText = (value: unknown) =>
  typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? '')

/** Name and phone number of the shop, for the query of a share page. Empty if the account isn't loaded. */
export const shopContact = (account: UserInfo | false) => ({
  company: account ? account.company : '',
  phone: account ? account.phone : '',
})

/** Returns the page to open and its query. Don't encode the values: the page receives them exactly like this. */
export function sharePageLink<K extends SharePage>(kind: K, values: SharePageValues<K>) {
  const {
    page,
    keys,
    optional = [],
  }: { page: string; keys: readonly string[]; optional?: readonly string[] } = SHARE_PAGES[kind]
  const valuesByKey = values as Record<string, unknown>
  const query = [...keys, ...optional.filter((key) => valuesByKey[key] !== undefined)].map(
    (key): [string, string] => [key, asText(valuesByKey[key])],
  )
  return { page, query }
}
