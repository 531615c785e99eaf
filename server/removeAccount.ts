import type { Files } from './files'
import type { Records } from './records'

interface Owned {
  id: number
  /** Id of the account that the record belongs to. Sessions have it in `account`. */
  user_id?: number
  account?: number
}

/** Paths of uploaded pictures. Their names are made from their content, so several records may use the same file. */
const PICTURE_PATHS = /uploads\/images\/(?:upload|snapshot)\/\w+\.\w+/g

/** Removes an account with its records, and with the files that no remaining record uses. */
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
  const usedElsewhere = new Set(JSON.stringify(kept).match(PICTURE_PATHS))
  const ofAccount = new Set(JSON.stringify(removed).match(PICTURE_PATHS))
  for (const path of ofAccount) if (!usedElsewhere.has(path)) await files.remove(path)
  for (const kind of ['images', 'zip']) await files.remove(`uploads/${kind}/share/${id}`)
}
