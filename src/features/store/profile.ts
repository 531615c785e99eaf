import { latest } from '@/base/latest'
import { showLoading, showToast } from '@/kit'
import { errorMessage } from '@/net/apiResult'
import type { UserInfo } from '@/net/types'
import { ask } from '@/app'
import type { AgentInfo, ProfileChange, ShopFields } from './types'

export const toast = (title: string) => title && showToast({ title, durationMs: 2000 })

/** Returns the form fields of a shop's profile. */
export const shopFields = (account?: UserInfo): ShopFields => ({
  realname: account?.realname ?? '',
  phone: account?.phone ?? '',
  company: account?.company ?? '',
  address: account?.address ?? '',
  address_parse: account?.address_parse ?? '',
  location: account?.location ?? '',
})

/** Hides the last digits of a phone number (11 characters), because customers can see the screen. */
export const masked = (phone: string) => (phone.length === 11 ? `${phone.slice(0, 7)}****` : phone)

/** Some records contain the text "null" for empty fields. */
const textOrEmpty = (text?: string) => (text && text !== 'null' ? text : '')
export const brandOf = (factory?: { company?: string; realname?: string } | null) =>
  textOrEmpty(factory?.company) + (textOrEmpty(factory?.realname) && `/${factory!.realname}`)

/** Saves a profile. Shows the error message if that fails; the caller shows the message of a success. */
export async function sendProfile(change: ProfileChange) {
  const saved = await ask('userInfoUpdate', change)
  if (!saved.ok) toast(errorMessage(saved))
  return saved
}

/** Looks up the agent of a number. Only the result of the last lookup is passed to `show`, unless it was cancelled. */
export function useAgentLookup(show: (agent: AgentInfo | undefined) => void) {
  const lookups = latest()
  async function lookUp(phone: string) {
    const { signal, isCurrent } = lookups.next()
    const closeLoading = showLoading()
    const agent = await ask('agentInfo', { phone }, { signal })
    closeLoading()
    if (!isCurrent()) return
    show(agent.ok ? agent.data : undefined)
    if (!agent.ok) toast(errorMessage(agent))
  }
  return { lookUp, cancelLookup: lookups.cancel }
}
