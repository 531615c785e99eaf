import { randomUUID } from 'node:crypto'
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join, resolve, sep } from 'node:path'
import { ApiError } from './endpoint'

/** Files that the shop was given, by their path under the CDN base. */
export class Files {
  constructor(private readonly folder: string) {}

  /** Names are kept to what the CDN's own layout uses, so no path can lead out of the folder. */
  private place(path: string): string | undefined {
    const names = path.replace(/^\/+/, '').split(/\/+/)
    if (!names.every((name) => /^[\w][\w.\- ]*$/.test(name)) || path.length > 500) return undefined
    const place = resolve(join(this.folder, ...names))
    return place.startsWith(resolve(this.folder) + sep) ? place : undefined
  }

  async read(path: string): Promise<Buffer | undefined> {
    const place = this.place(path)
    return place ? readFile(place).catch(() => undefined) : undefined
  }

  async store(path: string, content: Buffer): Promise<string> {
    const place = this.place(path)
    if (!place) throw new ApiError(0, '文件路径无效')
    await mkdir(dirname(place), { recursive: true })
    const draft = `${place}.${randomUUID()}`
    await writeFile(draft, content)
    await rename(draft, place)
    return path
  }

  /** A file, or a folder with all that is in it. */
  async remove(path: string): Promise<void> {
    const place = this.place(path)
    if (place) await rm(place, { recursive: true, force: true })
  }
}
