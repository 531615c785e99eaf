/** Known to the pages and to the service worker. */
export const SAVED_PATH = '/saved/'
export const SAVED_FILES = 'saved-files'
