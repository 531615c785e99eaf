export { useShareFlow } from './useShareFlow'
export type { ShareFlow } from './useShareFlow'
export type { LookRecord, ShareAction, ShareFlowOptions } from './types'
