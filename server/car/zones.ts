import { SUB_PARTS, type SubPartKey } from '../shop/parts'

/**
 * What covers are cut from, and the piece of the interior that it belongs to: whoever dresses a seat whole dresses all
 * of these.
 */
const cuts = (row: 'q' | 'e' | 's') =>
  [
    [`zd${row}_zt`, `zd_${row}z`],
    [`zd${row}_zk`, `zd_${row}x`],
    [`zd${row}_ztiao`, `zd_${row}x`],
    [`zd${row}_wb`, `zd_${row}z`],
    [`zd${row}_nb`, `zd_${row}z`],
    [`zd${row}_yx`, `zd_${row}z`],
  ] as const
const CUTS: ReadonlyMap<SubPartKey, SubPartKey | 'plastic' | 'chrome'> = new Map([
  ...cuts('q'),
  ...cuts('e'),
  ...cuts('s'),
  // A mat's high side; the inlay of its top layer, small, and what a large one covers beyond that.
  ['jd_gb', 'jd_dc'],
  ['jd_pk', 'jd_mc'],
  ['jd_pkd', 'jd_mc'],
  // The buckles that hold it.
  ['jd_kk', 'chrome'],
  // The boot's side walls and the backs of the last seats, which some trunk mats cover too.
  ['wxd_cb', 'plastic'],
  ['wxd_kb', 'plastic'],
])
/** The piece that a zone belongs to, if it can be dressed. */
export const pieceOf = (name: ZoneName) => CUTS.get(name as SubPartKey) ?? name

/** Surfaces that no customer changes, beside the pieces that can be dressed. */
const FIXED = [
  'roof',
  'plastic',
  'gloss',
  'chrome',
  'carpet',
  'seal',
  'outside',
  'hood',
  'screen',
  'cluster',
  'mirror',
  'lamp',
  'belt',
  'speaker',
  'ground',
  // The seats' own frames: with these, a picture of them stands for itself.
  'frame',
  'stay',
] as const
export type ZoneName = SubPartKey | (typeof FIXED)[number]

/** What a direction can meet. A zone's number is its place in this list and is stored with every pixel. */
export const ZONES: readonly ZoneName[] = [...SUB_PARTS.map((piece) => piece.key), ...CUTS.keys(), ...FIXED]
const numbers = new Map(ZONES.map((name, i) => [name, i]))

export function zone(name: ZoneName): number {
  const number = numbers.get(name)
  if (number === undefined) throw new Error(`No zone ${name}`)
  return number
}

/** The zones of some pieces, with all that is dressed together with them. */
export const zonesOf = (pieces: readonly ZoneName[]): ReadonlySet<number> => {
  const wanted = new Set(pieces)
  return new Set(ZONES.flatMap((name, i) => (wanted.has(name) || wanted.has(pieceOf(name)) ? i : [])))
}
