import {
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  type KeyObject,
  randomInt,
} from 'node:crypto'
import { linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Keys of the sample shop, generated at the first start. The app's settings contain the public keys and the constant. */
export interface Keys {
  /** Three digits that every request signature contains. */
  constant: string
  /** Private key that decrypts request signatures. */
  request: KeyObject
  /** Private key that signs update packages. */
  package: KeyObject
}

function generateKeys(): string {
  const pem = { type: 'pkcs8', format: 'pem' } as const
  return JSON.stringify({
    constant: String(randomInt(100, 1000)),
    request: generateKeyPairSync('rsa', { modulusLength: 1024 }).privateKey.export(pem),
    package: generateKeyPairSync('ec', { namedCurve: 'P-256' }).privateKey.export(pem),
  })
}

export function loadKeys(folder: string): Keys {
  const file = join(folder, 'keys.json')
  let text: string
  try {
    text = readFileSync(file, 'utf8')
  } catch {
    mkdirSync(folder, { recursive: true })
    const tempFile = `${file}.${process.pid}`
    writeFileSync(tempFile, generateKeys(), { mode: 0o600 })
    try {
      linkSync(tempFile, file) // Fails if another process has created the file meanwhile.
    } catch {
      // The keys of the other process are read below.
    }
    rmSync(tempFile)
    text = readFileSync(file, 'utf8')
  }
  const { constant, request, package: packages } = JSON.parse(text)
  return { constant, request: createPrivateKey(request), package: createPrivateKey(packages) }
}

/** The public key in DER encoding, as base64. */
export const publicKeyText = (key: KeyObject) =>
  createPublicKey(key).export({ type: 'spki', format: 'der' }).toString('base64')
