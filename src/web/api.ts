import { apiAddress, type Form, formText } from '@/net/address'
import type { Answer } from '@/net/answers'
import type { Ask } from '@/net/ask'
import { addressed } from '@/net/endpoints'
import { type ArchiveEndpoint, type Outcome, post, postArchive as sendArchive } from '@/net/post'
import { noReply, type Reply, replyOf } from '@/net/reply'
import { hideLoading, showToast } from './overlays'
import { storedSessionKey } from './storage'

/** Nothing may stay covered by a request that ended without an answer, except when the page let go of it. */
async function told<T>(sent: Promise<Outcome<T>>, isQuiet = false): Promise<Reply<T>> {
  const outcome = await sent
  if (outcome.ok) return replyOf(outcome.answer)
  if (outcome.reason === 'cancelled') return noReply({ why: 'cancelled' })
  const isTold = outcome.reason === 'timeout' && !isQuiet
  if (!isQuiet) hideLoading()
  if (isTold) showToast('请求超时')
  return noReply({ isTold })
}

/** What a refusal means is the page's to decide. */
export const ask: Ask = (name, question, { signal, isQuiet } = {}) => {
  const { path, record } = addressed(name, question)
  const body = formText(record as Form)
  const sent = post(apiAddress(path), { sessionKey: storedSessionKey(), body, timeoutMs: 30_000, signal })
  return told(sent, isQuiet) as ReturnType<typeof ask<typeof name>>
}

/** Sends a zip. */
export const postArchive = <Name extends ArchiveEndpoint>(
  name: Name,
  archive: Blob,
  query: object,
  { signal }: { signal?: AbortSignal } = {},
): Promise<Reply<Answer<Name>>> =>
  told(sendArchive(name, archive, query, { sessionKey: storedSessionKey(), timeoutMs: 90_000, signal }))
