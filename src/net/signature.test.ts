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

/** What the server reads: node refuses PKCS#1 v1.5 itself, so the padding is taken off by hand. */
function decrypt(text: string) {
  const cipher = Buffer.from(text, 'base64')
  expect(cipher).toHaveLength(128)
  const block = privateDecrypt({ key: privateKey, padding: constants.RSA_NO_PADDING }, cipher)
  expect([...block.subarray(0, 2)]).toEqual([0, 2])
  return block.subarray(block.indexOf(0, 2) + 1).toString()
}

const bare = publicKey.replace(/-----.*-----/g, '')

test.each(['bare', 'as a file'])(
  'the server reads time, nonce and constant out of the signature; key %s',
  (how) => {
    settings.publicKey = how === 'bare' ? bare : publicKey
    const header = signature('abc', 1_700_000_000)
    expect(header).toMatchObject({ Timestamp: 1_700_000_000, SessionKey: 'abc', Version: '2252' })
    expect(header.NonceStr).toMatch(/^[0-9a-z]{8}$/)
    expect(decrypt(header.Signature)).toBe(
      `{"timestamp":1700000000,"nonceStr":"${header.NonceStr}","key":"257"}`,
    )
  },
)

test('a key that can’t be used leaves the signature empty', () => {
  for (const key of ['', 'AAAA', 'no key', bare.slice(0, 40)]) {
    settings.publicKey = key
    expect(signature('abc').Signature, key).toBe('')
  }
})
