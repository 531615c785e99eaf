import type { UserInfo } from './types'

/**
 * What each endpoint answers in `data`. Clients and the sample shop are typed by it. A feature adds its own
 * endpoints beside its record types:
 *
 *     declare module '@/net/answers' {
 *       interface Answers { getVrPlan: VrPlan[] }
 *     }
 */
export interface Answers {
  getTimestamp: { timestamp: number }
  checkSession: unknown
  userInfo: UserInfo
  upload: { src: string }
  receiveShareZip: { file_path: string; unzip_path: string }
}

export type Answer<Name extends string> = Name extends keyof Answers ? Answers[Name] : unknown
