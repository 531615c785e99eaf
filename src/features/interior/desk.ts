import type { Task } from '@/editor/taskLine'
import type { EditorUi } from '@/editor/ui'
import { shareService } from '@/features/share/service'
import type { Answer, Body } from '@/net/answers'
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
    body: Body<Name>,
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
  return shareService((name, body) => endpoints[name](body))
}

/** Tells staff that a look doesn't match its product, so that it can neither be drawn nor listed. */
export function refuseMismatch(task: Task, ui: EditorUi) {
  task.uncover()
  void ui.ask({ title: '错误提示', content: '搭配部位属性不对应' })
}
