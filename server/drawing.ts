import type { Picture } from './car/renderJobs'
import type { CarRenderer } from './car/carRenderer'
import { COLOR_SETS } from './shop/cars'
import type { PartMaterial, Look, SubPartKey } from './shop/parts'

/** Draws a picture. `pictureAt` draws the picture at another path, to include it in this one. */
export type Draw = (
  renderer: CarRenderer,
  pictureAt: (path: string) => Promise<Picture | null>,
) => Promise<Picture | null>

export interface DrawingRow {
  /** Matches the whole path below the CDN's base URL. */
  pattern: RegExp
  /** Returns the function that draws the picture of a matched path, or undefined if there is none. */
  draw(match: (string | undefined)[]): Draw | undefined
}

/** Pictures of the CDN. Every `server/drawings/*.ts` exports such a list as its default. */
export const defineDrawings = (rows: DrawingRow[]) => rows

/**
 * Original colors for layers that lie over any interior. The edges of a layer depend on the colors below it, so these
 * are neither light nor dark.
 */
export const NEUTRAL_INTERIOR = { originalColors: COLOR_SETS.mist }

/** Creates a look from the covers of some parts. `subPartsOf` returns the sub-parts that a part covers. */
export const lookOf = <Part extends string>(
  covers: Partial<Record<Part, PartMaterial>>,
  subPartsOf: (part: Part) => SubPartKey[],
): Look =>
  Object.fromEntries(
    (Object.entries(covers) as [Part, PartMaterial][]).flatMap(([part, cover]) =>
      subPartsOf(part).map((subPart) => [subPart, cover]),
    ),
  )
