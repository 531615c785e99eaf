/*
 * Gathers the app's services into one import point and puts the same objects on Vue's global
 * properties under `$` names. `Globals` is derived from the `globals` object, so a service added
 * there is typed in templates too. `installPlugins` must run before a component that uses these
 * names renders.
 */
import type { App } from 'vue'
import { settings } from '@/settings'
import { api } from './api'
import { cache } from './cache'
import { common } from './common'
import { filters } from './filters'
import { request } from './request'

export { api, cache, common, filters, request }
export { ask, isSignedOut, postArchive } from './api'
export { keep } from './cache'
export type { AppAnswer } from './request'

const globals = {
  $common: common,
  $cache: cache,
  $request: request,
  $api: api,
  $filters: filters,
  $is_phone: settings.is_phone ?? false,
}

declare module 'vue' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type
  interface ComponentCustomProperties extends Globals {}
}
type Globals = typeof globals

/** Makes the services known in every template. Scripts import them by name. */
export function installPlugins(app: App) {
  Object.assign(app.config.globalProperties, globals)
}
