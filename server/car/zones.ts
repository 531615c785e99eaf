import { PIECES, type PieceKey } from '../shop/parts'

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
] as const
export type ZoneName = PieceKey | (typeof FIXED)[number]

/** What a direction can meet. A zone's number is its place in this list and is stored with every pixel. */
export const ZONES: readonly ZoneName[] = [...PIECES.map((piece) => piece.key), ...FIXED]
const numbers = new Map(ZONES.map((name, i) => [name, i]))

export function zone(name: ZoneName): number {
  const number = numbers.get(name)
  if (number === undefined) throw new Error(`No zone ${name}`)
  return number
}
