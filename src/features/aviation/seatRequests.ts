import { shallowRef } from 'vue'
import type { Task } from '@/editor/taskRunner'
import type { Failure } from '@/editor/ui'
import type { ResponseData, RequestParams } from '@/net/apiTypes'
import type { Ask } from '@/net/ask'
import { failureReason } from '@/net/apiResult'

/** For each request: the endpoint, the message for an empty response and the one for a failure without a server message. */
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
type SeatRequest = keyof typeof SEAT_REQUESTS
type Endpoint = (typeof SEAT_REQUESTS)[SeatRequest][0]
type EndpointOf<Name extends SeatRequest> = (typeof SEAT_REQUESTS)[Name][0]

export type AskSeats = Ask<Endpoint>

/** The list in a response. Its name and depth differ between the endpoints. */
function entriesOf(response: unknown): unknown[] {
  if (Array.isArray(response)) return response
  const { views, view, data } = (response ?? {}) as Record<string, unknown>
  const inner = views ?? view ?? data
  return inner ? entriesOf(inner) : []
}

/** Sends the requests of the seat page and remembers the last failure. */
export function useSeatRequests(ask: AskSeats) {
  const failure = shallowRef<Failure>()
  return {
    failure,
    /** Stops the task with a message, without offering a retry. */
    showEmpty(task: Task, message: string): undefined {
      if (task.isCurrent()) failure.value = { emptyMessage: message }
      return task.stop(message)
    },
    /** Returns the response's data. If it failed or is empty, stops the task with a message. */
    async load<Name extends SeatRequest>(
      task: Task,
      request: Name,
      params: RequestParams<EndpointOf<Name>>,
    ): Promise<ResponseData<EndpointOf<Name>> | undefined> {
      const [endpoint, emptyMessage, failureMessage] = SEAT_REQUESTS[request]
      const answer = await ask(endpoint as EndpointOf<Name>, params, task)
      if (!task.isCurrent()) return undefined
      if (!answer.ok) {
        failure.value = { reason: failureReason(answer) }
        return task.stop(answer.isReported ? '' : answer.msg || failureMessage)
      }
      return entriesOf(answer.data).length ? answer.data : this.showEmpty(task, emptyMessage)
    },
  }
}
export type SeatRequests = ReturnType<typeof useSeatRequests>
