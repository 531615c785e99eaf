/**
 * Converts a length in `upx` to `vw` for a style binding. Accepts a number or a text such as "12.56upx". One upx is
 * 1/750 of the screen's width. In style sheets the build converts it.
 */
export function upx(length: number | string | undefined): string {
  const n = typeof length === 'number' ? length : Number.parseFloat(length ?? '')
  return Number.isFinite(n) ? `${+((n / 750) * 100).toFixed(4)}vw` : '0px'
}
