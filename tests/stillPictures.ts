/**
 * The CDN's pictures, in place of those that editors on still pictures load:
 *
 *     vi.mock('@/features/stills/pictures', () => import('../../../tests/stillPictures'))
 */
export const cdn = {
  /** What it lacks, by parts of addresses. */
  missing: new Set<string>(),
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
  cdn.probed.length = 0
}

async function comes(address: string): Promise<boolean> {
  const path = decodeURIComponent(address)
  if (cdn.late && path.includes(cdn.late.of)) await cdn.late.until
  return answer(() => ![...cdn.missing].some((part) => path.includes(part)))
}

export const loadAll = (addresses: string[]) => Promise.all(addresses.map(comes))
export function probe(address: string) {
  cdn.probed.push(decodeURIComponent(address).split('/').at(-1)!)
  return comes(address)
}
