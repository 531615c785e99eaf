import { JSEncrypt } from 'jsencrypt'
import { settings } from '@/settings'
import type { SignatureParam } from './types'

const nonceAlphabet = '0123456789abcdefghijklmnopqrstuvwxyz'

const drawNonce = () =>
  Array.from(crypto.getRandomValues(new Uint32Array(8)), (n) => nonceAlphabet[n % 36]).join('')

const unixSeconds = () => Math.floor(Date.now() / 1000)

/** Signs one request. An unusable key gives an empty signature, which the server refuses with its own words. */
export function signature(sessionKey: string, timestamp = unixSeconds()): SignatureParam {
  const nonceStr = drawNonce()
  const rsa = new JSEncrypt()
  rsa.setPublicKey(settings.publicKey)
  return {
    Signature: rsa.encrypt(JSON.stringify({ timestamp, nonceStr, key: settings.key })) || '',
    Timestamp: timestamp,
    NonceStr: nonceStr,
    SessionKey: sessionKey,
    Version: '2252',
  }
}

/** The headers that every request to the API server carries. */
export function signedHeader(sessionKey: string): Record<string, string> {
  const { Timestamp, ...signed } = signature(sessionKey)
  return { 'X-Requested-With': 'XMLHttpRequest', ...signed, Timestamp: String(Timestamp) }
}
