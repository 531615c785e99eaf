/** Lengths in `upx` are 1/750 of the screen's width, whatever the screen. Styles write them as such. */
export const UPX_PER_WIDTH = 750

/** A length for a style binding: takes a number or a stored text such as "12.56upx". */
export function upx(length: number | string | undefined): string {
  const n = typeof length === 'number' ? length : Number.parseFloat(length ?? '')
  return Number.isFinite(n) ? `${+((n / UPX_PER_WIDTH) * 100).toFixed(4)}vw` : '0px'
}

/** The same length in the page's own pixels. */
export function upxToPx(length: number | string | undefined, widthPx = window.innerWidth): number {
  const n = typeof length === 'number' ? length : Number.parseFloat(length ?? '')
  return Number.isFinite(n) ? (n / UPX_PER_WIDTH) * widthPx : 0
}
