import { PKCS1_KEM } from 'micro-rsa-dsa-dh/rsa.js'
import { bytesToNumber } from 'micro-rsa-dsa-dh/utils.js'
import { settings } from '@/settings'
import type { SignatureParam } from './types'

const nonceAlphabet = '0123456789abcdefghijklmnopqrstuvwxyz'

const drawNonce = () =>
  Array.from(crypto.getRandomValues(new Uint32Array(8)), (n) => nonceAlphabet[n % 36]).join('')

const unixSeconds = () => Math.floor(Date.now() / 1000)

const NUMBER = 2
const BITS = 3
const LIST = 48

/** Modulus and exponent are the only two numbers in an RSA key's DER encoding, in this order. */
function readKey(base64: string) {
  // Key files have a line of dashes above and below.
  const der = Uint8Array.from(atob(base64.replace(/-----[^-]+-----/g, '')), (letter) => letter.charCodeAt(0))
  const numbers: bigint[] = []
  for (let at = 0; at < der.length;) {
    const [kind, short] = der.subarray(at, at + 2) as unknown as [number, number]
    // From 128 on it tells how many bytes the length takes.
    const start = at + 2 + Math.max(0, short - 128)
    const end = start + (short < 128 ? short : Number(bytesToNumber(der.subarray(at + 2, start))))
    if (kind === NUMBER) numbers.push(bytesToNumber(der.subarray(start, end)))
    // What these two hold is read next; the bits begin with a count.
    at = kind === LIST ? start : kind === BITS ? start + 1 : end
  }
  const [n, e] = numbers as [bigint, bigint]
  return { n, e }
}

/** Signs one request. An unusable key gives an empty signature, which the server refuses with its own words. */
export function signature(sessionKey: string, timestamp = unixSeconds()): SignatureParam {
  const nonceStr = drawNonce()
  const text = JSON.stringify({ timestamp, nonceStr, key: settings.key })
  return {
    Signature: encrypted(new TextEncoder().encode(text)),
    Timestamp: timestamp,
    NonceStr: nonceStr,
    SessionKey: sessionKey,
    Version: '2252',
  }
}

function encrypted(text: Uint8Array): string {
  try {
    return btoa(String.fromCharCode(...PKCS1_KEM.encrypt(readKey(settings.publicKey), text)))
  } catch {
    return ''
  }
}

/** The headers that every request to the API server carries. */
export function signedHeader(sessionKey: string): Record<string, string> {
  const { Timestamp, ...signed } = signature(sessionKey)
  return { 'X-Requested-With': 'XMLHttpRequest', ...signed, Timestamp: String(Timestamp) }
}
