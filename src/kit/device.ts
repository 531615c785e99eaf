import { parseUrl } from '@/base/parseUrl'
import { leaveHistory } from './backKey'
import type { SystemInfo } from './types'

/**
 * Tests and developers can override fields of the device information before the app starts: as JSON under `kit.device` in
 * the tab's session storage, for example `{"platform":"ios"}`.
 */
function testDevice(): Partial<SystemInfo> {
  try {
    return JSON.parse(sessionStorage.getItem('kit.device') ?? '{}')
  } catch {
    return {}
  }
}

const agent = navigator.userAgent
/** iPads identify themselves as Macs, but Macs have no touch screen. */
const isIos = /iPad|iPhone/.test(agent) || (/Macintosh/.test(agent) && navigator.maxTouchPoints > 1)
const isTablet = isIos || /Android/.test(agent)

export function getSystemInfoSync(): SystemInfo {
  const overrides = testDevice()
  const platform = overrides.platform ?? (isIos ? 'ios' : 'android')
  // Always return landscape sizes, also if the tablet is still held upright when the app starts.
  const width = overrides.screenWidth ?? Math.max(innerWidth, innerHeight)
  const height = overrides.screenHeight ?? Math.min(innerWidth, innerHeight)
  const insets = safeAreaInsets()
  return {
    platform,
    osName: platform,
    system: systemName(),
    model: /Android [^;)]+; ([^;)]+?)(?: Build|[;)])/.exec(agent)?.[1] ?? (isIos ? 'iPad' : 'browser'),
    screenWidth: width,
    screenHeight: height,
    windowWidth: width,
    windowHeight: height,
    statusBarHeight: insets.top,
    safeArea: {
      left: insets.left,
      right: width - insets.right,
      top: insets.top,
      bottom: height - insets.bottom,
      width: width - insets.left - insets.right,
      height: height - insets.top - insets.bottom,
    },
    safeAreaInsets: insets,
    appVersion: import.meta.env.VITE_VERSION,
    appWgtVersion: resourceVersion(),
    ...overrides,
  }
}

export async function getSystemInfo(): Promise<SystemInfo> {
  return getSystemInfoSync()
}

function systemName(): string {
  const android = /Android ([\d.]+)/.exec(agent)
  if (android) return `Android ${android[1]}`
  if (!isIos) return navigator.platform
  // iPads that identify themselves as Macs only name the browser's version, which equals that of iOS. An app that was
  // installed from the browser names no version.
  const ios = /OS ([\d_]+) like Mac/.exec(agent) ?? /Version\/([\d.]+)/.exec(agent)
  return ios ? `iOS ${ios[1]!.replaceAll('_', '.')}` : 'iOS'
}

/** Version of the installed update package, which is written into the start page. */
export function resourceVersion(): string {
  return document.querySelector<HTMLMetaElement>('meta[name="version"]')?.content ?? ''
}

function safeAreaInsets() {
  const probe = document.createElement('div')
  probe.style.cssText =
    'position:fixed;visibility:hidden;padding:env(safe-area-inset-top) env(safe-area-inset-right) env(safe-area-inset-bottom) env(safe-area-inset-left)'
  document.body.append(probe)
  const style = getComputedStyle(probe)
  const insets = {
    left: parseFloat(style.paddingLeft) || 0,
    right: parseFloat(style.paddingRight) || 0,
    top: parseFloat(style.paddingTop) || 0,
    bottom: parseFloat(style.paddingBottom) || 0,
  }
  probe.remove()
  return insets
}

/** Locks the orientation. Browsers allow this only in full screen or for an installed app. Returns false if it failed. */
export async function lockOrientation(
  orientation: 'landscape-primary' | 'portrait-primary',
): Promise<boolean> {
  const screen = window.screen.orientation as
    (ScreenOrientation & { lock?: (to: string) => Promise<void> }) | undefined
  try {
    await screen?.lock?.(orientation)
    return !!screen?.lock
  } catch {
    return false
  }
}

let fullscreenWanted = false

/** Enters or leaves full screen. Browsers allow it only after a touch, so at the start this waits for the first one. */
export async function setFullscreen(on: boolean): Promise<boolean> {
  fullscreenWanted = on
  if (!on) {
    if (document.fullscreenElement) await document.exitFullscreen().catch(() => {})
    return !document.fullscreenElement
  }
  // Don't do this in a desktop browser, or in an installed app, which is in full screen already.
  if (!isTablet || matchMedia('(display-mode: fullscreen)').matches) return isTablet
  const enter = async () => {
    await document.documentElement.requestFullscreen({ navigationUI: 'hide' })
    return true
  }
  const entered = navigator.userActivation?.isActive !== false && (await enter().catch(() => false))
  if (entered) void lockOrientation('landscape-primary')
  else
    window.addEventListener('pointerup', () => fullscreenWanted && void setFullscreen(true), { once: true })
  return entered
}

export function onNetworkStatusChange(hook: (connected: boolean) => void): () => void {
  const online = () => hook(true)
  const offline = () => hook(false)
  window.addEventListener('online', online)
  window.addEventListener('offline', offline)
  return () => {
    window.removeEventListener('online', online)
    window.removeEventListener('offline', offline)
  }
}

const WEB = new Set(['http:', 'https:'])
const STORES = new Set(['itms-apps:', 'itms-appss:', 'itms:', 'market:'])

export function openURL(url: string): boolean {
  const address = parseUrl(url)
  if (address && WEB.has(address.protocol)) window.open(address, '_blank', 'noopener,noreferrer')
  else if (address && STORES.has(address.protocol)) location.assign(address)
  else return false
  return true
}

export function restart(): void {
  location.reload()
}

/** Closes the app. If the browser doesn't allow it, goes back to the page before the app. Returns true if it was closed. */
export function quit(): boolean {
  window.close()
  if (!window.closed) leaveHistory()
  return window.closed
}
