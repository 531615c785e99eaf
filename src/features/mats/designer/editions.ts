/** The two pages of the mat designer. */
export interface DesignerEdition {
  /** Colours come in families, else in one list. */
  hasFamilies: boolean
  hasPanorama: boolean
  hasFullScreen: boolean
  hasColorSearch: boolean
  /** Colours are large at first, with their names. */
  startsLarge: boolean
}
export const designerEditions = {
  footMat: {
    hasFamilies: true,
    hasPanorama: true,
    hasFullScreen: true,
    hasColorSearch: false,
    startsLarge: true,
  },
  footMat_old: {
    hasFamilies: false,
    hasPanorama: false,
    hasFullScreen: false,
    hasColorSearch: true,
    startsLarge: false,
  },
} satisfies Record<string, DesignerEdition>
