import { noResponse, type ApiResult } from '@/net/apiResult'

/**
 * A fake CDN that replaces the picture functions of the 2D editors:
 *
 *     vi.mock('@/features/editor2d/pictures', () => import('../../../tests/fakeImages'))
 */
export const cdn = {
  /** Missing files. An entry matches all addresses that contain it. */
  missing: new Set<string>(),
  /** Files whose requests get no response. */
  lost: new Set<string>(),
  /** Files that exist, but aren't pictures. */
  damaged: new Set<string>(),
  /** Pictures whose address contains `of` load only after `until`. */
  late: undefined as { of: string; until: Promise<void> } | undefined,
  /** Names of the files that `fileExists` was called with. */
  checked: [] as string[],
}
/** Decides when a request is answered, and whether it fails. */
let respond = (exists: () => boolean): Promise<boolean> => Promise.resolve(exists())
export function resetCdn(newRespond: typeof respond) {
  respond = newRespond
  cdn.late = undefined
  cdn.missing.clear()
  cdn.lost.clear()
  cdn.damaged.clear()
  cdn.checked.length = 0
  failures = 0
}

/** Number of random failures. */
let failures = 0

const isIn = (parts: Set<string>, address: string) =>
  [...parts].some((part) => decodeURIComponent(address).includes(part))

/** Returns whether the fake CDN has a file, or undefined if it doesn't respond. */
async function find(address: string): Promise<boolean | undefined> {
  const path = decodeURIComponent(address)
  if (cdn.late && path.includes(cdn.late.of)) await cdn.late.until
  if (isIn(cdn.lost, address)) return undefined
  let exists: boolean | undefined
  await respond(() => (exists = !isIn(cdn.missing, address)))
  // Random failures are missing files and lost requests in turn.
  return exists ?? (failures++ % 2 ? false : undefined)
}

export const FAILED_FILE_TIMEOUT_MS = 0
export const loadImage = async (address: string) =>
  (await find(address)) && !isIn(cdn.damaged, address) ? {} : undefined
export const loadImageWithoutTimeout = loadImage
export const loadImages = (addresses: string[]) =>
  Promise.all(addresses.map(async (address) => !!(await loadImage(address))))
export async function fileExists(address: string): Promise<ApiResult<boolean>> {
  cdn.checked.push(decodeURIComponent(address).split('/').at(-1)!)
  const exists = await find(address)
  return exists === undefined ? noResponse() : { ok: true, data: exists, msg: '' }
}
