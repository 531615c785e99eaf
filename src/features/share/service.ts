import { cdnAddress, type Form } from '@/net/address'
import type { Ask } from '@/net/ask'
import { type Failed, refusal, type Reply } from '@/net/reply'
import type { ShareContent } from './content'

export type Result<T> = { ok: true; value: T } | Failed

/** Ends a chain of steps; its message is the server's word, or empty. */
export class Refused extends Error {
  constructor(
    message = '',
    /** Staff have already been told, for example by the client. */
    readonly isTold = false,
  ) {
    super(message)
  }
}

export function take<T>(result: Result<T>): T {
  if (!result.ok) throw new Refused(result.msg, result.isTold)
  return result.value
}

/** Takes a value out of an answer; one that lacks it is a refusal, whatever its code. */
export function resultOf<A, T>(answer: Reply<A>, read: (data: A) => T | undefined): Result<T> {
  if (!answer.ok) return answer
  const value = answer.data == null ? undefined : read(answer.data)
  return value ? { ok: true, value } : refusal('')
}

export const shareService = (ask: Ask<'createShare' | 'editShare' | 'shareQrcode' | 'base64ToImage'>) => ({
  /** Stores a look; the new share's id is the handle for everything that follows. */
  async create(share: {
    product_id: Form[string]
    plan_id: Form[string]
    content: ShareContent
    is_diy?: 0 | 1
  }) {
    const body = { ...share, content: JSON.stringify(share.content) }
    return resultOf(await ask('createShare', body), ({ id }) => id)
  },

  /** Replaces the stored look whole; id and scan code stay. */
  async replace(
    id: number | string,
    content: ShareContent,
    more: { is_save?: 0 } = {},
  ): Promise<Result<true>> {
    const answer = await ask('editShare', { id, content: JSON.stringify(content), ...more })
    return answer.ok ? { ok: true, value: true } : answer
  },

  /** The code that opens the share on a customer's phone, as an image data URL. */
  async scanCode(id: number | string) {
    return resultOf(await ask('shareQrcode', { id, env: 'release' }), ({ qrcode }) => qrcode)
  },

  /** Uploads an image data URL and gives the picture's full address. */
  async storePicture(image: string) {
    return resultOf(await ask('base64ToImage', { image }), (path) =>
      typeof path === 'string' && path ? cdnAddress(path) : undefined,
    )
  },
})
