import { constants, privateDecrypt } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'
import { ApiError } from './endpoint'
import type { Keys } from './keys'

const windowS = 300

/** Node refuses PKCS#1 v1.5 for decryption, so the padding is taken off here: 0, 2, filler, 0, message. */
function open(signature: string, keys: Keys): unknown {
  try {
    const block = privateDecrypt(
      { key: keys.request, padding: constants.RSA_NO_PADDING },
      Buffer.from(signature, 'base64'),
    )
    const end = block.indexOf(0, 2)
    if (block[0] !== 0 || block[1] !== 2 || end < 10) return undefined
    return JSON.parse(block.subarray(end + 1).toString())
  } catch {
    return undefined
  }
}

/** Throws unless the headers were signed for this shop, and lately. */
export function checkSignature(
  headers: IncomingHttpHeaders,
  keys: Keys,
  { anyTime = false, nowS = Date.now() / 1000 } = {},
) {
  const payload = open(String(headers.signature ?? ''), keys) as
    { timestamp?: unknown; nonceStr?: unknown; key?: unknown } | undefined | null
  const genuine =
    payload?.key === keys.constant &&
    typeof payload.timestamp === 'number' &&
    String(payload.timestamp) === headers.timestamp &&
    payload.nonceStr === headers.noncestr
  if (!genuine) throw new ApiError(0, '请求签名无效')
  if (!anyTime && !(Math.abs(nowS - Number(payload.timestamp)) < windowS))
    throw new ApiError(0, '请求已过期，请检查设备时间')
}
