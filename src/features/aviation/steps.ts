import type { Task } from '@/editor/taskLine'
import type { Answer, Body } from '@/net/answers'
import type { Ask } from '@/net/ask'

/** What staff read when a step of the page brings nothing, or fails without a word of the server's own. */
const STEPS = {
  interiors: ['getAviationInteriors', '暂无授权内饰颜色', '获取内饰颜色失败'],
  interior: ['getAviationInterior', '暂无授权内饰颜色数据', '获取内饰颜色数据失败'],
  series: ['getAviationPlans', '暂无授权方案分类数据', '获取方案分类失败'],
  schemes: ['getAviationColors', '暂无授权方案配色数据', '获取方案配色失败'],
  rows: ['getAviationAttrs', '暂无搭配平面座椅数据', '获取平面座椅失败'],
  angles: ['getAviationAttrs', '暂无搭配平面角度数据', '获取平面角度失败'],
  parts: ['getAviationAttrs', '暂无搭配平面部位数据', '获取平面部位失败'],
  materials: ['getAviationAttrs', '暂无搭配平面材质数据', '获取平面材质失败'],
  colours: ['getAviationAttrs', '暂无搭配平面材质数据', '获取平面材质失败'],
} as const
type Step = keyof typeof STEPS
type Endpoint = (typeof STEPS)[Step][0]
type Asked<Name extends Step> = (typeof STEPS)[Name][0]

export type AskSeats = Ask<Endpoint>

/** The list that an answer is about. */
const entriesOf = (data: unknown): unknown[] => {
  const { views, view } = (data ?? {}) as { views?: unknown[]; view?: unknown[] }
  const list = Array.isArray(data) ? data : (views ?? view)
  return Array.isArray(list) ? list : []
}

/** Asks for what a step needs. Without it the task stops and says why; a later task silences it. */
export async function take<Name extends Step>(
  task: Task,
  ask: AskSeats,
  step: Name,
  question: Body<Asked<Name>>,
): Promise<Answer<Asked<Name>> | undefined> {
  const [endpoint, empty, failed] = STEPS[step]
  const answer = await ask(endpoint as Asked<Name>, question, task)
  if (!task.isCurrent()) return undefined
  if (!answer.ok) return task.stop(answer.isTold ? '' : answer.msg || failed)
  return entriesOf(answer.data).length ? answer.data : task.stop(empty)
}
