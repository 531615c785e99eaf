import { parseUrl } from '@/base/parseUrl'

type FrameAddress = { kind: 'own' | 'foreign'; href: string; origin: string } | undefined

/** Whether a web view opens it. */
export const canShow = (src: string) => !!frameAddress(src, location.href)

/**
 * Our own web pages stand below /static/ and get the bridge, other web addresses are shown without it, and
 * anything else ("javascript:", "data:", a page of the app itself) is refused.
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
