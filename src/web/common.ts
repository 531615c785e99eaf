/** What every web page shares: its launch query, the app's storage and files, overlays, dialog and toast. */
export * from './overlays'
export * from './pageOptions'
export * from './storage'

const attributeTypes = ['style', 'view', 'body', 'material', 'color', 'pattern', 'texture'] as const

/** The name of an attribute's level; levels count from 1. */
export const typeIdToType = (id: number | string) => attributeTypes[Number(id) - 1]
