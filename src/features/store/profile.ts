import { latest } from '@/base/latest'
import { showLoading, showToast } from '@/kit'
import { errorMessage } from '@/net/apiResult'
import type { UserInfo } from '@/net/types'
import { ask } from '@/app'
import type { AgentInfo, ProfileChange, ShopFields } from './types'

export const toast = (title: string) => title && showToast({ title, durationMs: 2000 })

/** What a shop tells of itself, as it stands in the forms. */
export const shopFields = (account?: UserInfo): ShopFields => ({
  realname: account?.realname ?? '',
  phone: account?.phone ?? '',
  company: account?.company ?? '',
  address: account?.address ?? '',
  address_parse: account?.address_parse ?? '',
  location: account?.location ?? '',
})

/** Eleven characters are a phone number, which customers beside the tablet needn't read. */
export const masked = (phone: string) => (phone.length === 11 ? `${phone.slice(0, 7)}****` : phone)

/** Some records hold the word "null" where there is nothing. */
const written = (text?: string) => (text && text !== 'null' ? text : '')
export const brandOf = (factory?: { company?: string; realname?: string } | null) =>
  written(factory?.company) + (written(factory?.realname) && `/${factory!.realname}`)

/** The server's yes is said by whoever knows what follows; its no is said here. */
export async function sendProfile(change: ProfileChange) {
  const saved = await ask('userInfoUpdate', change)
  if (!saved.ok) toast(errorMessage(saved))
  return saved
}

/** Who stands behind a number. The last number that was left counts. */
export function agentLookup(show: (agent: AgentInfo | undefined) => void) {
  const lookups = latest()
  return async (phone: string) => {
    const { isCurrent } = lookups.next()
    const closeLoading = showLoading()
    const agent = await ask('agentInfo', { phone })
    closeLoading()
    if (!isCurrent()) return
    show(agent.ok ? agent.data : undefined)
    if (!agent.ok) toast(errorMessage(agent))
  }
}
