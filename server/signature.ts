import { constants, privateDecrypt } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'
import { ApiError } from './endpoint'
import type { Keys } from './keys'

const MAX_AGE_S = 300

/**
 * Decrypts a signature and parses its JSON. Returns undefined if it is invalid. Node.js doesn't decrypt with PKCS#1 v1.5
 * padding, so the padding is removed here: 0, 2, filler, 0, message.
 */
function decrypt(signature: string, keys: Keys): unknown {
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

/** Throws unless the headers were signed for this shop within the last minutes. `anyTime` accepts old signatures too. */
export function checkSignature(
  headers: IncomingHttpHeaders,
  keys: Keys,
  { anyTime = false, nowS = Date.now() / 1000 } = {},
) {
  const payload = decrypt(String(headers.signature ?? ''), keys) as
    { timestamp?: unknown; nonceStr?: unknown; key?: unknown } | undefined | null
  const isGenuine =
    payload?.key === keys.constant &&
    typeof payload.timestamp === 'number' &&
    String(payload.timestamp) === headers.timestamp &&
    payload.nonceStr === headers.noncestr
  if (!isGenuine) throw new ApiError(0, '请求签名无效')
  if (!anyTime && !(Math.abs(nowS - Number(payload.timestamp)) < MAX_AGE_S))
    throw new ApiError(0, '请求已过期，请检查设备时间')
}
