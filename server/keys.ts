import {
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  type KeyObject,
  randomInt,
} from 'node:crypto'
import { linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Made at the first start. The app gets the public halves and the constant through its settings. */
export interface Keys {
  /** The three digits that every signature encloses. */
  constant: string
  /** Opens request signatures. */
  request: KeyObject
  /** Signs update packages. */
  package: KeyObject
}

function makeKeys(): string {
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
    const draft = `${file}.${process.pid}`
    writeFileSync(draft, makeKeys(), { mode: 0o600 })
    try {
      linkSync(draft, file) // Fails when another process was first: its keys count.
    } catch {
      /* read below */
    }
    rmSync(draft)
    text = readFileSync(file, 'utf8')
  }
  const { constant, request, package: packages } = JSON.parse(text)
  return { constant, request: createPrivateKey(request), package: createPrivateKey(packages) }
}

/** The public half as the base64 text of its DER encoding. */
export const publicText = (key: KeyObject) =>
  createPublicKey(key).export({ type: 'spki', format: 'der' }).toString('base64')
