import { navigateTo } from '@/kit'

const FLOOR_PAGES = '/pages/v2/foot'

/** Floor-mat pages are told whether the account has trunk mats too. */
export function menuLink(link: string, trunkShow: number | string | undefined): string {
  if (!link.includes(FLOOR_PAGES) || trunkShow === undefined || trunkShow === '') return link
  const joint = !link.includes('?') ? '?' : /[?&]$/.test(link) ? '' : '&'
  return `${link}${joint}trunkShow=${trunkShow}`
}

/** Opens what the server's menu names: app pages only. */
export function openMenuLink(link: string, trunkShow?: number | string) {
  if (/^\/?pages\//.test(link)) void navigateTo(menuLink(link, trunkShow))
}
