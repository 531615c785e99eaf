import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Collection } from './endpoint'

type Named = { id: number }

/**
 * Records on disk, one small file each, replaced as a whole: a crash leaves the old record or the new one. A removed
 * record leaves an empty file behind, so that its id is never given again.
 */
export class Records {
  private open = new Map<string, Map<number, Named | null>>()

  /** `samples` are records that exist from the start; only their changes are stored. */
  constructor(
    private readonly folder: string,
    private readonly samples: Record<string, Named[]> = {},
  ) {}

  collection<T extends Named>(name: string): Collection<T> {
    if (!/^\w+$/.test(name)) throw new Error(`Not a name for a collection: ${name}`)
    const records = () => (this.open.get(name) ?? this.read(name)) as Map<number, T | null>
    const put = (id: number, record: T | null) => {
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
        put(id, record)
        return record
      },
      update(id, change) {
        const old = get(id)
        if (!old) return undefined
        const record = { ...old, ...change, id: old.id }
        put(old.id, record)
        return record
      },
      remove(id) {
        const old = get(id)
        if (old) put(old.id, null)
        return !!old
      },
    }
  }

  /** Every collection that has records. */
  names(): string[] {
    const stored = existsSync(this.folder) ? readdirSync(this.folder) : []
    return [...new Set([...Object.keys(this.samples), ...stored])]
  }

  /** Forgets what was read; the next look reads the disk again. */
  forget() {
    this.open.clear()
  }

  private read(name: string) {
    const records = new Map<number, Named | null>()
    for (const sample of this.samples[name] ?? []) records.set(sample.id, sample)
    const folder = join(this.folder, name)
    mkdirSync(folder, { recursive: true })
    const ids = readdirSync(folder).flatMap((file) => /^(\d+)\.json$/.exec(file)?.[1] ?? [])
    for (const id of ids.map(Number).sort((a, b) => a - b))
      records.set(id, JSON.parse(readFileSync(join(folder, `${id}.json`), 'utf8')))
    this.open.set(name, records)
    return records
  }

  private write(name: string, id: number, record: Named | null) {
    const file = join(this.folder, name, `${id}.json`)
    writeFileSync(`${file}.new`, JSON.stringify(record), { mode: 0o600 })
    renameSync(`${file}.new`, file)
  }
}
