/*
 * Checks signatures from the receiving side: a throwaway key pair stands in for the server's, and
 * decrypting with its private half shows what was signed. The tests share the settings object and
 * replace its public key before signing, which works because the key is read anew for each
 * signature.
 */
import { constants, generateKeyPairSync, privateDecrypt } from 'node:crypto'
import { expect, test } from 'vitest'
import { settings } from '@/settings'
import { signature } from './signature'

const { publicKey, privateKey } = generateKeyPairSync('rsa', {
  modulusLength: 1024,
  publicKeyEncoding: { type: 'spki', format: 'pem' },
  privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
})
settings.key = '257'

/**
 * Decrypts a signature like the server. Node.js no longer supports PKCS#1 v1.5 padding here, so the test removes it.
 */
function decrypt(text: string) {
  const cipher = Buffer.from(text, 'base64')
  // A 1024-bit modulus gives a cipher of 128 bytes.
  expect(cipher).toHaveLength(128)
  const block = privateDecrypt({ key: privateKey, padding: constants.RSA_NO_PADDING }, cipher)
  expect([...block.subarray(0, 2)]).toEqual([0, 2])
  // The padding has no zero byte, so the first zero from index 2 on ends it; searching from 0
  // would find the block's leading zero.
  return block.subarray(block.indexOf(0, 2) + 1).toString()
}

const base64Key = publicKey.replace(/-----.*-----/g, '')

test.each(['plain base64', 'PEM file'])(
  'the signature contains time, nonce and constant, with a public key as %s',
  (format) => {
    settings.publicKey = format === 'PEM file' ? publicKey : base64Key
    const header = signature('abc', 1_700_000_000)
    expect(header).toMatchObject({ Timestamp: 1_700_000_000, SessionKey: 'abc', Version: '2252' })
    expect(header.NonceStr).toMatch(/^[0-9a-z]{8}$/)
    expect(decrypt(header.Signature)).toBe(
      `{"timestamp":1700000000,"nonceStr":"${header.NonceStr}","key":"257"}`,
    )
  },
)

test('an invalid public key gives an empty signature', () => {
  for (const key of ['', 'AAAA', 'no key', base64Key.slice(0, 40)]) {
    settings.publicKey = key
    expect(signature('abc').Signature, key).toBe('')
  }
})
