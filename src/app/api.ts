import type { RequestFailure } from '@/base/withTimeout'
import { appOverlays, type Overlays, pageOverlays, request, showLoading, uploadFile } from '@/kit'
import { apiAddress } from '@/net/address'
import type { ResponseData, ApiData } from '@/net/apiTypes'
import type { Ask } from '@/net/ask'
import { buildRequest } from '@/net/endpoints'
import { type ArchiveEndpoint, postArchive as sendArchive } from '@/net/post'
import { isSignedOut, NETWORK_ERROR, noResponse, type ApiResult, toApiResult } from '@/net/apiResult'
import { signedHeader } from '@/net/signature'
import type { ApiResponse } from '@/net/types'
import {
  isLookOpen,
  openOnTop,
  requestContext,
  type RequestContext,
  PROFILE,
  replacePage,
  replacePageLater,
  RESUBMISSION,
  SIGN_IN,
} from './routing'

/** High-resolution pictures take longer than 10 s on a slow network. */
const PICTURE_TIMEOUT_MS = 60_000

/**
 * The API client of app pages. It shows a message if there was no response, and opens a page for some response codes,
 * such as the sign-in page. This happens before the promise resolves, so that a message or page of the caller replaces
 * its own.
 */
export const ask: Ask = async (name, params, { signal, isQuiet, version } = {}) => {
  const { path, method, record } = buildRequest(name, params)
  const from = { ...requestContext(), endpoint: name, isNeeded: name === 'userInfo' }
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
    if (!isQuiet) page.showToast({ title: NETWORK_ERROR, mask: true })
    return noResponse({ isReported: !isQuiet })
  }
}

function handleResponse<T>(
  response: ApiResponse<T>,
  from: RequestContext,
  page: Overlays,
  isQuiet = false,
): ApiResult<T> {
  if (!isQuiet) handleCode(response, from)
  const result = toApiResult(response, from.endpoint)
  if (result.ok) return result
  // Marks the error as reported if the page is no longer on top, so that its message doesn't appear on another page.
  const isPageLeft = !page.isSeen() || (!isQuiet && isSignedOut(result))
  return isPageLeft ? { ...result, isReported: true } : result
}

/** True if the latest response opened the re-submission page. A following 401 must not replace it. */
let isResubmitting = false

function handleCode(response: ApiResponse | null, from: RequestContext) {
  const { msg = '' } = response ?? {}
  // Some servers send the code as text.
  const code = Number(response?.code)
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
      // If a look is open, the message stays longer and doesn't block taps, because the sign-in page opens over the
      // look.
      if (isLookOpen()) toast(msg, 4000, false)
      else toast()
      return replacePage(SIGN_IN, from, { reloads: code === -3 && from.endpoint === 'login' })
    case -5:
      // The home will replace the page on top, and with it an open form. Its own requests open the form over it.
      if (from.endpoint === 'checkSession') return
      toast()
      return openOnTop(PROFILE, { userType: 'edit' }, from)
    case -4:
      toast(msg, 2000)
      return replacePageLater(RESUBMISSION, 2000, from)
  }
}

function showHttpError(status: number, data: ApiResponse | undefined, from: RequestContext, page: Overlays) {
  if (!data) return page.showToast({ title: NETWORK_ERROR, mask: true })
  if (status !== 401) return page.showToast({ title: `网络异常，状态码:${status}`, mask: true })
  endSession(data.msg, from)
}

/**
 * Shows why the session has ended and opens the sign-in page: over an open look at once, otherwise 4 s later in place
 * of the page.
 */
export function endSession(msg: string, from: RequestContext) {
  if (msg) appOverlays.showToast({ title: msg, durationMs: 4000 })
  if (!isResubmitting && isLookOpen()) openOnTop(SIGN_IN, {}, from)
  else if (!isResubmitting) replacePageLater(SIGN_IN, 4000, from)
  return noResponse({ isReported: true, status: 401 })
}

/** Uploads a picture: the path of a temporary or saved file, or the picture itself. */
export async function upload(
  file: string | Blob,
  signal?: AbortSignal,
): Promise<ApiResult<ApiData['upload']>> {
  const from = requestContext()
  const page = pageOverlays()
  const closeLoading = showLoading()
  try {
    const header = signedHeader(from.sessionKey)
    const httpResponse = await uploadFile({
      url: apiAddress('upload'),
      file,
      name: 'file',
      header,
      signal,
    })
    const response = JSON.parse(httpResponse.data) as ApiResponse<ApiData['upload']>
    return httpResponse.statusCode === 401
      ? endSession(response.msg, from)
      : handleResponse(response, from, page)
  } catch {
    return noResponse(signal?.aborted ? { reason: 'cancelled' } : {})
  } finally {
    closeLoading()
  }
}

/** Uploads a zip archive. */
export async function postArchive<Name extends ArchiveEndpoint>(
  name: Name,
  archive: Blob,
  query: object,
): Promise<ApiResult<ResponseData<Name>>> {
  const from = requestContext()
  const page = pageOverlays()
  const { sessionKey } = from
  const result = await sendArchive(name, archive, query, { sessionKey })
  if (result.ok) return handleResponse(result.response, from, page)
  if (result.reason === 'signedOut') return endSession(result.msg, from)
  const isReported = result.reason === 'timeout'
  if (isReported) page.showToast({ title: '请求超时' })
  return noResponse({ isReported })
}
