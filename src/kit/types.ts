/** The functions of the platform layer. `src/kit/index.ts` exports them by name. */

/** Passed from page to page in memory, so values arrive unchanged and without encoding. */
export type PageQuery = Record<string, unknown>

/** Transition of an opening page. The default is "fade-in". */
export type PageAnimation = 'fade-in' | 'none'

export interface SystemInfo {
  platform: 'android' | 'ios'
  osName: string
  system: string
  model: string
  /** Undefined in browsers. */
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
  /** The parsed body if it is JSON, otherwise its text. */
  data: T
}

export interface ModalOptions {
  title?: string
  content?: string
  showCancel?: boolean
  confirmText?: string
  cancelText?: string
  /** Called after a tap on `confirmText`. The dialog shows that it is busy, and stays open if the result is false. */
  work?: () => Promise<boolean>
  /** Closes the dialog. The result is false then. */
  signal?: AbortSignal
}

/** Why there is no position. 2: location is switched off or unknown; 22: the user doesn't allow it. */
export interface LocationFailure {
  code: 2 | 22
}

export interface Kit {
  // Pages. A path is a registered route such as "/pages/v2/webView", optionally with a query.
  navigateTo(path: string, query?: PageQuery, options?: { animation?: PageAnimation }): Promise<boolean>
  redirectTo(path: string, query?: PageQuery, options?: { animation?: PageAnimation }): Promise<boolean>
  reLaunch(path: string, query?: PageQuery): Promise<boolean>
  navigateBack(delta?: number): Promise<boolean>
  /** Route of the page on top, such as "pages/v2/index". */
  currentRoute(): string
  // The following functions have to be called in the `setup` of a page or of a component on it.
  usePageQuery<T extends PageQuery = PageQuery>(): T
  onShow(hook: () => void): void
  onHide(hook: () => void): void
  /** Return true to consume the back press. */
  onBackPress(hook: () => boolean | void): void

  // Storage of any value that can be written as JSON. Web pages read the JSON text.
  getStorage<T = unknown>(key: string): T | undefined
  setStorage(key: string, value: unknown): void
  removeStorage(key: string): void
  clearStorage(): void
  /** Stores very many values. They are read with `getStorage`, too. Rejects if the device is full. */
  setBulk(values: Record<string, unknown>): Promise<void>
  /** Resolves when these values can be read, a moment after the start. */
  bulkReady: Promise<void>
  bulkKeys(prefix: string): Promise<string[]>

  // Network. The promises resolve for every HTTP response, whatever its status, and reject with `RequestFailure` if there is none.
  request<T = unknown>(o: {
    url: string
    method?: 'GET' | 'POST' | 'PUT' | 'DELETE'
    header?: Record<string, string | number>
    /** Sent as JSON. Not used for GET. */
    data?: object
    timeoutMs?: number
    signal?: AbortSignal
  }): Promise<HttpResponse<T>>
  uploadFile(o: {
    url: string
    /** Path of a temporary or saved file, or the content itself. */
    file: string | Blob
    name: string
    formData?: Record<string, string>
    header?: Record<string, string | number>
    timeoutMs?: number
    signal?: AbortSignal
  }): Promise<HttpResponse<string>>
  downloadFile(o: {
    url: string
    /** Longest time in which the page receives no data for any file. The whole download may take longer. */
    timeoutMs?: number
    /** For jobs that nobody waits for: their data doesn't restart the timeouts of other files. */
    isBackground?: boolean
    onProgress?: (written: number, expected: number) => void
    signal?: AbortSignal
  }): Promise<{ statusCode: number; tempFilePath: string }>

  // Saved files. Their path works as an address in every page, also after a reload and offline.
  saveFile(tempFilePath: string): Promise<string>
  getSavedFileInfo(path: string): Promise<{ size: number; createTime: number } | false>
  removeSavedFile(path: string): Promise<boolean>

  // Overlays belong to the page that is on top when they open. They are visible only there and close with it; dialogs are
  // then answered with "取消". To show a message after an `await`, call `pageOverlays()` before it and use its functions.
  showToast(o: { title: string; durationMs?: number; mask?: boolean }): void
  hideToast(): void
  showModal(o: ModalOptions): Promise<boolean>
  /** Returns a function that closes this overlay only. `hideLoading` closes all of the page. */
  showLoading(o?: { title?: string; mask?: boolean }): () => void
  hideLoading(): void

  // Device
  getSystemInfo(): Promise<SystemInfo>
  getSystemInfoSync(): SystemInfo
  lockOrientation(orientation: 'landscape-primary' | 'portrait-primary'): Promise<boolean>
  setFullscreen(on: boolean): Promise<boolean>
  onNetworkStatusChange(hook: (connected: boolean) => void): () => void
  scanCode(): Promise<string | false>
  /** Position in degrees. Rejects with `LocationFailure`. */
  getPosition(): Promise<{ latitude: number; longitude: number }>
  /**
   * Lets the user choose a picture from album or camera, reduces it for the upload, and returns the path of a temporary file,
   * or false if none was chosen. `onChosen` is called before the picture is reduced, which can take a moment.
   */
  chooseImage(onChosen?: () => void): Promise<string | false>
  /** Opens http, https and app store addresses only. Returns false for all others. */
  openURL(url: string): boolean
  restart(): void
  /** Returns false if the browser can't close the app. */
  quit(): boolean

  // Updates
  installPackage(tempFilePath: string): Promise<{ ok: true; version: string } | { ok: false; reason: string }>
  /** True if the device has an installer for full updates. Check this before downloading one. */
  hasInstaller(): boolean
  openInstaller(tempFilePath: string): Promise<boolean>
}

/** The bridge between a web page under /static/ and the app: `window.kitBridge`, which is set before its first script runs. */
export interface KitBridge {
  getStorage(key: string): string | null
  setStorage(key: string, text: string): void
  readSavedFile(path: string): Promise<Blob | false>
  // While another page covers the web page, these two do nothing. Otherwise a share that was started by a second tap would
  // open its page over that of the first.
  navigateTo(path: string, query?: PageQuery, options?: { animation?: PageAnimation }): Promise<boolean>
  redirectTo(path: string, query?: PageQuery): void
  navigateBack(delta?: number): void
  /** Called when the web page is mounted. It may still be loading pictures. */
  reportStarted(): void
  /** Sends a message to the app page that contains this web page. */
  postMessage(message: unknown): void
  /** Adds a hook that may consume back presses. Returns a function that removes it. Hooks of overlays are called first. */
  onBackPress(hook: () => boolean | void, from?: 'page' | 'overlays'): () => void
  osName: string
}

declare global {
  interface Window {
    kitBridge?: KitBridge
  }
}
