export { ask, postArchive, upload } from './api'
export { cache, storeOrWarn } from './cache'
export { checkSession, getSignatureParam } from './session'
