/** Functions that every web page uses: launch query, the app's storage and files, overlays, dialog and toast. */
export { typeIdToType } from '@/net/attributeTypes'
export * from './overlays'
export * from './pageOptions'
export * from './storage'
