/** Differences between the two pages of the mat designer. */
export interface DesignerEdition {
  /** Colors are grouped in families. Otherwise there is a single list. */
  hasFamilies: boolean
  hasPanorama: boolean
  hasFullScreen: boolean
  hasColorSearch: boolean
  /** Shows large colors with their names at the start. */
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
