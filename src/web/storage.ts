import type { SystemInfo } from '@/kit/types'
import { signature } from '@/net/signature'

/** The bridge to the app. Undefined if the page is open in a normal browser tab. */
export const bridge = window.kitBridge

/** True if the page runs in the app. The address is only checked for pages without a bridge. */
export const isPhone = !!bridge || !/localhost:|192\.168/.test(location.href)

/** The app's own storage, shared by app pages and web pages. */
export const getAppStorage = (key: string): string | null => bridge?.getStorage(key) ?? null
export const setAppStorage = (key: string, text: string) => bridge?.setStorage(key, text)

/** The browser's own storage, for pages that run outside the app. */
export const getStorage = (key: string): string | null => localStorage.getItem(key)
export const setStorage = (key: string, text: string) => localStorage.setItem(key, text)

const read = isPhone ? getAppStorage : getStorage

export const storedSessionKey = () => read('sessionKey') ?? ''
export const getSignatureParam = () => signature(storedSessionKey())

/** Device information that the app stored before it opened this page. */
export const deviceInfo = readDeviceInfo()

function readDeviceInfo(): SystemInfo | undefined {
  try {
    return JSON.parse(read('deviceInfo') ?? 'null') ?? undefined
  } catch {
    return undefined
  }
}

/** The base address of other web pages and local files. */
export const getHost = () => location.href.split('static/')[0]!

/** Returns the complete address of a saved file, because engines interpret a path as one on the CDN. */
export const savedAddress = (path: string) => path && new URL(path, location.href).href

/** Reads a file that the app has saved, as a data URL. Returns undefined if it can't be read. */
export async function getLocalBase64(
  path: string,
  callback: (dataUrl?: string) => void = () => {},
): Promise<string | undefined> {
  // Outside the app there are no saved files, so the callback is called immediately.
  const file = bridge && (await bridge.readSavedFile(path).catch(warn))
  const dataUrl = file ? await toDataUrl(file).catch(warn) : undefined
  callback(dataUrl)
  return dataUrl
}

const warn = (error: unknown) => void console.warn('a saved file could not be read', error)

const toDataUrl = (file: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
