import type { LaunchKind } from '@/net/launches'
import { settings } from '@/settings'
import { type ColumnEntry, vrEntries } from './letterColumn'
import type { CatalogueProduct, VrCatalogue } from './types'

/** A catalogue whose brands stand under their letters. */
export interface LetterEdition {
  source: 'getVrBrand' | 'getAppearanceBrand'
  /** What stands before the brands; undefined: not even the "#" of the letter bar. */
  before?: (catalogue: VrCatalogue) => ColumnEntry[]
  opens: LaunchKind
  badge?: (product: CatalogueProduct) => string | undefined
  /** Business vans and their plans, and nothing else. */
  hasVansOnly?: true
  /** Some cars are for showcase accounts alone, and one opens a tour. */
  hasShowcase?: true
  /** A car that isn't online yet says so in its title, and a tap does nothing. */
  namesLocked?: true
  /** The account is asked for when a car opens, and not before. */
  asksAtLaunch?: true
  /** What the catalogue begins with, where that isn't its first entry for customers. */
  startsWith?: (catalogue: VrCatalogue) => number
}

const vrBadge = ({ mode }: CatalogueProduct) => (mode === 2 ? 'VR-DIY' : undefined)

function hotEntry({ push_hot = [], letters }: VrCatalogue): ColumnEntry[] {
  const all = Object.values(letters).flatMap((brands) => brands.flatMap(({ cars }) => cars))
  const list = push_hot.length ? push_hot : all.filter(({ hot }) => hot === 1)
  const title = '热门车型'
  return [{ kind: 'series', title, letter: '#', series: { id: 0, title, list } }]
}

const exterior = { source: 'getAppearanceBrand', hasShowcase: true } as const

export const letterEditions = {
  vrInterior: {
    source: 'getVrBrand',
    before: (catalogue) => vrEntries(catalogue, settings.curatedSeriesId),
    opens: 'interior',
    badge: vrBadge,
  },
  vrInterior_test: {
    source: 'getVrBrand',
    before: hotEntry,
    opens: 'interiorOlder',
    badge: vrBadge,
    namesLocked: true,
    asksAtLaunch: true,
    // Hot cars that are only gathered from the brands wait for a tap.
    startsWith: ({ push_hot }) => (push_hot?.length ? 0 : 1),
  },
  vrInteriorSwc: { source: 'getVrBrand', opens: 'vanPlan', hasVansOnly: true },
  appearance: { ...exterior, opens: 'exterior', badge: ({ is_diy }) => (is_diy ? 'DIY' : undefined) },
  paint_allcar: { ...exterior, opens: 'paint' },
  appearance_inToOut: { ...exterior, opens: 'exteriorPlain' },
  deep_model: { ...exterior, opens: 'exteriorPlain' },
} as const satisfies Record<string, LetterEdition>

export type LetterEditionName = keyof typeof letterEditions
