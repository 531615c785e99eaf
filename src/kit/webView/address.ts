import { parseUrl } from '@/base/parseUrl'

type FrameAddress = { kind: 'own' | 'foreign'; href: string; origin: string } | undefined

/** Returns true if a web view may open this address. */
export const canShow = (src: string) => !!frameAddress(src, location.href)

/**
 * Returns the address for the iframe. Our own web pages are below /static/ and get the bridge; other http(s) pages are shown
 * without it. Returns undefined for everything else, such as "javascript:", "data:" and pages of the app itself.
 */
export function frameAddress(src: string, base: string): FrameAddress {
  const url = src ? parseUrl(src, base) : undefined
  if (!url) return undefined
  if (url.protocol !== 'http:' && url.protocol !== 'https:') return undefined
  const { origin } = url
  if (origin !== new URL(base).origin) return { kind: 'foreign', href: url.href, origin }
  if (!url.pathname.startsWith('/static/')) return undefined
  // Launch addresses name the page without its extension.
  if (!/\.\w+$/.test(url.pathname)) url.pathname += '.html'
  return { kind: 'own', href: url.href, origin }
}
