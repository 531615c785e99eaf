import { onScopeDispose } from 'vue'
import { pageOverlays, removeSavedFile } from '@/kit'
import { cdnAddress } from '@/net/address'
import { type CacheType, fetchLocal, showFileError } from '@/app/files'

/**
 * Downloads files from the CDN for the current page, and returns their local paths. If the device has no room for a
 * file, an error message is shown, and the file can be used until the page closes.
 */
export function useCdnFiles(type: CacheType) {
  const page = pageOverlays()
  const unsaved = new Map<string, string>()
  let isClosed = false
  onScopeDispose(() => {
    isClosed = true
    for (const file of unsaved.values()) void removeSavedFile(file)
  })

  /**
   * Returns false if the file can't be loaded. After `signal` was aborted, the download continues, but an error isn't
   * shown. `acceptsMissing`: nor if the CDN doesn't have the file.
   */
  return async (
    path: string,
    {
      isQuiet = false,
      acceptsMissing = false,
      signal,
    }: { isQuiet?: boolean; acceptsMissing?: boolean; signal?: AbortSignal } = {},
  ): Promise<string | false> => {
    const unsavedFile = unsaved.get(path)
    if (unsavedFile) return unsavedFile
    const file = await fetchLocal(cdnAddress(path), type, { acceptsUnsaved: true })
    if (file.ok) return file.path
    const isAccepted = acceptsMissing && file.reason === 'missing'
    if (!isQuiet && !isAccepted && !signal?.aborted) showFileError(file, page)
    if (!file.unsaved) return false
    if (isClosed) void removeSavedFile(file.unsaved)
    else unsaved.set(path, file.unsaved)
    return file.unsaved
  }
}
