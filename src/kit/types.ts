/** What the application kit offers. `src/kit/index.ts` exports these functions by name. */

/** Handed from page to page in memory: values arrive exactly as they were given. */
export type PageQuery = Record<string, unknown>

/** Pages fade in unless told otherwise. */
export type PageAnimation = 'fade-in' | 'none'

export interface SystemInfo {
  platform: 'android' | 'ios'
  osName: string
  system: string
  model: string
  /** Where the device tells one; browsers don't. */
  deviceId?: string
  screenWidth: number
  screenHeight: number
  windowWidth: number
  windowHeight: number
  statusBarHeight: number
  safeArea: { left: number; right: number; top: number; bottom: number; width: number; height: number }
  safeAreaInsets: { left: number; right: number; top: number; bottom: number }
  appVersion: string
  appWgtVersion: string
}

export interface HttpResponse<T = unknown> {
  statusCode: number
  header: Record<string, string>
  /** Parsed when the body is JSON, else its text. */
  data: T
}

export interface ModalOptions {
  title?: string
  content?: string
  showCancel?: boolean
  confirmText?: string
  cancelText?: string
  /** Begins with a tap on `confirmText`. The dialog is busy so long, and stays when it comes to false. */
  work?: () => Promise<boolean>
}

/** Why the device can't say where it is: 2 location is off or nothing is known, 22 the user doesn't allow it. */
export interface LocationFailure {
  code: 2 | 22
}

export interface Kit {
  // Pages. Paths are registered routes such as "/pages/v2/webView"; a path may carry a query of its own.
  navigateTo(path: string, query?: PageQuery, options?: { animation?: PageAnimation }): Promise<boolean>
  redirectTo(path: string, query?: PageQuery, options?: { animation?: PageAnimation }): Promise<boolean>
  reLaunch(path: string, query?: PageQuery): Promise<boolean>
  navigateBack(delta?: number): Promise<boolean>
  /** Route of the page on top, such as "pages/v2/index". */
  currentRoute(): string
  // For `setup` of a page.
  usePageQuery<T extends PageQuery = PageQuery>(): T
  onShow(hook: () => void): void
  onHide(hook: () => void): void
  /** Return true to consume the back press. */
  onBackPress(hook: () => boolean | void): void

  // Storage: any serialisable value; web pages read a record as its JSON text.
  getStorage<T = unknown>(key: string): T | undefined
  setStorage(key: string, value: unknown): void
  removeStorage(key: string): void
  clearStorage(): void
  /** For values of which there are very many; they are read like all others. Rejects when there is no room. */
  setBulk(values: Record<string, unknown>): Promise<void>
  /** Settles when they can be read, a moment after the start. */
  bulkReady: Promise<void>
  bulkKeys(prefix: string): Promise<string[]>

  // Network. Any HTTP answer resolves; no answer rejects with `NoAnswer`.
  request<T = unknown>(o: {
    url: string
    method?: 'GET' | 'POST' | 'PUT' | 'DELETE'
    header?: Record<string, string | number>
    /** Sent as JSON; a GET has none. */
    data?: object
    timeoutMs?: number
    signal?: AbortSignal
  }): Promise<HttpResponse<T>>
  uploadFile(o: {
    url: string
    /** A temporary or saved file, or the picture itself. */
    file: string | Blob
    name: string
    formData?: Record<string, string>
    header?: Record<string, string | number>
    timeoutMs?: number
  }): Promise<HttpResponse<string>>
  downloadFile(o: {
    url: string
    /** So long nothing may arrive; a large file takes its time on a slow network. */
    timeoutMs?: number
    onProgress?: (written: number, expected: number) => void
    signal?: AbortSignal
  }): Promise<{ statusCode: number; tempFilePath: string }>

  // Saved files: their short path works as an address in every page, after a reload and offline.
  saveFile(tempFilePath: string): Promise<string>
  getSavedFileInfo(path: string): Promise<{ size: number; createTime: number } | false>
  removeSavedFile(path: string): Promise<boolean>

  // Overlays belong to the page that is on top when they open: they are seen only there, and end with it, questions with
  // "取消". Whoever speaks after an `await` takes these functions from `pageOverlays` before it.
  showToast(o: { title: string; durationMs?: number; mask?: boolean }): void
  hideToast(): void
  showModal(o: ModalOptions): Promise<boolean>
  /** Returns a closer for this overlay alone; `hideLoading` closes whatever is shown. */
  showLoading(o?: { title?: string; mask?: boolean }): () => void
  hideLoading(): void

  // Device
  getSystemInfo(): Promise<SystemInfo>
  getSystemInfoSync(): SystemInfo
  lockOrientation(orientation: 'landscape-primary' | 'portrait-primary'): Promise<boolean>
  setFullscreen(on: boolean): Promise<boolean>
  onNetworkStatusChange(hook: (connected: boolean) => void): () => void
  scanCode(): Promise<string | false>
  /** In degrees; rejects with `NoPosition`. */
  getPosition(): Promise<{ latitude: number; longitude: number }>
  /**
   * One picture from album or camera, made small enough to send, as a temporary file; false when none was chosen. Says at
   * once that one was, since large ones take a moment.
   */
  chooseImage(onChosen?: () => void): Promise<string | false>
  /** http, https and store schemes only; false when refused. */
  openURL(url: string): boolean
  restart(): void
  /** False where the browser can't close the app. */
  quit(): boolean

  // Updates
  installPackage(tempFilePath: string): Promise<{ ok: true; version: string } | { ok: false; reason: string }>
  /** Whether the device has an installer for full updates. Without one there is no use in downloading them. */
  hasInstaller(): boolean
  openInstaller(tempFilePath: string): Promise<boolean>
}

/** What a web page under /static/ finds as `window.kitBridge` before its first script runs. */
export interface KitBridge {
  getStorage(key: string): string | null
  setStorage(key: string, text: string): void
  readSavedFile(path: string): Promise<Blob | false>
  navigateTo(path: string, query?: PageQuery, options?: { animation?: PageAnimation }): void
  redirectTo(path: string, query?: PageQuery): void
  navigateBack(delta?: number): void
  /** The web page has been mounted, whatever pictures it still waits for. */
  reportStarted(): void
  /** A message for the page that hosts this web page. */
  postMessage(message: unknown): void
  /** A back press that the web page may consume; returns the undo. Overlays are asked before all that opens under them. */
  onBackPress(hook: () => boolean | void, from?: 'page' | 'overlays'): () => void
  osName: string
}

declare global {
  interface Window {
    kitBridge?: KitBridge
  }
}
