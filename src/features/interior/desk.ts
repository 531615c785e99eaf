import { latest } from '@/base/latest'
import { shareService } from '@/features/share/service'
import type { Form } from '@/net/address'
import type { Answer } from '@/net/answers'
import type { WebEndpointName } from '@/net/endpoints'
import type { Outcome } from '@/net/post'
import type { ApiResponse } from '@/net/types'
import type { InteriorEdition } from './editions'
import type { CarPaths } from './paths'
import type { InteriorEngine, InteriorHost } from './ports'

type Endpoint = Extract<
  WebEndpointName,
  | 'userInfo'
  | 'getVrPlan'
  | 'getVrPartsAndOthers'
  | 'getVrColors'
  | 'getPlanHue2'
  | 'getPlanHue'
  | 'getVrAttrs'
  | 'getUserPlans'
  | 'getUserPlanColors'
  | 'createUserPlan'
  | 'createUserPlanColor'
  | 'editUserPlanColor'
  | 'deleteUserPlan'
  | 'deleteUserPlanColor'
  | 'setTopUserPlan'
  | 'getPlanList'
  | 'base64ToImage'
  | 'createShare'
  | 'editShare'
  | 'shareQrcode'
>

type Endpoints = {
  [Name in Endpoint]: (
    body: Form,
    options?: Pick<Task, 'signal'>,
  ) => Promise<ApiResponse<Answer<Name>> | false>
}
/** The server. A request without an answer resolves false; the client has told staff what it had to tell. */
export type InteriorApi = Endpoints & {
  sendLook(
    archive: Blob,
    query: { share_id: number; title: string },
  ): Promise<Outcome<Answer<'receiveShareZip'>>>
}

/** Overlays and words. Every overlay takes all taps and is closed by whoever opened it. */
export interface EditorUi {
  busy(title: string, look?: 'plain' | 'dark'): () => void
  progress(action: string): () => void
  toast(text: string, ms?: number): void
  /** True when staff confirm. */
  ask(question: { title: string; content: string; enter?: string }): Promise<boolean>
}

/** What every part of the editor works with. */
export interface Desk {
  engine: InteriorEngine
  host: InteriorHost
  api: InteriorApi
  ui: EditorUi
  edition: InteriorEdition
  paths: CarPaths
}

export function sharesOf({ api }: Desk) {
  const endpoints: Endpoints = api
  return shareService((name, body) => endpoints[name](body as Form))
}

export const succeeded = <T>(answer: ApiResponse<T> | false): answer is ApiResponse<T> =>
  !!answer && Number(answer.code) === 1
/** Data of a successful answer. */
export const dataOf = <T>(answer: ApiResponse<T> | false): T | undefined =>
  succeeded(answer) ? answer.data : undefined

export const NO_ANSWER = '网络异常，请稍后再试'
const BAD_DATA = '数据异常，请稍后再试'
/** The server's own word on a failure, else ours. */
export const failureText = (answer: ApiResponse | false, otherwise = BAD_DATA) =>
  answer ? answer.msg || otherwise : NO_ANSWER

export interface Task {
  /** False as soon as a later task has begun: nothing that arrives now counts. */
  isCurrent(): boolean
  /** Ends what it still asks for when a later task begins, so that no late failure speaks up. */
  signal: AbortSignal
  /** Covers the page until the task ends or `uncover` is called; a new cover takes the place of the one before. */
  busy(title: string, look?: 'plain' | 'dark'): void
  progress(action: string): void
  uncover(): void
  /** Uncovers the page and says why nothing more follows. */
  stop(text: string): undefined
}

/** One thing at a time: a new task overtakes the one before, whose cover goes at once. */
export function taskLine(ui: EditorUi) {
  const choice = latest()
  return {
    async run(work: (task: Task) => Promise<void> | void): Promise<void> {
      const { isCurrent, signal } = choice.next()
      let close: (() => void) | undefined
      const uncover = () => {
        close?.()
        close = undefined
      }
      const cover = (open: () => () => void) => {
        if (!isCurrent()) return
        const before = close
        close = open()
        before?.()
      }
      signal.addEventListener('abort', uncover)
      try {
        await work({
          isCurrent,
          signal,
          uncover,
          busy: (title, look) => cover(() => ui.busy(title, look)),
          progress: (action) => cover(() => ui.progress(action)),
          stop(text) {
            uncover()
            if (text && isCurrent()) ui.toast(text)
          },
        })
      } catch (error) {
        console.error(error)
        if (isCurrent()) ui.toast(BAD_DATA)
      } finally {
        uncover()
      }
    },
    end: choice.end,
  }
}
export type TaskLine = ReturnType<typeof taskLine>

/** Tells staff that a look doesn't match its product, so that it can neither be drawn nor listed. */
export function refuseMismatch(task: Task, ui: EditorUi) {
  task.uncover()
  void ui.ask({ title: '错误提示', content: '搭配部位属性不对应' })
}
