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

/** In bytes. The list of a build takes a hundredth of it. */
const LARGEST_HEAD = 2e6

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
  const unpack = (wanted: string, largest = Infinity): Uint8Array | undefined =>
    unzipSync(zip, {
      filter({ name, originalSize }) {
        if (name === wanted && originalSize > largest) throw new InvalidPackageError(`oversized file ${name}`)
        return name === wanted
      },
    })[wanted]
  // Nobody has signed for these yet: a few bytes could unpack to more than the tablet has.
  const listText = unpack('package.json', LARGEST_HEAD)
  const signature = unpack('package.sig', LARGEST_HEAD)
  if (!listText || !signature) throw new InvalidPackageError('not an update package')
  if (!(await isSigned(listText, signature))) throw new InvalidPackageError('wrong signature')

  const { version, files } = JSON.parse(new TextDecoder().decode(listText)) as PackageList
  if (compareVersions(version, resourceVersion()) <= 0)
    throw new InvalidPackageError('not newer than the installed version')
  if (version === (await failedVersion()))
    throw new InvalidPackageError('this version did not start on this device')
  if (!files['index.html']) throw new InvalidPackageError('incomplete package')

  const place = packageFiles(version)
  await caches.delete(place)
  try {
    const cache = await caches.open(place)
    // The start page comes last: without it nothing is started, whatever ends this.
    const { 'index.html': startPage, ...others } = files
    for (const [name, digest] of Object.entries({ ...others, 'index.html': startPage })) {
      const content = unpack(name)
      if (!content || (await sha256(content)) !== digest)
        throw new InvalidPackageError(`damaged file ${name}`)
      const headers = { 'content-type': typeOf(name) }
      await cache.put(`/${name}`, new Response(content as BodyInit, { headers }))
    }
    // Last, so that a package counts only when it is complete.
    await markInstalled({ version, tries: 0, proven: false })
  } catch (error) {
    await caches.delete(place)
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

/** A browser hands no file to the system's installer. */
export const hasInstaller = () => false

export async function openInstaller(_tempFilePath: string): Promise<boolean> {
  return false
}
