import type { Picture } from './car/prints'
import type { Studio } from './car/studio'
import { COLOR_SETS } from './shop/cars'
import type { PartMaterial, Look, SubPartKey } from './shop/parts'

/** Draws a picture; `pictureAt` draws what another address names, to be part of this one. */
export type Draw = (
  studio: Studio,
  pictureAt: (path: string) => Promise<Picture | null>,
) => Promise<Picture | null>

export interface DrawingRow {
  /** Whole addresses below the CDN base. */
  pattern: RegExp
  /** How to draw what the matched address names; undefined when nothing has that name. */
  draw(match: (string | undefined)[]): Draw | undefined
}

/** Pictures of the CDN: every `server/drawings/*.ts` exports such a list as its default. */
export const defineDrawings = (rows: DrawingRow[]) => rows

/** Layers suit every interior, so their outlines are mixed for one that is neither light nor dark. */
export const ANY = { originalColors: COLOR_SETS.mist }

/** The look of a car of which some parts are covered; each part is sewn to some of its pieces. */
export const lookOf = <Part extends string>(
  covers: Partial<Record<Part, PartMaterial>>,
  piecesOf: (part: Part) => SubPartKey[],
): Look =>
  Object.fromEntries(
    (Object.entries(covers) as [Part, PartMaterial][]).flatMap(([part, cover]) =>
      piecesOf(part).map((piece) => [piece, cover]),
    ),
  )
