import type { Files } from './files'
import type { Records } from './records'

interface Owned {
  id: number
  /** Whose record it is; sessions name their account as such. */
  user_id?: number
  account?: number
}

/** Stored under a name made from its content, so that several records may show the same picture. */
const PICTURE = /uploads\/images\/(?:upload|snapshot)\/\w+\.\w+/g

/**
 * Whatever a record names `user_id` belongs to that account and goes with it; so do its files, unless a record that
 * stays shows them too.
 */
export async function removeAccount(records: Records, files: Files, id: number) {
  const removed: unknown[] = []
  const kept: unknown[] = []
  for (const name of records.names()) {
    const collection = records.collection<Owned>(name)
    for (const record of collection.all()) {
      const isOwn = name === 'accounts' ? record.id === id : (record.user_id ?? record.account) === id
      ;(isOwn ? removed : kept).push(record)
      if (isOwn) collection.remove(record.id)
    }
  }
  const stillShown = new Set(JSON.stringify(kept).match(PICTURE))
  const own = new Set(JSON.stringify(removed).match(PICTURE))
  for (const path of own) if (!stillShown.has(path)) await files.remove(path)
  for (const kind of ['images', 'zip']) await files.remove(`uploads/${kind}/share/${id}`)
}
