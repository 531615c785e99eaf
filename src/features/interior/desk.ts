import type { Task } from '@/editor/taskLine'
import type { EditorUi } from '@/editor/ui'
import type { InteriorEngine } from '@/engine/panorama/interiorEngine'
import { shareService } from '@/features/share/service'
import type { Answer, Body } from '@/net/answers'
import type { WebEndpointName } from '@/net/endpoints'
import type { Outcome } from '@/net/post'
import type { Reply } from '@/net/reply'
import type { InteriorEdition } from './editions'
import type { CarPaths } from './paths'
import type { InteriorHost, TakeView } from './ports'

/** Asks the server, and always settles. */
export type Ask = <Name extends WebEndpointName>(
  name: Name,
  question: Body<Name>,
  limits?: Pick<Task, 'signal'>,
) => Promise<Reply<Answer<Name>, Outcome<Answer<Name>>>>
export type SendLook = (
  archive: Blob,
  query: { share_id: number; title: string },
) => Promise<Outcome<Answer<'receiveShareZip'>>>

/** What every part of the editor works with. */
export interface Desk {
  /** The picture. Every promise settles; an overtaken step shows nothing. */
  engine: Omit<InteriorEngine, 'panorama' | 'dispose'>
  host: InteriorHost
  ask: Ask
  /** Uploads a look's tiles. */
  sendLook: SendLook
  ui: EditorUi
  edition: InteriorEdition
  paths: CarPaths
  takesView?: TakeView
}

export const sharesOf = ({ ask }: Pick<Desk, 'ask'>) => shareService(ask)

/** Tells staff that a look doesn't match its product, so that it can neither be drawn nor listed. */
export function refuseMismatch(task: Task, ui: EditorUi) {
  task.uncover()
  void ui.ask({ title: '错误提示', content: '搭配部位属性不对应' })
}
