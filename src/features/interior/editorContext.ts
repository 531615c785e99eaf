import type { Task } from '@/editor/taskRunner'
import type { EditorUi } from '@/editor/ui'
import type { InteriorEngine } from '@/engine/panorama/interiorEngine'
import type { ResponseData } from '@/net/apiTypes'
import type { Ask } from '@/net/ask'
import type { ApiResult } from '@/net/apiResult'
import type { InteriorEdition } from './editions'
import type { CarPaths } from './paths'
import type { InteriorHost, InterceptView } from './host'

export type SendLook = (
  archive: Blob,
  query: { share_id: number; title: string },
  limits: { signal: AbortSignal },
) => Promise<ApiResult<ResponseData<'receiveShareZip'>>>

/** Dependencies that all parts of the interior editor share. */
export interface InteriorContext {
  /** Draws the panorama. Every promise settles. A step that was replaced by a newer one shows nothing. */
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

/** Stops the task with a message: the look doesn't match its product, so it can be neither drawn nor listed. */
export function stopForMismatch(task: Task, ui: EditorUi): undefined {
  task.stop('')
  void ui.confirm({ title: '错误提示', content: '搭配部位属性不对应' })
}
