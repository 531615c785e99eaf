import type { Task } from '@/editor/taskRunner'
import type { EditorUi } from '@/editor/ui'
import type { InteriorEngine } from '@/engine/panorama/interiorEngine'
import type { Answer } from '@/net/apiTypes'
import type { Ask } from '@/net/ask'
import type { ApiResult } from '@/net/apiResult'
import type { InteriorEdition } from './editions'
import type { CarPaths } from './paths'
import type { InteriorHost, InterceptView } from './host'

export type SendLook = (
  archive: Blob,
  query: { share_id: number; title: string },
  limits: { signal: AbortSignal },
) => Promise<ApiResult<Answer<'receiveShareZip'>>>

/** What every part of the editor works with. */
export interface InteriorContext {
  /** The picture. Every promise settles; an overtaken step shows nothing. */
  engine: Omit<InteriorEngine, 'panorama' | 'dispose'>
  host: InteriorHost
  ask: Ask
  /** Uploads a look's tiles. */
  sendLook: SendLook
  ui: EditorUi
  edition: InteriorEdition
  paths: CarPaths
  interceptView?: InterceptView
}

/** Tells staff that a look doesn't match its product, so that it can neither be drawn nor listed. */
export function refuseMismatch(task: Task, ui: EditorUi): undefined {
  task.stop('')
  void ui.confirm({ title: '错误提示', content: '搭配部位属性不对应' })
}
