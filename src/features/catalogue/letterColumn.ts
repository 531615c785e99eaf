import type { CatalogueBrand, CatalogueProduct, HotSeries, VrCatalogue } from './types'

/** A row of the left column: a hot series, the business vans, or a brand. */
export type ColumnEntry =
  | { kind: 'series'; title: string; letter: '#'; series: HotSeries; pages?: CatalogueProduct[][] }
  | { kind: 'vans'; title: string; letter: '#' }
  | { kind: 'brand'; title: string; letter: string; brand: CatalogueBrand }

export interface LetterPosition {
  letter: string
  /** Number of letters, and of column rows, before this letter. */
  letterRow: number
  entryRow: number
}

const TILES_PER_CURATED_PAGE = 9
/** Height of a row: in the letter bar a fraction of the screen's height, in the column a fraction of its width. */
export const ROW_FRACTION = 0.05

export function curatedPages(products: CatalogueProduct[]): CatalogueProduct[][] {
  const pages: CatalogueProduct[][] = []
  for (let start = 0; start < products.length; start += TILES_PER_CURATED_PAGE)
    pages.push(products.slice(start, start + TILES_PER_CURATED_PAGE))
  return pages
}

/** Brands in the server's order, under the capital letters A to Z; other keys are skipped. */
export function letterColumn(leadingEntries: ColumnEntry[] | undefined, letters: VrCatalogue['letters']) {
  const entries = [...(leadingEntries ?? [])]
  const positions: LetterPosition[] = leadingEntries ? [{ letter: '#', letterRow: 0, entryRow: 0 }] : []
  for (const [letter, brands] of Object.entries(letters)) {
    if (!/^[A-Z]$/.test(letter)) continue
    positions.push({ letter, letterRow: positions.length, entryRow: entries.length })
    for (const brand of brands ?? []) entries.push({ kind: 'brand', title: brand.title, letter, brand })
  }
  return { entries, positions }
}

export function vrEntries(catalogue: VrCatalogue, curatedSeriesId: number): ColumnEntry[] {
  const series = (catalogue.push_hot_series ?? []).map<ColumnEntry>((hot) => ({
    kind: 'series',
    title: hot.title,
    letter: '#',
    series: hot,
    ...(hot.id === curatedSeriesId && { pages: curatedPages(hot.list ?? []) }),
  }))
  return catalogue.is_mpv_plan === 1
    ? [...series, { kind: 'vans', title: '商务车方案', letter: '#' }]
    : series
}

/** Index of the entry that is shown first. Skips the business vans, unless there is nothing else. */
export const firstSelection = (entries: ColumnEntry[]) =>
  entries[0]?.kind === 'vans' && entries.length > 1 ? 1 : 0

/** Index of the letter whose rows are at the top of the column. */
export function letterInView(positions: LetterPosition[], scrollPx: number, entryPx: number): number {
  const top = scrollPx + 1
  const next = positions.findIndex((position) => position.entryRow * entryPx > top)
  return next < 0 ? positions.length - 1 : Math.max(0, next - 1)
}

/** Returns the scroll position at which the letter bar shows the current letter, or undefined if it needn't scroll. */
export function letterBarScrollTop(
  positions: LetterPosition[],
  current: number,
  barScrollPx: number,
  heightPx: number,
): number | undefined {
  const letterPx = positions[current]!.letterRow * ROW_FRACTION * heightPx
  if (letterPx + ROW_FRACTION * heightPx > 0.92 * heightPx) return letterPx - 0.87 * heightPx
  if (barScrollPx > letterPx && current < positions.length - 1) return letterPx
}
