import type { NoAnswer } from '@/base/limited'
import { appOverlays, type Overlays, pageOverlays, request, showLoading, uploadFile } from '@/kit'
import { apiAddress } from '@/net/address'
import type { Answer, Answers } from '@/net/answers'
import type { Ask } from '@/net/ask'
import { addressed } from '@/net/endpoints'
import { type ArchiveEndpoint, postArchive as sendArchive } from '@/net/post'
import { type Failed, NO_ANSWER, noReply, type Reply, replyOf } from '@/net/reply'
import { signedHeader } from '@/net/signature'
import type { ApiResponse } from '@/net/types'
import {
  openOver,
  origin,
  type Origin,
  PROFILE,
  replacePage,
  replacePageLater,
  RESUBMISSION,
  SIGN_IN,
  storedSessionKey,
} from './routing'

/**
 * The client says when no answer came, and some answers open a page by themselves, such as the sign-in page. That is
 * done when the caller hears: what it shows or opens then comes after, and wins.
 */
export const ask: Ask = async (name, question, { signal, isQuiet, version } = {}) => {
  const { path, method, record } = addressed(name, question)
  const from = origin()
  const page = pageOverlays()
  try {
    const { statusCode: status, data } = await request<ApiResponse<never>>({
      url: apiAddress(path),
      method,
      header: { ...signedHeader(from.sessionKey), ...(version && { Version: version }) },
      data: method === 'GET' ? undefined : record,
      timeoutMs: 10_000,
      signal,
    })
    if (status === 200) {
      if (!isQuiet) follow(data, from)
      const reply = replyOf(data)
      // Whoever has gone on to another page needn't hear there why this one was refused.
      return reply.ok || page.isSeen() ? reply : { ...reply, isTold: true }
    }
    if (!isQuiet) tell(status, data, from, page)
    return noReply({ isTold: !isQuiet, status: data ? status : undefined })
  } catch (failure) {
    if (failure instanceof Error) throw failure
    // The page that let go of it has nothing to uncover, and nobody waits for a word.
    if ((failure as NoAnswer).reason === 'cancelled') return noReply({ why: 'cancelled' })
    if (!isQuiet) {
      page.hideLoading()
      page.showToast({ title: NO_ANSWER, mask: true })
    }
    return noReply({ isTold: !isQuiet })
  }
}

/** The server has ended the session: the client opens the sign-in page after a while. */
export const isSignedOut = ({ status }: Failed) => status === 401

/** The latest answer sent the shop to its re-submission page, which a following 401 must not replace. */
let isResubmitting = false

function follow({ code, msg }: ApiResponse, from: Origin) {
  const toast = (title = msg, durationMs?: number) => {
    if (title) appOverlays.showToast({ title, mask: true, durationMs })
  }
  isResubmitting = code === -4
  switch (code) {
    case -11:
      return toast('登录凭据已失效')
    case -1:
    case -2:
    case -3:
    case -8:
      toast()
      return replacePage(SIGN_IN, from)
    case -5:
      toast()
      return openOver(PROFILE, { userType: 'edit' }, from)
    case -4:
      toast(msg, 2000)
      return replacePageLater(RESUBMISSION, 2000, from)
  }
}

function tell(status: number, data: ApiResponse | undefined, from: Origin, page: Overlays) {
  page.hideLoading()
  if (!data) return page.showToast({ title: NO_ANSWER, mask: true })
  if (status !== 401) return page.showToast({ title: `网络异常，状态码:${status}`, mask: true })
  if (data.msg) appOverlays.showToast({ title: data.msg, durationMs: 4000 })
  if (!isResubmitting) replacePageLater(SIGN_IN, 4000, from)
}

/** Sends a picture: a temporary or saved file, or the picture itself. */
export async function upload(file: string | Blob): Promise<Reply<Answers['upload']>> {
  const closeLoading = showLoading()
  try {
    const header = signedHeader(storedSessionKey())
    const { data } = await uploadFile({ url: apiAddress('upload'), file, name: 'file', header })
    return replyOf(JSON.parse(data) as ApiResponse<Answers['upload']>)
  } catch {
    return noReply()
  } finally {
    closeLoading()
  }
}

/** Sends a zip. */
export async function postArchive<Name extends ArchiveEndpoint>(
  name: Name,
  archive: Blob,
  query: object,
): Promise<Reply<Answer<Name>>> {
  const page = pageOverlays()
  const end = await sendArchive(name, archive, query, { sessionKey: storedSessionKey(), timeoutMs: 10_000 })
  if (end.ok) return replyOf(end.answer)
  page.hideLoading()
  const isTold = end.reason === 'timeout'
  if (isTold) page.showToast({ title: '请求超时' })
  return noReply({ isTold })
}
