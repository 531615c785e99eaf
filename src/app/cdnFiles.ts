import { onScopeDispose } from 'vue'
import { pageOverlays, removeSavedFile } from '@/kit'
import { cdnAddress } from '@/net/address'
import { type CacheType, fetchLocal, showFileError } from '@/app/files'

/**
 * Files that a catalogue needs, by their path on the CDN. What a full tablet can't keep is told, and serves until the
 * catalogue closes.
 */
export function useFiles(type: CacheType) {
  const page = pageOverlays()
  const unsaved = new Map<string, string>()
  let isClosed = false
  onScopeDispose(() => {
    isClosed = true
    for (const file of unsaved.values()) void removeSavedFile(file)
  })

  /** After `signal` was aborted the download goes on, but its failure isn't shown. */
  return async (
    path: string,
    { isQuiet = false, signal }: { isQuiet?: boolean; signal?: AbortSignal } = {},
  ): Promise<string | false> => {
    const known = unsaved.get(path)
    if (known) return known
    const file = await fetchLocal(cdnAddress(path), type, { acceptsUnsaved: true })
    if (file.ok) return file.path
    if (!isQuiet && !signal?.aborted) showFileError(file, page)
    if (!file.unsaved) return false
    if (isClosed) void removeSavedFile(file.unsaved)
    else unsaved.set(path, file.unsaved)
    return file.unsaved
  }
}
