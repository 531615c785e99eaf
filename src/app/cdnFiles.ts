import { onScopeDispose } from 'vue'
import { pageOverlays, removeSavedFile } from '@/kit'
import { cdnAddress } from '@/net/address'
import { type CacheType, fetchLocal, tellWhy } from '@/app/files'

/**
 * Files that a catalogue needs, by their path on the CDN. What a full tablet can't keep is told, and serves until the
 * catalogue closes.
 */
export function useFiles(type: CacheType) {
  const page = pageOverlays()
  const unkept = new Map<string, string>()
  let isClosed = false
  onScopeDispose(() => {
    isClosed = true
    for (const file of unkept.values()) void removeSavedFile(file)
  })

  /** After `signal` was aborted the download goes on, but its failure isn't shown. */
  return async (
    path: string,
    { isQuiet = false, signal }: { isQuiet?: boolean; signal?: AbortSignal } = {},
  ): Promise<string | false> => {
    const known = unkept.get(path)
    if (known) return known
    const file = await fetchLocal(cdnAddress(path), type, { takesUnkept: true })
    if (file.ok) return file.path
    if (!isQuiet && !signal?.aborted) tellWhy(file, page)
    if (!file.unkept) return false
    if (isClosed) void removeSavedFile(file.unkept)
    else unkept.set(path, file.unkept)
    return file.unkept
  }
}
