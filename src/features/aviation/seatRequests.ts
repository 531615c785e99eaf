import { shallowRef } from 'vue'
import type { Task } from '@/editor/taskRunner'
import type { Failure } from '@/editor/ui'
import type { Answer, Body } from '@/net/apiTypes'
import type { Ask } from '@/net/ask'
import { failureReason } from '@/net/apiResult'

/** What staff read when a step of the page brings nothing, or fails without a word of the server's own. */
const SEAT_REQUESTS = {
  interiors: ['getAviationInteriors', '暂无授权内饰颜色', '获取内饰颜色失败'],
  interior: ['getAviationInterior', '暂无授权内饰颜色数据', '获取内饰颜色数据失败'],
  series: ['getAviationPlans', '暂无授权方案分类数据', '获取方案分类失败'],
  scheme: ['getAviationColors', '暂无授权方案配色数据', '获取方案配色失败'],
  row: ['getAviationAttrs', '暂无搭配平面座椅数据', '获取平面座椅失败'],
  angle: ['getAviationAttrs', '暂无搭配平面角度数据', '获取平面角度失败'],
  part: ['getAviationAttrs', '暂无搭配平面部位数据', '获取平面部位失败'],
  material: ['getAviationAttrs', '暂无搭配平面材质数据', '获取平面材质失败'],
  color: ['getAviationAttrs', '暂无搭配平面材质数据', '获取平面材质失败'],
} as const
type Step = keyof typeof SEAT_REQUESTS
type Endpoint = (typeof SEAT_REQUESTS)[Step][0]
type Asked<Name extends Step> = (typeof SEAT_REQUESTS)[Name][0]

export type AskSeats = Ask<Endpoint>

/** The list that an answer is about. */
const entriesOf = (data: unknown): unknown[] => {
  const { views, view } = (data ?? {}) as { views?: unknown[]; view?: unknown[] }
  const list = Array.isArray(data) ? data : (views ?? view)
  return Array.isArray(list) ? list : []
}

/** Asks for what the steps need, and keeps why there is nothing to see. */
export function useSeatRequests(ask: AskSeats) {
  const failure = shallowRef<Failure>()
  return {
    failure,
    /** The task stops: there is nothing, and asking again wouldn't help. */
    nothing(task: Task, word: string): undefined {
      if (task.isCurrent()) failure.value = { nothing: word }
      return task.stop(word)
    },
    /** Without an answer the task stops and says why; a later task silences it. */
    async load<Name extends Step>(
      task: Task,
      step: Name,
      question: Body<Asked<Name>>,
    ): Promise<Answer<Asked<Name>> | undefined> {
      const [endpoint, empty, failed] = SEAT_REQUESTS[step]
      const answer = await ask(endpoint as Asked<Name>, question, task)
      if (!task.isCurrent()) return undefined
      if (!answer.ok) {
        failure.value = { reason: failureReason(answer) }
        return task.stop(answer.isReported ? '' : answer.msg || failed)
      }
      return entriesOf(answer.data).length ? answer.data : this.nothing(task, empty)
    },
  }
}
export type Steps = ReturnType<typeof useSeatRequests>
