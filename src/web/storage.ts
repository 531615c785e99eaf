import type { SystemInfo } from '@/kit/types'
import { signature } from '@/net/signature'

/** The app around this page. Absent in a plain browser tab. */
export const bridge = window.kitBridge

/** Whether the page runs in the app. Its address decides only for a page that was opened without a bridge. */
export const isPhone = !!bridge || !/localhost:|192\.168/.test(location.href)

/** The app's own storage, shared by app pages and web pages. */
export const getAppStorage = (key: string): string | null => bridge?.getStorage(key) ?? null
export const setAppStorage = (key: string, text: string) => bridge?.setStorage(key, text)

/** The browser's storage, for pages that run outside the app. */
export const getStorage = (key: string): string | null => localStorage.getItem(key)
export const setStorage = (key: string, text: string) => localStorage.setItem(key, text)

const read = isPhone ? getAppStorage : getStorage

export const storedSessionKey = () => read('sessionKey') ?? ''
export const getSignatureParam = () => signature(storedSessionKey())

/** The device, as the app wrote it down before it opened this page. */
export const deviceInfo = readDeviceInfo()

function readDeviceInfo(): SystemInfo | undefined {
  try {
    return JSON.parse(read('deviceInfo') ?? 'null') ?? undefined
  } catch {
    return undefined
  }
}

/** The base below which this page finds other web pages and local files. */
export const getHost = () => location.href.split('static/')[0]!

/** The whole address of a saved file: engines take a mere path for one on the CDN. */
export const savedAddress = (path: string) => path && new URL(path, location.href).href

/** A file that the app saved on the device, as a data URL; nothing when it can't be had. */
export async function getLocalBase64(
  path: string,
  callback: (dataUrl?: string) => void = () => {},
): Promise<string | undefined> {
  // Outside the app the callback hears at once.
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
