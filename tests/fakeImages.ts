import { noResponse, type ApiResult } from '@/net/apiResult'

/**
 * The CDN's pictures, in place of those that editors on still pictures load:
 *
 *     vi.mock('@/features/editor2d/pictures', () => import('../../../tests/fakeImages'))
 */
export const cdn = {
  /** What it lacks, by parts of addresses. */
  missing: new Set<string>(),
  /** Requests without an answer, by parts of addresses. */
  lost: new Set<string>(),
  /** Pictures that are held back. */
  late: undefined as { of: string; until: Promise<void> } | undefined,
  /** Files that were asked for by their names alone. */
  probed: [] as string[],
}
/** When a picture comes, and whether. */
let answer = (isThere: () => boolean): Promise<boolean> => Promise.resolve(isThere())
export function resetCdn(comes: typeof answer) {
  answer = comes
  cdn.late = undefined
  cdn.missing.clear()
  cdn.lost.clear()
  cdn.probed.length = 0
  failures = 0
}

/** Requests that failed by chance. */
let failures = 0

/** Returns whether the fake CDN has a file, or undefined if it doesn't respond. */
async function find(address: string): Promise<boolean | undefined> {
  const path = decodeURIComponent(address)
  const isIn = (parts: Set<string>) => [...parts].some((part) => path.includes(part))
  if (cdn.late && path.includes(cdn.late.of)) await cdn.late.until
  if (isIn(cdn.lost)) return undefined
  let isThere: boolean | undefined
  await answer(() => (isThere = !isIn(cdn.missing)))
  // Every other failure is a missing file.
  return isThere ?? (failures++ % 2 ? false : undefined)
}

export const loadImage = async (address: string) => ((await find(address)) ? {} : undefined)
export const loadImages = (addresses: string[]) =>
  Promise.all(addresses.map(async (address) => !!(await loadImage(address))))
export async function fileExists(address: string): Promise<ApiResult<boolean>> {
  cdn.probed.push(decodeURIComponent(address).split('/').at(-1)!)
  const isThere = await find(address)
  return isThere === undefined ? noResponse() : { ok: true, data: isThere, msg: '' }
}
