import type { CatalogueBrand, CatalogueProduct, HotSeries, VrCatalogue } from './types'

/** A row of the left column: a hot series, the business vans, or a brand. */
export type ColumnEntry =
  | { kind: 'series'; title: string; letter: '#'; series: HotSeries; pages?: CatalogueProduct[][] }
  | { kind: 'vans'; title: string; letter: '#' }
  | { kind: 'brand'; title: string; letter: string; brand: CatalogueBrand }

export interface LetterPlace {
  letter: string
  /** How many letters, and how many column rows, stand before it. */
  letterRow: number
  entryRow: number
}

const TILES_PER_CURATED_PAGE = 9
/** Rows of the letter bar are 5 % of the height high, rows of the column 5 % of the width. */
export const ROW_SHARE = 0.05

export function curatedPages(products: CatalogueProduct[]): CatalogueProduct[][] {
  const pages: CatalogueProduct[][] = []
  for (let start = 0; start < products.length; start += TILES_PER_CURATED_PAGE)
    pages.push(products.slice(start, start + TILES_PER_CURATED_PAGE))
  return pages
}

/** Brands in the server's order, under the capital letters A to Z; other keys are skipped. */
export function letterColumn(before: ColumnEntry[] | undefined, letters: VrCatalogue['letters']) {
  const entries = [...(before ?? [])]
  const places: LetterPlace[] = before ? [{ letter: '#', letterRow: 0, entryRow: 0 }] : []
  for (const [letter, brands] of Object.entries(letters)) {
    if (!/^[A-Z]$/.test(letter)) continue
    places.push({ letter, letterRow: places.length, entryRow: entries.length })
    for (const brand of brands) entries.push({ kind: 'brand', title: brand.title, letter, brand })
  }
  return { entries, places }
}

export function vrEntries(catalogue: VrCatalogue, curatedSeriesId: number): ColumnEntry[] {
  const series = (catalogue.push_hot_series ?? []).map<ColumnEntry>((hot) => ({
    kind: 'series',
    title: hot.title,
    letter: '#',
    series: hot,
    ...(hot.id === curatedSeriesId && { pages: curatedPages(hot.list) }),
  }))
  return catalogue.is_mpv_plan === 1
    ? [...series, { kind: 'vans', title: '商务车方案', letter: '#' }]
    : series
}

/** The vans are no start for a customer: the first brand is, unless a hot series comes first or there is none. */
export const firstSelection = (entries: ColumnEntry[]) =>
  entries[0]?.kind === 'vans' && entries.length > 1 ? 1 : 0

/** Index of the letter whose rows are at the top of the column. */
export function letterInView(places: LetterPlace[], scrollPx: number, entryPx: number): number {
  const top = scrollPx + 1
  const next = places.findIndex((place) => place.entryRow * entryPx > top)
  return next < 0 ? places.length - 1 : Math.max(0, next - 1)
}

/** Where the letter bar has to scroll so that the current letter stays visible; undefined: it stays. */
export function barFollows(
  places: LetterPlace[],
  current: number,
  barScrollPx: number,
  heightPx: number,
): number | undefined {
  const letterPx = places[current]!.letterRow * ROW_SHARE * heightPx
  if (letterPx + ROW_SHARE * heightPx > 0.92 * heightPx) return letterPx - 0.87 * heightPx
  if (barScrollPx > letterPx && current < places.length - 1) return letterPx
}
