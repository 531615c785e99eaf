import { resourceVersion } from './device'
import { readFile } from './files'
import type { Kit } from './types'
import { failedVersion, markInstalled } from './worker/installed'
import { packageFiles } from './worker/names'
import { workerReady } from './worker/register'

/**
 * An update package is a zip of a build. Its `package.json` names the version and the SHA-256 digest of every
 * file, and `package.sig` signs that list (ECDSA, P-256). `scripts/makePackage.ts` makes one.
 */
export interface PackageList {
  version: string
  files: Record<string, string>
}

let packageKey = ''
export function setPackageKey(key: string): void {
  packageKey = key
}

class InvalidPackageError extends Error {}

/** Largest size of the two files that are unpacked before the signature is checked. A normal list is a hundred times smaller. */
const MAX_UNSIGNED_BYTES = 2e6

export const installPackage: Kit['installPackage'] = async (path) => {
  try {
    const file = await readFile(path)
    if (!file) throw new InvalidPackageError('no such file')
    if (!(await workerReady())) throw new InvalidPackageError('this browser keeps no packages')
    return { ok: true, version: await install(new Uint8Array(await file.arrayBuffer())) }
  } catch (error) {
    const reason = error instanceof InvalidPackageError ? error.message : 'the package could not be read'
    console.warn(`Update package refused: ${reason}`, error instanceof InvalidPackageError ? '' : error)
    return { ok: false, reason }
  }
}

async function install(zip: Uint8Array): Promise<string> {
  const { unzipSync } = await import('fflate')
  const unpack = (fileName: string, maxBytes = Infinity): Uint8Array | undefined =>
    unzipSync(zip, {
      filter({ name, originalSize }) {
        if (name === fileName && originalSize > maxBytes)
          throw new InvalidPackageError(`oversized file ${name}`)
        return name === fileName
      },
    })[fileName]
  // Limit the size of these two, because the signature hasn't been checked yet and a small file could unpack to gigabytes.
  const listText = unpack('package.json', MAX_UNSIGNED_BYTES)
  const signature = unpack('package.sig', MAX_UNSIGNED_BYTES)
  if (!listText || !signature) throw new InvalidPackageError('not an update package')
  if (!(await isSigned(listText, signature))) throw new InvalidPackageError('wrong signature')

  const { version, files } = JSON.parse(new TextDecoder().decode(listText)) as PackageList
  if (compareVersions(version, resourceVersion()) <= 0)
    throw new InvalidPackageError('not newer than the installed version')
  if (version === (await failedVersion()))
    throw new InvalidPackageError('this version did not start on this device')
  if (!files['index.html']) throw new InvalidPackageError('incomplete package')

  const cacheName = packageFiles(version)
  await caches.delete(cacheName)
  try {
    const cache = await caches.open(cacheName)
    // Store the start page last, so that an interrupted installation is never started.
    const { 'index.html': startPage, ...others } = files
    for (const [name, digest] of Object.entries({ ...others, 'index.html': startPage })) {
      const content = unpack(name)
      if (!content || (await sha256(content)) !== digest)
        throw new InvalidPackageError(`damaged file ${name}`)
      const headers = { 'content-type': typeOf(name) }
      await cache.put(`/${name}`, new Response(content as BodyInit, { headers }))
    }
    // Do this last, so that only complete packages are used.
    await markInstalled({ version, tries: 0, proven: false })
  } catch (error) {
    await caches.delete(cacheName)
    throw error
  }
  return version
}

async function isSigned(text: Uint8Array, signature: Uint8Array): Promise<boolean> {
  const algorithm = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' }
  const der = Uint8Array.from(atob(packageKey), (letter) => letter.charCodeAt(0))
  const key = await crypto.subtle.importKey('spki', der, algorithm, false, ['verify'])
  return crypto.subtle.verify(algorithm, key, signature as BufferSource, text as BufferSource)
}

async function sha256(content: Uint8Array): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', content as BufferSource))
  return [...digest].map((byte) => byte.toString(16).padStart(2, '0')).join('')
}

function compareVersions(a: string, b: string): number {
  const [x, y] = [a, b].map((version) => version.split('.').map(Number))
  for (let i = 0; i < Math.max(x!.length, y!.length); i++) {
    const difference = (x![i] ?? 0) - (y![i] ?? 0)
    if (difference) return difference
  }
  return 0
}

const TYPES: Record<string, string> = {
  html: 'text/html; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  css: 'text/css; charset=utf-8',
  json: 'application/json',
  webmanifest: 'application/manifest+json',
  svg: 'image/svg+xml',
  png: 'image/png',
  jpg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
  wasm: 'application/wasm',
}
const typeOf = (name: string) => TYPES[name.split('.').at(-1)!] ?? 'application/octet-stream'

/** Always false, because a browser can't open the system's installer. */
export const hasInstaller = () => false

export async function openInstaller(_tempFilePath: string): Promise<boolean> {
  return false
}
