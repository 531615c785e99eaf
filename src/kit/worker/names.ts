/** What the pages and the service worker have to agree on. */
export const SAVED_PATH = '/saved/'
export const SAVED_FILES = 'saved-files'

/** What is known about update packages; the files of each lie in a store of their own. */
export const PACKAGES = 'packages'
export const INSTALLED = '/installed'
export const FAILED = '/failed'
export const packageFiles = (version: string) => `package-${version}`

export interface InstalledPackage {
  version: string
  /** Starts of the app from this package until one succeeded. */
  tries: number
  proven: boolean
  /** A later build of the server takes its place. */
  isOutdated?: boolean
}

export type WorkerMessage =
  | { ask: 'serve this page' }
  /** The app has come up from the files of this version. */
  | { ask: 'started'; version: string }
  | { ask: 'keep offline' }
