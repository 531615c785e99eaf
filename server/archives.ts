import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { unzipSync } from 'fflate'
import { ApiError } from './endpoint'

/** Cut panoramas have some tens of megabytes; a small archive can declare far more. */
const LARGEST_BYTES = 120e6

const DAMAGED = '压缩包已损坏，请重新上传'

/** Names and declared sizes; nothing is unpacked. */
function contents(archive: Buffer) {
  const entries: { name: string; originalSize: number }[] = []
  try {
    unzipSync(archive, { filter: (entry) => !entries.push(entry) })
  } catch {
    throw new ApiError(0, DAMAGED)
  }
  return entries
}

/**
 * What an uploaded archive holds. `expected` describes every file name that may occur; folders are named by numbers.
 * One foreign name refuses the whole archive.
 */
export async function unpack(archive: Buffer, expected: RegExp) {
  const entries = contents(archive)
  const isFolder = (name: string) => name.endsWith('/')
  if (!entries.every(({ name }) => (isFolder(name) ? /^(\d+\/)+$/ : expected).test(name)))
    throw new ApiError(0, '压缩包内有无法识别的文件')
  if (entries.reduce((sum, { originalSize }) => sum + originalSize, 0) > LARGEST_BYTES)
    throw new ApiError(0, '压缩包过大')
  const folders = entries.map(({ name }) => name).filter(isFolder)
  if (folders.length === entries.length) throw new ApiError(0, '压缩包为空')

  const worker = new Worker(new URL('./unzipWorker.mjs', import.meta.url), { workerData: archive })
  const [files] = (await once(worker, 'message')) as [Record<string, Uint8Array> | null]
  if (!files) throw new ApiError(0, DAMAGED)
  return { files, folders }
}
