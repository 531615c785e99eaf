export type StorePanel = 'orders' | 'contacts' | 'settings'

export interface StoreEdition {
  tabs: StorePanel[]
  /** A shop that is new here is asked to complete its profile. */
  completes: boolean
  /** A list of photos, each uploaded when it is added; or one avatar, uploaded with the profile. */
  pictures: 'list' | 'avatar'
  agent: {
    labels: { realname: string; phone: string; company: string }
    /** Said to whoever taps what follows from the agent's number. */
    hint: string
    /** Looks the agent up while the shop still types, and puts the default inviter where it names none. */
    isAssisted: boolean
  }
  /** Saving with an empty code is refused here already. */
  needsCode: boolean
  /** Whose texts in the settings stand under "联系我们"; without one it is the factory's contact. */
  contacts?: string
  /** All orders by their state, or only those that still wait for the shop. */
  ordersByState: boolean
  /** After a code was asked for, the way back leads to the home. */
  backToHome: boolean
}

const brand = {
  tabs: ['orders', 'contacts', 'settings'],
  completes: false,
  pictures: 'avatar',
  agent: {
    labels: { realname: '上级代理商', phone: '代理商手机号', company: '代理品牌' },
    hint: '代理商信息请修改代理商手机号',
    isAssisted: false,
  },
  needsCode: true,
  contacts: 'brand',
  ordersByState: false,
  backToHome: false,
} satisfies StoreEdition

/** The store centre of every shop, and those of firms with a home of their own. */
export const storeEditions = {
  main: {
    tabs: ['orders', 'contacts', 'settings'],
    completes: true,
    pictures: 'list',
    agent: {
      labels: { realname: '上级代理商(邀请人)', phone: '邀请码/编码', company: '品牌' },
      hint: '邀请人信息请修改邀请码/编码',
      isAssisted: true,
    },
    needsCode: false,
    ordersByState: true,
    backToHome: true,
  },
  brand,
  shlg: {
    ...brand,
    tabs: ['contacts', 'settings'],
    agent: { ...brand.agent, labels: { ...brand.agent.labels, phone: '代理商手机号/编码' } },
    contacts: 'shlg',
  },
} as const satisfies Record<string, StoreEdition>

export type StoreEditionName = keyof typeof storeEditions
