import { unzipSync } from 'fflate'
import { Refusal } from './endpoint'

const largestBytes = 400e6

/**
 * What an uploaded archive holds. `expected` describes every file name that may occur; folders are named by numbers.
 * One foreign name refuses the whole archive.
 */
export function unpack(archive: Buffer, expected: RegExp) {
  const folders: string[] = []
  let bytes = 0
  let files: Record<string, Uint8Array>
  try {
    files = unzipSync(archive, {
      filter({ name, originalSize }) {
        const isFolder = name.endsWith('/')
        if (!(isFolder ? /^(\d+\/)+$/ : expected).test(name)) throw new Refusal(0, '压缩包内有无法识别的文件')
        if ((bytes += originalSize) > largestBytes) throw new Refusal(0, '压缩包过大')
        if (isFolder) folders.push(name)
        return !isFolder
      },
    })
  } catch (error) {
    throw error instanceof Refusal ? error : new Refusal(0, '压缩包已损坏，请重新上传')
  }
  if (!Object.keys(files).length) throw new Refusal(0, '压缩包为空')
  return { files, folders }
}
