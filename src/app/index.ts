export { ask, isSignedOut, postArchive, upload } from './api'
export { cache, keep } from './cache'
export { common } from './session'
