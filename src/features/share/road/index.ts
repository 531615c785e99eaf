export { useShareRoad } from './useShareRoad'
export type { ShareRoad } from './useShareRoad'
export type { LookRecord, ShareAction, ShareRoadOptions } from './types'
