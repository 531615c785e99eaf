import { readFileSync } from 'node:fs'

/**
 * Glyph outlines for the texts on drawn pictures, from Noto Serif SC (SIL Open Font License). With these, texts look
 * the same on machines without Chinese fonts. A glyph has a width and an SVG path, with 1000 units per em.
 */
const glyphs = JSON.parse(readFileSync(new URL('./lettering.json', import.meta.url), 'utf8')) as Record<
  string,
  [width: number, path: string]
>

interface Lettering {
  x: number
  /** Baseline of the line, or of the first glyph of a column. */
  y: number
  sizePx: number
  fill: string
  /** Space between glyphs, in em. */
  spacing?: number
  anchor?: 'start' | 'middle'
  column?: boolean
}

/** Returns SVG markup for a line or a column of text. */
export function letteringSvg(text: string, { spacing = 0, anchor = 'start', ...o }: Lettering): string {
  const letters = [...text].map((char) => {
    const glyph = glyphs[char]
    if (!glyph) throw new Error(`lettering.json has no glyph for "${char}"`)
    return glyph
  })
  const steps = letters.map(([width]) => (o.column ? 1000 : width) + spacing * 1000)
  const length = steps.reduce((sum, step) => sum + step, -spacing * 1000)
  const scale = o.sizePx / 1000
  let at = 0
  const paths = letters.map(([width, path], i) => {
    const [dx, dy] = o.column ? [-width / 2, at] : [at, 0]
    at += steps[i]!
    return `<path d="${path}" transform="translate(${dx} ${dy})"/>`
  })
  const start = anchor === 'middle' && !o.column ? o.x - (length * scale) / 2 : o.x
  return `<g fill="${o.fill}" transform="translate(${start} ${o.y}) scale(${scale})">${paths.join('')}</g>`
}
