import { SUB_PARTS, type SubPartKey } from '../shop/parts'

/**
 * The pieces from which the covers of a row of seats are sewn, each with the sub-part that it belongs to. A cover for
 * the whole sub-part covers all its pieces.
 */
const seatPieces = (row: 'q' | 'e' | 's') =>
  [
    [`zd${row}_zt`, `zd_${row}z`],
    [`zd${row}_zk`, `zd_${row}x`],
    [`zd${row}_ztiao`, `zd_${row}x`],
    [`zd${row}_wb`, `zd_${row}z`],
    [`zd${row}_nb`, `zd_${row}z`],
    [`zd${row}_yx`, `zd_${row}z`],
  ] as const
const SUB_PART_OF_PIECE: ReadonlyMap<SubPartKey, SubPartKey | 'plastic' | 'chrome'> = new Map([
  ...seatPieces('q'),
  ...seatPieces('e'),
  ...seatPieces('s'),
  // The raised side of a mat, the small inlay of its top layer, and the additional area of a large inlay.
  ['jd_gb', 'jd_dc'],
  ['jd_pk', 'jd_mc'],
  ['jd_pkd', 'jd_mc'],
  // The buckles of a mat.
  ['jd_kk', 'chrome'],
  // The side walls of the boot and the backs of the last seats. Some trunk mats cover them as well.
  ['wxd_cb', 'plastic'],
  ['wxd_kb', 'plastic'],
])
/** The sub-part that a surface belongs to, or the surface itself. */
export const subPartOf = (name: SurfaceName) => SUB_PART_OF_PIECE.get(name as SubPartKey) ?? name

/** Surfaces that customers can't change. */
const FIXED = [
  'roof',
  'plastic',
  'gloss',
  'chrome',
  'carpet',
  'seal',
  'outside',
  'carPaint',
  'screen',
  'cluster',
  'mirror',
  'lamp',
  'belt',
  'speaker',
  'ground',
  // The frames of the seats. They have ids of their own, so that a layer with seats can contain them.
  'frame',
  'stay',
] as const
export type SurfaceName = SubPartKey | (typeof FIXED)[number]

/** All surfaces. The id of a surface is its index in this list, and is stored for each pixel of a G-buffer. */
export const SURFACE_NAMES: readonly SurfaceName[] = [
  ...SUB_PARTS.map((subPart) => subPart.key),
  ...SUB_PART_OF_PIECE.keys(),
  ...FIXED,
]
const numbers = new Map(SURFACE_NAMES.map((name, i) => [name, i]))

export function surfaceId(name: SurfaceName): number {
  const number = numbers.get(name)
  if (number === undefined) throw new Error(`Unknown surface ${name}`)
  return number
}

/** The ids of all surfaces that belong to some sub-parts. */
export const surfaceIdsOf = (subParts: readonly SurfaceName[]): ReadonlySet<number> => {
  const wanted = new Set(subParts)
  return new Set(
    SURFACE_NAMES.flatMap((name, i) => (wanted.has(name) || wanted.has(subPartOf(name)) ? i : [])),
  )
}
