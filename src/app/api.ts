import type { RequestFailure } from '@/base/withTimeout'
import { appOverlays, type Overlays, pageOverlays, request, showLoading, uploadFile } from '@/kit'
import { apiAddress } from '@/net/address'
import type { Answer, ApiData } from '@/net/apiTypes'
import type { Ask } from '@/net/ask'
import { buildRequest } from '@/net/endpoints'
import { type ArchiveEndpoint, postArchive as sendArchive } from '@/net/post'
import { isSignedOut, NO_ANSWER, noResponse, type ApiResult, toApiResult } from '@/net/apiResult'
import { signedHeader } from '@/net/signature'
import type { ApiResponse } from '@/net/types'
import {
  isLookOpen,
  openOver,
  requestContext,
  type RequestContext,
  PROFILE,
  replacePage,
  replacePageLater,
  RESUBMISSION,
  SIGN_IN,
} from './routing'

/** Pictures in high definition take longer than 10 s on a slow network. */
const PICTURE_TIMEOUT_MS = 60_000

/**
 * The client says when no answer came, and some answers open a page by themselves, such as the sign-in page. That is
 * done when the caller hears: what it shows or opens then comes after, and wins.
 */
export const ask: Ask = async (name, params, { signal, isQuiet, version } = {}) => {
  const { path, method, record } = buildRequest(name, params)
  const from = { ...requestContext(), isNeeded: name === 'userInfo' }
  const page = pageOverlays()
  try {
    const { statusCode: status, data } = await request<ApiResponse<never>>({
      url: apiAddress(path),
      method,
      header: { ...signedHeader(from.sessionKey), ...(version && { Version: version }) },
      data: method === 'GET' ? undefined : record,
      timeoutMs: name === 'base64ToImage' ? PICTURE_TIMEOUT_MS : 10_000,
      signal,
    })
    if (status === 200) return handleResponse(data, from, page, isQuiet)
    if (!isQuiet) showHttpError(status, data, from, page)
    return noResponse({ isReported: !isQuiet, status: data ? status : undefined })
  } catch (failure) {
    if (failure instanceof Error) throw failure
    if ((failure as RequestFailure).reason === 'cancelled') return noResponse({ reason: 'cancelled' })
    if (!isQuiet) page.showToast({ title: NO_ANSWER, mask: true })
    return noResponse({ isReported: !isQuiet })
  }
}

function handleResponse<T>(
  answer: ApiResponse<T>,
  from: RequestContext,
  page: Overlays,
  isQuiet = false,
): ApiResult<T> {
  if (!isQuiet) handleCode(answer, from)
  const reply = toApiResult(answer)
  if (reply.ok) return reply
  // Whoever goes on to another page, or has done so, needn't hear there from this one why it was refused.
  const isLeft = !page.isSeen() || (!isQuiet && isSignedOut(reply))
  return isLeft ? { ...reply, isReported: true } : reply
}

/** The latest answer sent the shop to its re-submission page, which a following 401 must not replace. */
let isResubmitting = false

function handleCode(answer: ApiResponse | null, from: RequestContext) {
  const { code, msg = '' } = answer ?? {}
  const toast = (title = msg, durationMs?: number, mask = true) => {
    if (title) appOverlays.showToast({ title, mask, durationMs })
  }
  isResubmitting = code === -4
  switch (code) {
    case -11:
      return toast('登录凭据已失效')
    case -1:
    case -2:
    case -3:
    case -8:
      // Whoever was dressing a look finds the reason still there on the sign-in page.
      if (isLookOpen()) toast(msg, 4000, false)
      else toast()
      return replacePage(SIGN_IN, from)
    case -5:
      toast()
      return openOver(PROFILE, { userType: 'edit' }, from)
    case -4:
      toast(msg, 2000)
      return replacePageLater(RESUBMISSION, 2000, from)
  }
}

function showHttpError(status: number, data: ApiResponse | undefined, from: RequestContext, page: Overlays) {
  if (!data) return page.showToast({ title: NO_ANSWER, mask: true })
  if (status !== 401) return page.showToast({ title: `网络异常，状态码:${status}`, mask: true })
  endSession(data.msg, from)
}

/** Staff hear why and sign in again: over a look at once, else in place of the page, after a while. */
export function endSession(msg: string, from: RequestContext) {
  if (msg) appOverlays.showToast({ title: msg, durationMs: 4000 })
  if (!isResubmitting && isLookOpen()) openOver(SIGN_IN, {}, from)
  else if (!isResubmitting) replacePageLater(SIGN_IN, 4000, from)
  return noResponse({ isReported: true, status: 401 })
}

/** Sends a picture: a temporary or saved file, or the picture itself. */
export async function upload(file: string | Blob): Promise<ApiResult<ApiData['upload']>> {
  const from = requestContext()
  const page = pageOverlays()
  const closeLoading = showLoading()
  try {
    const header = signedHeader(from.sessionKey)
    const sent = await uploadFile({ url: apiAddress('upload'), file, name: 'file', header })
    const answer = JSON.parse(sent.data) as ApiResponse<ApiData['upload']>
    return sent.statusCode === 401 ? endSession(answer.msg, from) : handleResponse(answer, from, page)
  } catch {
    return noResponse()
  } finally {
    closeLoading()
  }
}

/** Sends a zip. */
export async function postArchive<Name extends ArchiveEndpoint>(
  name: Name,
  archive: Blob,
  query: object,
): Promise<ApiResult<Answer<Name>>> {
  const from = requestContext()
  const page = pageOverlays()
  const { sessionKey } = from
  const end = await sendArchive(name, archive, query, { sessionKey, timeoutMs: 10_000 })
  if (end.ok) return handleResponse(end.answer, from, page)
  if (end.reason === 'signedOut') return endSession(end.msg, from)
  const isReported = end.reason === 'timeout'
  if (isReported) page.showToast({ title: '请求超时' })
  return noResponse({ isReported })
}
