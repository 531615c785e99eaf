import { readFile } from '../files'
import { navigateBack, navigateTo, redirectTo } from '../pages'
import { getStorage, setStorage } from '../storage'
import type { KitBridge } from '../types'

interface OwnFrame {
  window: () => Window | null | undefined
  /** Creates the bridge. Called once by each page that is loaded in the frame. */
  bridge: () => KitBridge
}

const frames = new Set<OwnFrame>()

declare global {
  interface Window {
    /** Called by our web pages at the top of their head to get their bridge; see `scripts/vite/webPages.ts`. */
    kitBridgeOf?: (frame: Window) => KitBridge | undefined
  }
}

/** Returns a bridge only to frames that the kit has opened. Pages of other origins can't call this function. */
window.kitBridgeOf = (frame) => [...frames].find((own) => own.window() === frame)?.bridge()

export function addFrame(frame: OwnFrame): () => void {
  frames.add(frame)
  return () => frames.delete(frame)
}

export type BackHooks = Record<'page' | 'overlays', Set<() => boolean | void>>

interface BridgeOwner {
  backHooks: BackHooks
  /** False if another page covers the web page. */
  isSeen: () => boolean
  onStarted: () => void
  onMessage: (message: unknown) => void
}

export function makeBridge({ backHooks, isSeen, onStarted, onMessage }: BridgeOwner): KitBridge {
  // Copy values from the other frame, because they may be reactive objects that belong to that page.
  const copy = <T>(value: T): T => (value === undefined ? value : JSON.parse(JSON.stringify(value)))
  return {
    getStorage(key) {
      const value = getStorage(key)
      if (value === undefined || value === null) return null
      return typeof value === 'string' ? value : JSON.stringify(value)
    },
    setStorage,
    readSavedFile: readFile,
    navigateTo: async (path, query, options) => isSeen() && navigateTo(path, copy(query), options),
    redirectTo: (path, query) => void (isSeen() && redirectTo(path, copy(query))),
    navigateBack: (delta) => void navigateBack(delta),
    reportStarted: onStarted,
    postMessage: (message) => onMessage(copy(message)),
    onBackPress(hook, from = 'page') {
      backHooks[from].add(hook)
      return () => void backHooks[from].delete(hook)
    },
    osName: getStorage<{ osName?: string }>('getSystemInfo')?.osName ?? 'android',
  }
}
