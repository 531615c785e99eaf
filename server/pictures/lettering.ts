import { readFileSync } from 'node:fs'

/**
 * The few words on drawn pictures, as outlines of Noto Serif SC (SIL Open Font License): they look the same on a machine
 * without Chinese fonts. A glyph is its width and its path, 1000 to an em.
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
  /** Between glyphs, in em. */
  spacing?: number
  anchor?: 'start' | 'middle'
  column?: boolean
}

/** Writes a line or a column into an SVG picture. */
export function letter(text: string, { spacing = 0, anchor = 'start', ...o }: Lettering): string {
  const letters = [...text].map((char) => {
    const glyph = glyphs[char]
    if (!glyph) throw new Error(`No outline for "${char}"`)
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
