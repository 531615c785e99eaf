export { ask, postArchive, upload } from './api'
export { cache, keep } from './cache'
export { checkSession, getSignatureParam } from './session'
