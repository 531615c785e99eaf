import { apiAddress, type Form, formText } from '@/net/address'
import type { Answer } from '@/net/answers'
import type { Ask, SessionEnd } from '@/net/ask'
import { addressed } from '@/net/endpoints'
import { type ArchiveEndpoint, type Outcome, post, postArchive as sendArchive } from '@/net/post'
import { isSignedOut, noReply, type Reply, replyOf } from '@/net/reply'
import { showToast } from './overlays'
import { bridge, storedSessionKey } from './storage'

/** Covers are left to whoever put them up: a late failure would take away one that stands for something newer. */
function told<T>(outcome: Outcome<T>, isQuiet: boolean): Reply<T> {
  if (outcome.ok) return replyOf(outcome.answer)
  if (outcome.reason === 'cancelled') return noReply({ why: 'cancelled' })
  if (outcome.reason === 'signedOut') return noReply({ status: 401, msg: outcome.msg })
  const isTold = outcome.reason === 'timeout' && !isQuiet
  if (isTold) showToast('请求超时')
  return noReply({ isTold })
}

async function send<T>(request: (sessionKey: string) => Promise<Outcome<T>>, isQuiet = false) {
  const sessionKey = storedSessionKey()
  const reply = told(await request(sessionKey), isQuiet)
  const isOver = !reply.ok && !isQuiet && isSignedOut(reply) && sessionKey === storedSessionKey()
  if (!isOver || !bridge) return reply
  // The app says why, and lets staff sign in over this page.
  bridge.postMessage({ sessionKey, msg: reply.msg } satisfies SessionEnd)
  return { ...reply, isTold: true }
}

/** What any other refusal means is the page's to decide. */
export const ask: Ask = (name, question, { signal, isQuiet } = {}) => {
  const { path, record } = addressed(name, question)
  const body = formText(record as Form)
  return send(
    (sessionKey) => post(apiAddress(path), { sessionKey, body, timeoutMs: 30_000, signal }),
    isQuiet,
  ) as ReturnType<typeof ask<typeof name>>
}

/** Sends a zip. */
export const postArchive = <Name extends ArchiveEndpoint>(
  name: Name,
  archive: Blob,
  query: object,
  { signal }: { signal?: AbortSignal } = {},
): Promise<Reply<Answer<Name>>> =>
  send((sessionKey) => sendArchive(name, archive, query, { sessionKey, timeoutMs: 90_000, signal }))
