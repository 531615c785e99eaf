import { readFile } from '../files'
import { navigateBack, navigateTo, redirectTo } from '../pages'
import { getStorage, setStorage } from '../storage'
import type { KitBridge } from '../types'

interface OwnFrame {
  window: () => Window | null | undefined
  /** Called once by each page that the frame loads. */
  bridge: () => KitBridge
}

const frames = new Set<OwnFrame>()

declare global {
  interface Window {
    /** Our web pages ask for their bridge at the top of their head; see `scripts/vite/webPages.ts`. */
    kitBridgeOf?: (frame: Window) => KitBridge | undefined
  }
}

/** Answers the frames that the kit opened, and no other. A foreign page can't even ask. */
window.kitBridgeOf = (frame) => [...frames].find((own) => own.window() === frame)?.bridge()

export function addFrame(frame: OwnFrame): () => void {
  frames.add(frame)
  return () => frames.delete(frame)
}

export type BackHooks = Record<'page' | 'overlays', Set<() => boolean | void>>

interface BridgeOwner {
  backHooks: BackHooks
  onStarted: () => void
  onMessage: (message: unknown) => void
}

export function makeBridge({ backHooks, onStarted, onMessage }: BridgeOwner): KitBridge {
  // A record of another frame, perhaps a reactive one there, becomes a plain one of this page.
  const copy = <T>(value: T): T => (value === undefined ? value : JSON.parse(JSON.stringify(value)))
  return {
    getStorage(key) {
      const value = getStorage(key)
      if (value === undefined || value === null) return null
      return typeof value === 'string' ? value : JSON.stringify(value)
    },
    setStorage,
    readSavedFile: readFile,
    navigateTo: (path, query, options) => void navigateTo(path, copy(query), options),
    redirectTo: (path, query) => void redirectTo(path, copy(query)),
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
