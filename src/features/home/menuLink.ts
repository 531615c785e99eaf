import { navigateTo } from '@/kit'

const FLOOR_PAGES = '/pages/v2/foot'

/** Adds to links of floor mat pages whether the account also has trunk mats. */
export function menuLink(link: string, trunkShow: number | string | undefined): string {
  if (!link.includes(FLOOR_PAGES) || trunkShow === undefined || trunkShow === '') return link
  const joint = !link.includes('?') ? '?' : /[?&]$/.test(link) ? '' : '&'
  return `${link}${joint}trunkShow=${trunkShow}`
}

/** Opens a link of the server's menu. Only links to app pages are allowed. */
export function openMenuLink(link: string, trunkShow?: number | string) {
  if (/^\/?pages\//.test(link)) void navigateTo(menuLink(link, trunkShow))
}
