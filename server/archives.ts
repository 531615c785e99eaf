import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { unzipSync } from 'fflate'
import { ApiError } from './endpoint'

/** Limit for the unpacked size. Panorama tiles take some tens of megabytes, but a small archive can unpack to far more. */
const MAX_BYTES = 120e6

const DAMAGED = '压缩包已损坏，请重新上传'

/** Reads the names and declared sizes of the files, without unpacking them. */
function listEntries(archive: Buffer) {
  const entries: { name: string; originalSize: number }[] = []
  try {
    unzipSync(archive, { filter: (entry) => !entries.push(entry) })
  } catch {
    throw new ApiError(0, DAMAGED)
  }
  return entries
}

/**
 * Unpacks an uploaded archive. Throws if a file name doesn't match `expected` or a folder name isn't a number, so that
 * nothing of such an archive is stored.
 */
export async function unpack(archive: Buffer, expected: RegExp) {
  const entries = listEntries(archive)
  const isFolder = (name: string) => name.endsWith('/')
  if (!entries.every(({ name }) => (isFolder(name) ? /^(\d+\/)+$/ : expected).test(name)))
    throw new ApiError(0, '压缩包内有无法识别的文件')
  if (entries.reduce((sum, { originalSize }) => sum + originalSize, 0) > MAX_BYTES)
    throw new ApiError(0, '压缩包过大')
  const folders = entries.map(({ name }) => name).filter(isFolder)
  if (folders.length === entries.length) throw new ApiError(0, '压缩包为空')

  const worker = new Worker(new URL('./unzipWorker.mjs', import.meta.url), { workerData: archive })
  const [files] = (await once(worker, 'message')) as [Record<string, Uint8Array> | null]
  if (!files) throw new ApiError(0, DAMAGED)
  return { files, folders }
}
