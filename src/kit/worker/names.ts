/** Names and messages that pages and service worker share. */
export const SAVED_PATH = '/saved/'
export const SAVED_FILES = 'saved-files'

/** Cache with the state of the installed update package. The files of each package have a cache of their own. */
export const PACKAGES = 'packages'
export const INSTALLED = '/installed'
export const FAILED = '/failed'
export const packageFiles = (version: string) => `package-${version}`

export interface InstalledPackage {
  version: string
  /** Number of attempts to start the app from this package, until one succeeded. */
  tries: number
  /** True after the app has started from this package once. */
  proven: boolean
  /** True if the server has a newer build, which will replace the package. */
  isOutdated?: boolean
}

export type WorkerMessage =
  | { ask: 'serve this page' }
  /** Sent when the app has started from the files of this version. */
  | { ask: 'started'; version: string }
  | { ask: 'keep offline' }
