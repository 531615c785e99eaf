import type { LaunchKind } from '@/net/launches'
import { settings } from '@/settings'
import { type ColumnEntry, vrEntries } from './letterColumn'
import type { CatalogueProduct, VrCatalogue } from './types'

/** Configuration of a catalogue in which brands are grouped by letter. */
export interface LetterEdition {
  source: 'getVrBrand' | 'getAppearanceBrand'
  /** Entries before the brands. If undefined, the letter bar has no "#". */
  leadingEntries?: (catalogue: VrCatalogue) => ColumnEntry[]
  launchKind: LaunchKind
  badge?: (product: CatalogueProduct) => string | undefined
  /** Only shows business vans and their plans. */
  hasVansOnly?: true
  /** Some cars are only shown to showcase firms, and one car opens a virtual tour. */
  hasShowcase?: true
  /** The title of a car that isn't online yet says so, and a tap on it does nothing. */
  showsLockedInTitle?: true
  /** Loads the account when a car is opened, not when the catalogue opens. */
  loadsAccountOnOpen?: true
  /** Index of the entry that is shown first. Replaces `firstSelection`. */
  initialIndex?: (catalogue: VrCatalogue) => number
}

const vrBadge = ({ mode }: CatalogueProduct) => (mode === 2 ? 'VR-DIY' : undefined)

function hotEntry({ push_hot, letters }: VrCatalogue): ColumnEntry[] {
  const all = Object.values(letters).flatMap((brands) => (brands ?? []).flatMap(({ cars }) => cars))
  const list = push_hot?.length ? push_hot : all.filter(({ hot }) => hot === 1)
  const title = '热门车型'
  return [{ kind: 'series', title, letter: '#', series: { id: 0, title, list } }]
}

const exterior = { source: 'getAppearanceBrand', hasShowcase: true } as const

export const letterEditions = {
  vrInterior: {
    source: 'getVrBrand',
    leadingEntries: (catalogue) => vrEntries(catalogue, settings.curatedSeriesId),
    launchKind: 'interior',
    badge: vrBadge,
  },
  vrInterior_test: {
    source: 'getVrBrand',
    leadingEntries: hotEntry,
    launchKind: 'interiorOlder',
    badge: vrBadge,
    showsLockedInTitle: true,
    loadsAccountOnOpen: true,
    // Starts with the first brand if the server has no list of hot cars of its own.
    initialIndex: ({ push_hot }) => (push_hot?.length ? 0 : 1),
  },
  vrInteriorSwc: { source: 'getVrBrand', launchKind: 'vanPlan', hasVansOnly: true },
  appearance: { ...exterior, launchKind: 'exterior', badge: ({ is_diy }) => (is_diy ? 'DIY' : undefined) },
  paint_allcar: { ...exterior, launchKind: 'paint' },
  appearance_inToOut: { ...exterior, launchKind: 'exteriorPlain' },
  deep_model: { ...exterior, launchKind: 'exteriorPlain' },
} as const satisfies Record<string, LetterEdition>

export type LetterEditionName = keyof typeof letterEditions
