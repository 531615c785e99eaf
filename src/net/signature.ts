import { PKCS1_KEM } from 'micro-rsa-dsa-dh/rsa.js'
import { bytesToNumber } from 'micro-rsa-dsa-dh/utils.js'
import { settings } from '@/settings'
import type { SignatureParam } from './types'

const nonceAlphabet = '0123456789abcdefghijklmnopqrstuvwxyz'

const createNonce = () =>
  Array.from(crypto.getRandomValues(new Uint32Array(8)), (n) => nonceAlphabet[n % 36]).join('')

const unixSeconds = () => Math.floor(Date.now() / 1000)

/** Type bytes of the DER format. */
const INTEGER = 2
const BIT_STRING = 3
const SEQUENCE = 48

/** Reads an RSA key in DER format. Its only two integers are the modulus and the exponent, in this order. */
function readKey(base64: string) {
  // Removes the header and footer lines of a PEM file.
  const der = Uint8Array.from(atob(base64.replace(/-----[^-]+-----/g, '')), (character) =>
    character.charCodeAt(0),
  )
  const numbers: bigint[] = []
  for (let offset = 0; offset < der.length;) {
    const [type, length] = der.subarray(offset, offset + 2) as unknown as [number, number]
    // From 128 on, this byte minus 128 is the number of bytes that contain the length.
    const start = offset + 2 + Math.max(0, length - 128)
    const end = start + (length < 128 ? length : Number(bytesToNumber(der.subarray(offset + 2, start))))
    if (type === INTEGER) numbers.push(bytesToNumber(der.subarray(start, end)))
    // Continues inside a sequence or a bit string. The first byte of a bit string is the number of unused bits.
    offset = type === SEQUENCE ? start : type === BIT_STRING ? start + 1 : end
  }
  const [n, e] = numbers as [bigint, bigint]
  return { n, e }
}

/** Signs a request. With an invalid key the signature is empty, and the server refuses the request. */
export function signature(sessionKey: string, timestamp = unixSeconds()): SignatureParam {
  const nonceStr = createNonce()
  const text = JSON.stringify({ timestamp, nonceStr, key: settings.key })
  return {
    Signature: encrypt(new TextEncoder().encode(text)),
    Timestamp: timestamp,
    NonceStr: nonceStr,
    SessionKey: sessionKey,
    Version: '2252',
  }
}

function encrypt(text: Uint8Array): string {
  try {
    return btoa(String.fromCharCode(...PKCS1_KEM.encrypt(readKey(settings.publicKey), text)))
  } catch {
    return ''
  }
}

/** Headers of every request to the API server. */
export function signedHeader(sessionKey: string): Record<string, string> {
  const { Timestamp, ...signed } = signature(sessionKey)
  return { 'X-Requested-With': 'XMLHttpRequest', ...signed, Timestamp: String(Timestamp) }
}
