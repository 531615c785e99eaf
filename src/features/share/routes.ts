/**
 * How an editor gives control back to the app: the page that takes its look over, and what that page is told. Keys
 * stand in the order in which they are written.
 */
const share = ['share_id', 'shareType', 'content', 'company', 'phone', 'product_id', 'plan_title'] as const

const SHARE_PAGES = {
  /** Poster or list of an interior look. */
  interior: { page: '/pages/v2/share', keys: [...share, 'price'] },
  /** The same from the editions in which shops set their own prices. */
  interiorOwnPrice: { page: '/pages/v2/share', keys: [...share, 'factory_price'] },
  /** What a package contains, to share or to order. */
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

type HandBack = keyof typeof SHARE_PAGES
type OptionalKey<K extends HandBack> = (typeof SHARE_PAGES)[K] extends {
  optional: readonly (infer O extends string)[]
}
  ? O
  : never
/** Records are handed over as their JSON text, everything else as the text it reads as. */
type HandBackValues<K extends HandBack> = Record<(typeof SHARE_PAGES)[K]['keys'][number], unknown> &
  Partial<Record<OptionalKey<K>, unknown>>

const asText = (value: unknown) =>
  typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? '')

/** The page to open and its query. Values arrive there exactly as these texts: nothing is encoded on the way. */
export function sharePageLink<K extends HandBack>(kind: K, values: HandBackValues<K>) {
  const {
    page,
    keys,
    optional = [],
  }: { page: string; keys: readonly string[]; optional?: readonly string[] } = SHARE_PAGES[kind]
  const given = values as Record<string, unknown>
  const query = [...keys, ...optional.filter((key) => given[key] !== undefined)].map(
    (key): [string, string] => [key, asText(given[key])],
  )
  return { page, query }
}
