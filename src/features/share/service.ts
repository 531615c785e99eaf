import { cdnAddress, type Form } from '@/net/address'
import type { Ask } from '@/net/ask'
import { refusedResult, type ApiResult } from '@/net/apiResult'
import type { ShareContent } from './content'

/** Ends a chain of steps; its message is the server's word, or empty. */
export class RequestFailed extends Error {
  constructor(
    message = '',
    /** Staff have already been told, for example by the client. */
    readonly isReported = false,
  ) {
    super(message)
  }
}

export function unwrap<T>(reply: ApiResult<T>): T {
  if (!reply.ok) throw new RequestFailed(reply.msg, reply.isReported)
  return reply.data
}

/** Reads one value from the data of a reply. If it is missing, the request counts as refused. */
export function pickData<Data, T>(reply: ApiResult<Data>, read: (data: Data) => T | undefined): ApiResult<T> {
  if (!reply.ok) return reply
  const data = reply.data == null ? undefined : read(reply.data)
  return data ? { ...reply, data } : refusedResult()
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
    return pickData(await ask('createShare', body), ({ id }) => id)
  },

  /** Replaces the stored look whole; id and scan code stay. */
  replace(id: number | string, content: ShareContent, more: { is_save?: 0 } = {}) {
    return ask('editShare', { id, content: JSON.stringify(content), ...more })
  },

  /** The code that opens the share on a customer's phone, as an image data URL. */
  async scanCode(id: number | string) {
    return pickData(await ask('shareQrcode', { id, env: 'release' }), ({ qrcode }) => qrcode)
  },

  /** Uploads an image data URL and gives the picture's full address. */
  async storePicture(image: string) {
    return pickData(await ask('base64ToImage', { image }), (path) =>
      typeof path === 'string' && path ? cdnAddress(path) : undefined,
    )
  },
})
