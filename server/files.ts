import { randomUUID } from 'node:crypto'
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join, resolve, sep } from 'node:path'
import { ApiError } from './endpoint'

/** Files that were uploaded to the shop, by their path below the CDN base. */
export class Files {
  constructor(private readonly folder: string) {}

  /** Returns the file's path on disk, or undefined if a name has characters that the CDN doesn't use: ".." would leave the folder. */
  private diskPath(path: string): string | undefined {
    const names = path.replace(/^\/+/, '').split(/\/+/)
    if (!names.every((name) => /^[\w][\w.\- ]*$/.test(name)) || path.length > 500) return undefined
    const diskPath = resolve(join(this.folder, ...names))
    return diskPath.startsWith(resolve(this.folder) + sep) ? diskPath : undefined
  }

  async read(path: string): Promise<Buffer | undefined> {
    const diskPath = this.diskPath(path)
    return diskPath ? readFile(diskPath).catch(() => undefined) : undefined
  }

  async store(path: string, content: Buffer): Promise<string> {
    const diskPath = this.diskPath(path)
    if (!diskPath) throw new ApiError(0, '文件路径无效')
    await mkdir(dirname(diskPath), { recursive: true })
    const tempPath = `${diskPath}.${randomUUID()}`
    await writeFile(tempPath, content)
    await rename(tempPath, diskPath)
    return path
  }

  /** Removes a file, or a folder with its content. */
  async remove(path: string): Promise<void> {
    const diskPath = this.diskPath(path)
    if (diskPath) await rm(diskPath, { recursive: true, force: true })
  }
}
