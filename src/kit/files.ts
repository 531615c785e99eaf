import { workerReady } from './worker/register'
import { SAVED_FILES, SAVED_PATH } from './worker/names'

/** Files that were downloaded and not saved yet. They are lost on a reload. */
const temporary = new Map<string, File>()

export function keepTemporary(file: File): string {
  const path = URL.createObjectURL(file)
  temporary.set(path, file)
  return path
}

const EXTENSIONS: Record<string, string> = {
  'image/jpeg': '.jpg',
  'image/png': '.png',
  'image/webp': '.webp',
  'application/json': '.json',
  'application/zip': '.zip',
}

/** Returns a file name with an extension, because servers and loaders derive the type from it. */
export function fileName(source: string | Blob, type: string): string {
  if (source instanceof File && source.name) return source.name
  const last = typeof source === 'string' && !/^(blob|data):/.test(source) ? source : ''
  const name = /([^/]*)$/.exec(last.split(/[?#]/)[0]!)?.[1]
  if (name?.includes('.')) return name
  return (name || 'file') + (EXTENSIONS[type.split(';')[0]!] ?? '')
}

/**
 * Saves a temporary file and returns its path, which works as an address in every page. Browsers allow saved files only on
 * https and localhost. Elsewhere this returns the temporary path, which is valid until the next reload.
 */
export async function saveFile(tempFilePath: string): Promise<string> {
  const file = temporary.get(tempFilePath)
  if (!file) throw new Error('no such temporary file')
  if (!(await workerReady())) return tempFilePath
  const extension = /\.[a-z\d]{1,8}$/i.exec(file.name)?.[0].toLowerCase() ?? ''
  const path = `${SAVED_PATH}${Date.now().toString(36)}${Math.random().toString(36).slice(2, 8)}${extension}`
  const cache = await caches.open(SAVED_FILES)
  await cache.put(
    path,
    new Response(file, {
      headers: {
        'content-type': file.type || 'application/octet-stream',
        'content-length': String(file.size),
        'x-saved-at': String(Date.now()),
        // Downloaded files are pictures and models. If one contained a page, it must not run with the app's rights.
        'content-security-policy': 'sandbox',
        'x-content-type-options': 'nosniff',
      },
    }),
  )
  temporary.delete(tempFilePath)
  URL.revokeObjectURL(tempFilePath)
  return path
}

async function findSaved(path: string): Promise<Response | undefined> {
  if (!path?.startsWith?.(SAVED_PATH) || !('caches' in globalThis)) return undefined
  return (await caches.open(SAVED_FILES)).match(path)
}

export async function getSavedFileInfo(path: string) {
  const kept = temporary.get(path)
  if (kept) return { size: kept.size, createTime: kept.lastModified }
  const saved = await findSaved(path)
  if (!saved) return false
  return {
    size: Number(saved.headers.get('content-length')),
    createTime: Number(saved.headers.get('x-saved-at')),
  }
}

export async function removeSavedFile(path: string): Promise<boolean> {
  if (temporary.delete(path)) {
    URL.revokeObjectURL(path)
    return true
  }
  if (!(await findSaved(path))) return false
  return (await caches.open(SAVED_FILES)).delete(path)
}

export async function readFile(path: string): Promise<Blob | false> {
  return temporary.get(path) ?? (await (await findSaved(path))?.blob()) ?? false
}
