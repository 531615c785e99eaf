import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Collection } from './endpoint'

type Identified = { id: number }

/**
 * Stores records on disk, one JSON file each. Files are replaced as a whole, so that a crash leaves either the old or the
 * new record. The file of a removed record stays and contains null, so that its id isn't used again.
 */
export class Records {
  private loaded = new Map<string, Map<number, Identified | null>>()

  /** `samples` are records that exist from the start. Only their changes are stored on disk. */
  constructor(
    private readonly folder: string,
    private readonly samples: Record<string, Identified[]> = {},
  ) {}

  collection<T extends Identified>(name: string): Collection<T> {
    if (!/^\w+$/.test(name)) throw new Error(`Invalid collection name: ${name}`)
    const records = () => (this.loaded.get(name) ?? this.read(name)) as Map<number, T | null>
    const save = (id: number, record: T | null) => {
      this.write(name, id, record)
      records().set(id, record)
    }
    const get = (id: number | string) => records().get(Number(id)) ?? undefined
    return {
      all: () => [...records().values()].filter((record) => record !== null),
      get,
      insert(values) {
        const id = Math.max(0, ...records().keys()) + 1
        const record = { ...values, id } as T
        save(id, record)
        return record
      },
      update(id, change) {
        const old = get(id)
        if (!old) return undefined
        const record = { ...old, ...change, id: old.id }
        save(old.id, record)
        return record
      },
      remove(id) {
        const old = get(id)
        if (old) save(old.id, null)
        return !!old
      },
    }
  }

  /** Names of all collections that have records. */
  names(): string[] {
    const stored = existsSync(this.folder) ? readdirSync(this.folder) : []
    return [...new Set([...Object.keys(this.samples), ...stored])]
  }

  /** Clears the cache, so that records are read from disk again. */
  clearCache() {
    this.loaded.clear()
  }

  private read(name: string) {
    const records = new Map<number, Identified | null>()
    for (const sample of this.samples[name] ?? []) records.set(sample.id, sample)
    const folder = join(this.folder, name)
    mkdirSync(folder, { recursive: true })
    const ids = readdirSync(folder).flatMap((file) => /^(\d+)\.json$/.exec(file)?.[1] ?? [])
    for (const id of ids.map(Number).sort((a, b) => a - b))
      records.set(id, JSON.parse(readFileSync(join(folder, `${id}.json`), 'utf8')))
    this.loaded.set(name, records)
    return records
  }

  private write(name: string, id: number, record: Identified | null) {
    const file = join(this.folder, name, `${id}.json`)
    writeFileSync(`${file}.new`, JSON.stringify(record), { mode: 0o600 })
    renameSync(`${file}.new`, file)
  }
}
