export type StorePanel = 'orders' | 'contacts' | 'settings'

export interface StoreEdition {
  tabs: StorePanel[]
  /** True if a new shop has to complete its profile. */
  completes: boolean
  /** "list": several photos, which are uploaded when they are added. "avatar": one picture, which is uploaded when the profile is saved. */
  pictures: 'list' | 'avatar'
  agent: {
    labels: { realname: string; phone: string; company: string }
    /** Message after a tap on a field that can only be changed through the agent's number. */
    hint: string
    /** True if the agent is looked up when the number was entered, and if the default inviter is used without a number. */
    isAssisted: boolean
  }
  /** True if an empty SMS code is refused without a request. */
  needsCode: boolean
  /** Key of the contacts in the settings for "联系我们". By default the factory's contact is shown. */
  contacts?: string
  /** True for tabs with all order states, false for a single list of orders that aren't submitted yet. */
  ordersByState: boolean
  /** True if the back button opens the home after an SMS code was requested. */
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

/** The store center of ordinary shops and those of firm editions. */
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
