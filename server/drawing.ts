import type { Picture } from './car/prints'
import type { Studio } from './car/studio'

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
