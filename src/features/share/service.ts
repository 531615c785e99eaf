import { cdnAddress, type FormValues } from '@/net/address'
import type { Ask } from '@/net/ask'
import { refusedResult, type ApiResult } from '@/net/apiResult'
import type { ShareContent } from './content'

/** Thrown if a request fails. `message` is the server's error message, or empty. */
export class RequestFailed extends Error {
  constructor(
    message = '',
    /** The error message has already been shown, for example by the API client. */
    readonly isReported = false,
  ) {
    super(message)
  }
}

export function unwrap<T>(result: ApiResult<T>): T {
  if (!result.ok) throw new RequestFailed(result.msg, result.isReported)
  return result.data
}

/** Reads one value from the data of a result. If it is missing, the request counts as refused. */
export function pickData<Data, T>(
  result: ApiResult<Data>,
  read: (data: Data) => T | undefined,
): ApiResult<T> {
  if (!result.ok) return result
  const data = result.data == null ? undefined : read(result.data)
  return data ? { ...result, data } : refusedResult()
}

export const shareService = (ask: Ask<'createShare' | 'editShare' | 'shareQrcode' | 'base64ToImage'>) => ({
  /** Stores a look. Returns the id of the new share. */
  async create(share: {
    product_id: FormValues[string]
    plan_id: FormValues[string]
    content: ShareContent
    is_diy?: 0 | 1
  }) {
    const body = { ...share, content: JSON.stringify(share.content) }
    return pickData(await ask('createShare', body), ({ id }) => id)
  },

  /** Replaces the whole stored look. The id and the scan code stay the same. */
  replace(id: number | string, content: ShareContent, more: { is_save?: 0 } = {}) {
    return ask('editShare', { id, content: JSON.stringify(content), ...more })
  },

  /** Loads the code that opens the share on a customer's phone, as an image data URL. */
  async scanCode(id: number | string) {
    return pickData(await ask('shareQrcode', { id, env: 'release' }), ({ qrcode }) => qrcode)
  },

  /** Uploads an image data URL. Returns the picture's full address. */
  async storePicture(image: string) {
    return pickData(await ask('base64ToImage', { image }), (path) =>
      typeof path === 'string' && path ? cdnAddress(path) : undefined,
    )
  },
})
