/**
 * A length for a style binding: takes a number or a stored text such as "12.56upx". Lengths in `upx` are 1/750 of the
 * screen's width, whatever the screen; styles write them as such.
 */
export function upx(length: number | string | undefined): string {
  const n = typeof length === 'number' ? length : Number.parseFloat(length ?? '')
  return Number.isFinite(n) ? `${+((n / 750) * 100).toFixed(4)}vw` : '0px'
}
